import { describe, expect } from 'vitest'
import { claw } from './claw'
import { collection } from './collection'
import { common } from './common'
import { globalsearch } from './globalsearch'
import { lang } from './lang'
import { msgGroupCategory } from './msgGroupCategory'
import { navigation } from './navigation'
import { permissionSet } from './permissionSet'
import { pictureOCR } from './pictureOCR'
import { sticker } from './sticker'
import { task } from './task'
import { describeRequests } from './testing/registryTable'
import { workStatus } from './workStatus'

const other = { tenant: 'other' }
const space = { qzId: 77 }

describe('common', () =>
  describeRequests(common, {
    imToken: [[{ accessToken: 't' }], 'signed GET /sorrel-ec-base/user/pc/imToken?accessToken=t'],
    getQzList: [[], 'signed GET /sorrel-ec-base/tenant/pc/qz/list'],
    getSpaceInfo: [[space], 'signed GET /sorrel-ec-base/chosen/spaceInfo?qzId=77'],
    getIdentityList: [
      [],
      'signed GET /sorrel-ec-base/tenant/pc/qz/getExternalIdentityList',
      { plain: true, failed: expect.stringMatching(/^({}|{"code":5,.*)$/) },
    ],
    switchSpace: [
      [{ ...space, identity: 3, accessToken: 't', systemLanguage: 'en_US', doubleCheckFlag: false }],
      'signed GET /sorrel-ec-base/tenant/pc/qz/info/switchSpace?qzId=77&identity=3&accessToken=t&systemLanguage=en_US&doubleCheckFlag=false',
    ],
    getWatermarkConfig: [[], 'signed GET /sorrel-ec-base/chosen/watermarkConfig'],
    getPcLoginBanners: [[], 'GET /ombra-vortl-portal/banner/pc/api/v3/getPcLoginBanners'],
    getTenantGroupCode: [[{ tenantId: 'other' }], 'GET /sorrel-ec-base/nluser/web/tgcode?tenantId=other'],
    getPluginList: [[], 'signed GET /ombra-vortl-portal/apply/pc/api/v3/app/pcPluginList'],
    getCreateScheduleUrl: [
      [],
      'signed POST /sorrel-ec-schedule/api/v2/schedule/redirect/getH5Urls',
      { body: {} },
    ],
    getVltTempToken: [
      [{ token: 't', tenant_id: 'other' }],
      'signed POST /sorrel-ec-base/user/pc/getVltTmpToken',
      {
        body: { access_token: 't', targetTenantId: 'other' },
        headers: { 'content-type': 'application/x-www-form-urlencoded' },
      },
    ],
    requestCommonAPI: [
      [{ url: '/sorrel-ec-schedule/allow', body: { id: 1 }, tenantId: 'other' }],
      'signed POST /sorrel-ec-schedule/allow',
      { ...other, body: { id: 1 } },
    ],
  }))

describe('lang', () =>
  describeRequests(lang, {
    getLangCDN: [
      [{ lang: 'en_US' }],
      'GET /sorrel-ec-base/config/pc/multiLangData?groupCode=PN_OA_XTPC-FE&language=en_US&isSystem=false',
    ],
    getLangData: [
      [{ lang: 'en_US', cdn: '/pack.js' }],
      'portal GET /pack.js',
      { plain: true, failed: { cdn: '/pack.js', data: undefined } },
    ],
    getLangList: [[], 'GET /sorrel-ec-base/config/pc/multiLang', { failed: undefined }],
    switchLanguage: [
      [{ lang: 'en_US' }],
      'signed POST /sorrel-ec-base/chosen/switchLanguage',
      { body: { lang: 'en_US' } },
    ],
  }))

const menubar = '/ombra-vortl-portal/navbar/pc/api/v3/pc/menubar'

describe('navigation', () =>
  describeRequests(navigation, {
    getMenuItems: [[], `signed GET ${menubar}/menuitems`],
    addAppNavigation: [['a'], `signed POST ${menubar}/personal/menuitem`, { body: { serviceCode: 'a' } }],
    deleteAppNavigation: [
      ['a'],
      `signed POST ${menubar}/delete/personal/menuitem`,
      { body: { serviceCode: 'a' } },
    ],
    saveAppNavigation: [
      [[{ serviceCode: 'b' }, { serviceCode: 'a' }]],
      `signed POST ${menubar}/personal/menuitems`,
      { body: [{ serviceCode: 'b' }, { serviceCode: 'a' }] },
    ],
  }))

describe('task', () =>
  describeRequests(task, {
    getTaskUrl: [[{ target: 'list' }], 'signed GET /sorrel-ec-logger/task/index/taskCenter?target=list'],
  }))

describe('claw', () =>
  describeRequests(claw, {
    getClientRobotList: [
      [{ pageNum: 1, pageSize: 9 }],
      'GET /sorrel-ec-link/claw-robot/client/list?pageNum=1&pageSize=9',
    ],
    getClawStatus: [[{ clawId: 'c' }], 'GET /sorrel-ec-link/claw-robot/client/status?clawId=c'],
  }))

const status = { id: '', icon: 'i.png', description: '休假', autoReplies: [], ustateInfo: { endTime: 9 } }
const sync = { scheduleEnable: true, leaveEnable: false, busiTripEnable: false, outOfficeEnable: true }
const ustate = '/sorrel-ec-base/user/pc/ustate'

describe('workStatus', () =>
  describeRequests(workStatus, {
    getWorkStatusList: [[], `GET ${ustate}/list?accessToken=token`],
    saveWorkStatus: [[status], `POST ${ustate}/save?accessToken=token`, { body: status }],
    switchWorkStatus: [[0], `POST ${ustate}/switch?accessToken=token`, { body: { stateId: '0' } }],
    deleteWorkStatus: [['7'], `POST ${ustate}/delete?accessToken=token`, { body: { stateId: '7' } }],
    getWorkStatusSync: [[], `GET ${ustate}/sync/get?accessToken=token`],
    saveWorkStatusSync: [[sync], `POST ${ustate}/sync/save?accessToken=token`, { body: sync }],
    getActualWorkStatus: [[['1001']], `POST ${ustate}/actual?accessToken=token`, { body: ['1001'] }],
  }))

const chats = { name: 'Team', chatList: [{ businessId: '7', businessType: 'chat' as const }] }

describe('msgGroupCategory', () =>
  describeRequests(msgGroupCategory, {
    getCategoryGroup: [[], 'signed GET /sorrel-ec-link/customCategory/pc/getList'],
    addCustomGroup: [[chats], 'POST /sorrel-ec-link/customCategory/pc/add', { body: chats }],
    updateCustomGroup: [
      [{ ...chats, id: '3' }],
      'POST /sorrel-ec-link/customCategory/pc/update',
      { body: { ...chats, id: '3' } },
    ],
    deleteCustomGroup: [
      [{ id: '3' }],
      'POST /sorrel-ec-link/customCategory/pc/delete',
      { body: { id: '3' } },
    ],
    sortCustomGroup: [
      [{ sortList: [{ id: '3', sort: 1, show: 1 }] }],
      'POST /sorrel-ec-link/customCategory/pc/reorder',
      { body: { sortList: [{ id: '3', sort: 1, show: 1 }] } },
    ],
  }))

const social = { ...space, entityType: 2 }
const rights = '/sorrel-ec-file/rest/pc/auth/group'
const change = { ...social, fid: 'f', groupId: 5, authMember: { delAuthList: [4] } }

describe('permissionSet', () =>
  describeRequests(permissionSet, {
    getGroupAuthList: [
      [{ ...space, entityType: 1, fid: 'f', roleIdList: [17, 18] }],
      `signed GET ${rights}/list?fid=f&roleIdList=[17,18]`,
      other,
    ],
    getManagerOnAuthTarget: [
      [{ ...social, fid: 'f', groupId: 5 }],
      `signed portal GET ${rights}/managerOnAuthTarget?fid=f&groupId=5`,
      other,
    ],
    getGroupDocDefaultPermis: [
      [{ ...social, groupId: 5, groupType: 1 }],
      `signed portal GET ${rights}/getGroupDefaultRole?qzId=77&groupId=5&groupType=1`,
      other,
    ],
    setGroupDocDefaultPermis: [
      [{ ...space, groupId: '5', groupType: 1, roleId: 18 }],
      `signed POST ${rights}/saveGroupDefaultRole`,
      { ...other, body: { qzId: 77, groupId: '5', groupType: 1, roleId: 18 } },
    ],
    setMemberFileAuth: [[change], `signed portal POST ${rights}`, { ...other, body: change }],
  }))

const saved = {
  favMid: '7',
  objId: 'm',
  objType: 170,
  extra: '{}',
  memberId: '1001',
  favName: 'Li',
  favAvatar: '',
}

describe('collection', () =>
  describeRequests(collection, {
    addCollections: [
      [{ ...saved, ...space, favType: 2, content: 'picture.png' }],
      'POST /sorrel-ec-link/favorite/pc/add',
      { ...other, body: { ...saved, favType: 2, content: '' } },
    ],
    getCollections: [
      [{ pageSize: 15, pageNum: 1, favType: '0', keyword: '' }],
      'POST /sorrel-ec-link/favorite/pc/list',
      { tenant: '', body: { pageSize: 15, pageNum: 1, favType: '0', keyword: '' } },
    ],
    deleteCollections: [
      [{ favId: '4', ...space }],
      'POST /sorrel-ec-link/favorite/pc/del',
      { ...other, body: { favId: '4' } },
    ],
  }))

describe('pictureOCR', () =>
  describeRequests(pictureOCR, {
    extractPictureText: [
      [{ service_type: 'ocr', data: 'base64', tenantId: 'other' }],
      'POST /ombra-aip-service/report/api/general/transpond',
      {
        ...other,
        body: {
          domain: 'OA',
          saasCode: 'commonIdentify',
          rawType: 'json',
          bodyType: 'x-www-form-urlencoded',
          httpMethod: 'post',
          body: { service_type: 'ocr', data: 'base64' },
        },
      },
    ],
  }))

const documents = {
  keyword: 'plan',
  fileExtTypeList: '2,3',
  startTime: '',
  endTime: 9,
  fileFrom: 0,
  highlightLength: 100,
}

describe('globalsearch', () =>
  describeRequests(globalsearch, {
    searchMember: [
      [{ keywords: 'Li', pageNum: 1, pageSize: 10, tenantId: '' }],
      'signed GET /sorrel-ec-contacts/contacts/pcUser/pc/search?keywords=Li&pageNum=1&pageSize=10&crossTenant=1&zeqAttr=1',
      { tenant: '' },
    ],
    searchAppList: [
      [{ keywords: 'a', type: 'service', page: 0, size: 10 }],
      'signed GET /ombra-apcom-workbench/fullText/search?keywords=a&type=service&page=0&size=10',
    ],
    searchFile: [
      [documents],
      'signed GET /sorrel-ec-file/rest/v3/pc/search/whole?keyword=plan&fileExtTypeList=2,3&startTime=&endTime=9&fileFrom=0&highlightLength=100',
    ],
    searchFileDetails: [
      [{ fidList: ['a'] }],
      'signed POST /sorrel-ec-file/rest/v3/pc/search/whole/next',
      { body: { fidList: ['a'] } },
    ],
    searchPubaccounts: [
      [{ keyword: 'a', pageNo: 1, pageSize: 10 }],
      'signed GET /sorrel-ec-link/subscrib/pc/subscribList?keyword=a&pageNo=1&pageSize=10',
    ],
    searchSchedule: [
      [{ keyword: 'a', type: 'ALL' }],
      'signed POST /sorrel-ec-schedule/api/v2/search/list',
      { body: { title: 'a', type: 'ALL' } },
    ],
    getSearchAgentStaff: [
      [],
      'signed GET /ombra-apcom-search/search/unified/api/getStaffId',
      { rejects: 'failure' },
    ],
    getAISearchToken: [
      ['a'],
      'signed POST /ombra-apcom-search/search/unified/api/locate',
      { body: { query: 'a' }, rejects: 'refusal too' },
    ],
    getGlobalSearchDomainMenu: [[], 'signed GET /sorrel-ec-file/rest/v3/pc/menu/getGlobalSearchDomainMenu'],
  }))

describe('sticker', () => {
  const root = '/sorrel-ec-minor/rest/v1/client/emoticon'
  describeRequests(sticker, {
    getAvailableAlbums: [[], `portal GET ${root}/album/1001/list/available?access_token=token`],
    getAlbumInfo: [['a/1'], `portal GET ${root}/album/1001/a%2F1/info?access_token=token`],
    getFavoriteStickers: [[], `portal GET ${root}/collection/1001/list?access_token=token`],
    addFavoriteSticker: [['s1'], `portal POST ${root}/collection/1001/s1?access_token=token`, { body: {} }],
  })
})
