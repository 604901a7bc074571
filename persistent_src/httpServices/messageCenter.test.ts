import { describe, expect, it, vi } from 'vitest'
import { currentHooks } from './hooks'
import { notifyCenter } from './notifyCenter'
import { todoCenter } from './todoCenter'
import { describeRequests, startService } from './testing/registryTable'

const centre = '/ombra-apcom-messagecenter'
const items = `${centre}/client/mobile/todo/items`
const other = { tenant: 'other' }
const places = [{ id: '1', sortNum: 2, visible: true }]
const signature = new File(['picture'], 'sign.png')

describe('todoCenter', () => {
  describeRequests(todoCenter, {
    getTenantSetting: [[{ tenantId: 'other' }], 'GET /sorrel-ec-base/config/pc/tenantSetting', other],
    getTemplates: [[{ ids: ['a'] }], `POST ${centre}/client/template/lists`, { body: { ids: ['a'] } }],
    getTodolistByNet: [
      [{ userId: 'u', pageNo: 1 }],
      `POST ${items}/PC/query?appName=pc-client&userId=u`,
      { body: { userId: 'u', pageNo: 1 } },
    ],
    getTodoIncrease: [
      [{ userId: 'u', ts: 0, clearTs: 0, limit: undefined }],
      `signed GET ${items}/PC/incremental?userId=u&ts=0&clearTs=0`,
    ],
    getSettingInfo: [[], `GET ${centre}/rest/client/setting/user/query/mobile_setting`],
    configSettingInfo: [
      [{ todoSort: 'desc' }],
      `POST ${centre}/rest/client/setting/user/save/assign/mobileSetting`,
      { body: { todoSort: 'desc' } },
    ],
    ignoreAllTodos: [[], `POST ${items}/ignored/all`, { body: {} }],
    ignorePartTodos: [[{ primaryIds: ['1'] }], `POST ${items}/ignored`, { body: { primaryIds: ['1'] } }],
    cancelIgnore: [[{ ids: ['1'] }], `POST ${items}/ignored/cancel`, { body: { primaryId: ['1'] } }],
    sendTodoRead: [[{ primaryId: '1' }], `GET ${items}/read?primaryId=1`, { failed: undefined }],
    categoryTodoCount: [
      [{ userId: 'u' }],
      `signed GET ${centre}/client/mobile/todo/category/PC/queryAll?userId=u&appName=pc-client`,
    ],
    categorySort: [
      [{ sortList: places }],
      `POST ${centre}/client/mobile/todo/category/update/setting`,
      { body: places },
    ],
    categoryInitiate: [
      [{}],
      `GET ${centre}/client/mobile/initiate/category/PC/queryAll?appName=pc-client&userId=`,
    ],
    getInitiateList: [
      [{ userId: 'u', pageNo: 2, keyword: undefined }],
      `POST ${centre}/client/mobile/initiate/PC/list?appName=pc-client&userId=u`,
      {
        body: {
          pageNo: 2,
          pageSize: 20,
          userId: 'u',
          catid1st: [],
          catid2nd: [],
          sortType: 'asc',
          keyword: '',
          initiateStartTs: 0,
          initiateEndTs: 0,
        },
      },
    ],
    urgeInitiate: [
      [{ id: '1', content: 'please' }],
      `POST ${centre}/v5/initiate/push/urgeByBusiness`,
      { body: { id: '1', content: 'please' } },
    ],
    getAppIcons: [
      [
        [
          { tenantId: 'home', serviceCode: 'a' },
          { tenantId: 'home', serviceCode: 'b' },
          { tenantId: 'other', serviceCode: '' },
          { serviceCode: 'c' },
        ],
      ],
      `POST ${items}/service/icon`,
      { body: { home: ['a', 'b'] } },
    ],
    getTagInfoList: [[{ withNumber: 1 }], `signed GET ${centre}/rest/tagInfo/list?withNumber=1`],
    uploadTodoAutoNextList: [
      [{ uuid: 'PC_1', todoIds: ['1'] }],
      `POST ${centre}/client/todo/items/PC/approval/autoNext/cache`,
      { body: { uuid: 'PC_1', todoIds: ['1'] } },
    ],
    getCollapseList: [[{ groupId: 'g' }], `GET ${centre}/rest/client/web/query/items/folded?groupId=g`],
    getQuerySolution: [[], `GET ${centre}/rest/client/web/tenant/plan/list/todo_all_undone?validate=1`],
    approveBatchByItems: [
      [
        {
          primaryIds: ['1'],
          callBackExecType: 'agree',
          signMode: 'HISTORY',
          signUploadId: 's',
          forceNoSignFlag: true,
          taskVariables: [{ type: 'text', name: 'a', value: 1 }],
        },
      ],
      `POST ${centre}/rest/client/patch/batch/async/approve`,
      {
        body: {
          primaryIds: ['1'],
          callBackExecType: 'agree',
          signMode: 'HISTORY',
          taskVariables: [{ type: 'boolean', name: 'forceNoSignFlag', value: true }],
        },
      },
    ],
    getApproveResult: [
      [{ requestId: 'r' }],
      `signed GET ${centre}/rest/client/patch/batch/async/result?requestId=r`,
    ],
    uploadSignByItems: [
      [{ file: signature, primaryIds: ['1', '2'] }],
      `POST ${centre}/message-center-web/client/file/uploadByItems`,
      {
        body: [
          ['file', 'sign.png'],
          ['primaryIds', '1'],
          ['primaryIds', '2'],
        ],
      },
    ],
    getSignHistoryByItem: [[{}], `signed GET ${centre}/rest/client/patch/tenant/signature?primaryId=`],
    getDocCheckResult: [[{ id: '1' }], `GET ${centre}/rest/docCheckResult/1`],
    btnSetting: [[], `GET ${centre}/rest/client/setting/mobile/tenant/query`],
    getApproveAuth: [
      [{ tenantId: 'other' }],
      'GET /ombra-apcom-auth/t9c-config/rest/option/getOptionByName?name=enableBatchAudit',
      other,
    ],
    getRejectAuth: [
      [{ tenantId: 'other' }],
      'GET /ombra-apcom-auth/t9c-config/rest/option/getOptionByName?name=enableBatchReject',
      other,
    ],
  })

  it('hands the centre’s replies on whole', async () => {
    const service = await startService()
    service.say({ flag: 0, result: { nextTs: 5 } })
    const increase = await todoCenter.getTodoIncrease({ ts: 0, clearTs: 0 })
    expect(increase).toEqual({ flag: 0, result: { nextTs: 5 } })
    service.say({ code: 999 })
    expect(await todoCenter.getApproveAuth({ tenantId: 'home' })).toEqual({ code: 999 })
    await service.stop()
  })
})

const notices = `${centre}/client/mobile/notify`

describe('notifyCenter', () =>
  describeRequests(notifyCenter, {
    queryNotifyList: [
      [{ userId: 'u', cateIds: '3', keyword: '' }],
      `signed GET ${notices}/NOTIFY/PC/query?userId=u&appName=pc-client&pageNo=1&readStatus=UNREAD&pageSize=20&cateIds=3&sortFiled=ctime&sortType=desc&startTs=&endTs=`,
    ],
    notifyIncrease: [
      [{ notifyType: 'ALARM', userId: 'u', ts: 9 }],
      `signed GET ${notices}/ALARM/PC/incremental?userId=u&ts=9&limit=1000&clearTs=0`,
    ],
    categoryQueryAll: [
      [{ notifyType: 'ALARM', userId: 'u' }],
      `signed GET ${notices}/category/ALARM/PC/queryAll?userId=u&appName=pc-client&exclude2nd=0`,
    ],
    categorySort: [
      [{ sortList: places }],
      `POST ${notices}/category/NOTIFY/update/setting`,
      { body: places },
    ],
    settingRead: [[{ notifyId: 'n' }], `GET ${notices}/update/NOTIFY/readOne?notifyId=n`],
    settingUNRead: [
      [{ notifyType: 'ALARM', notifyId: 'n' }],
      `GET ${notices}/update/ALARM/unreadOne?notifyId=n`,
    ],
    settingReadAll: [[], `POST ${notices}/update/NOTIFY/readAll`, { body: {}, failed: undefined }],
    setReadedByBusinessId: [
      ['b'],
      'GET /sorrel-ec-schedule/api/v2/schedule/status/work/notify/read?businessIds=b',
    ],
    getScheduleSetting: [[], 'GET /sorrel-ec-schedule/api/v2/setting/query'],
  }))

it('says why the notices stay unread', async () => {
  const service = await startService()
  const toast = vi.spyOn(currentHooks()!, 'toast')
  service.say({ code: 5, message: 'refused' })
  await notifyCenter.settingReadAll()
  expect(toast).toHaveBeenCalledExactlyOnceWith('refused')
  await service.stop()
})
