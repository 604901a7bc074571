import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { pile } from './pile'
import { describeRequests, startService } from './testing/registryTable'

const other = { tenant: 'other' }
const tenantId = 'other'
const agent = { tenantId, digitalCode: 'd', staffId: ' ipa_5' }
const feedback = { vltUserId: 'u1', tenantId, url: '/x', contextId: 'c' }

describe('requests', () =>
  describeRequests(pile, {
    validateToken: [
      [{ access_token: 't' }],
      'signed GET /sorrel-ec-base/nluser/pc/getEcAccessToken?access_token=t',
    ],
    getMyfollowMembers: [
      [{ ignored: true }],
      'GET /sorrel-ec-link/especialFollow/pc/getAllEspecialFollowLists',
    ],
    getPendantsOfAvatar: [[{ qzId: 77 }], 'GET /sorrel-ec-link/avatarPlugin/pc/getAvatarPlusAllInOne', other],
    getVpaOfDigestPms: [
      [{ category: 'c' }],
      'signed GET /sorrel-ec-resource/rest/v1/category/updates?category=c',
    ],
    getDigitalAiAssistants: [
      [{ tenantId }],
      'GET /ombra-craftel-mobile/rest/v1/copilot/setting/initial/greeting',
      other,
    ],
    setDigitalAiAssistant: [
      [{ tenantId, sysid: 's', isTop: false }],
      'POST /sorrel-ec-base/chosen/copilotSetting',
      { ...other, body: { tenantId, sysid: 's', isTop: false } },
    ],
    getCommonDigital: [[{ tenantId }], 'GET /sorrel-ec-link/commonDigital/pc/getList', other],
    addCommonDigital: [
      [agent],
      'POST /sorrel-ec-link/commonDigital/pc/add',
      { ...other, body: { digitalCode: 'd', staffId: '5' } },
    ],
    deleteCommonDigital: [
      [agent],
      'POST /sorrel-ec-link/commonDigital/pc/delete',
      { ...other, body: { digitalCode: 'd', staffId: '5' } },
    ],
    sortCommonDigital: [
      [{ tenantId, digitalCodeList: [{ digitalCode: 'd', staffId: '5' }] }],
      'POST /sorrel-ec-link/commonDigital/pc/sort',
      { ...other, body: [{ digitalCode: 'd', staffId: '5' }] },
    ],
    getServiceCodeList: [[{ gid: 5 }], 'signed GET /sorrel-ec-link/groupService/pc/getList?gid=5'],
    getShortcut: [[{ tenantId }], 'GET /sorrel-ec-link/shortcut/pc/get', other],
    getTenantRevokeInterval: [[{ tenantId }], 'GET /sorrel-ec-base/config/pc/tenantMsgRecallTime', other],
    getGroupPendingState: [
      [{ qzId: 77, gidMemberIdDTOList: [{ gid: 5, memberId: 7 }] }],
      'POST /sorrel-ec-link/group/pc/getPendingGroupApplyList',
      { ...other, body: { gidMemberIdDTOList: [{ gid: 5, memberId: 7 }] } },
    ],
    getMyInfo: [[{ tenantId }], 'GET /sorrel-ec-contacts/contacts/pc/group/getMyInfo?ytenantId=other'],
    sendConfirmCardInfo: [
      [{ action: 'START', businessId: 'b' }],
      'POST /sorrel-ec-link/group/pc/sendConfirmationCard',
      { body: { businessId: 'b', businessScene: 'CREATE' } },
    ],
    secretaryIsAllowed: [[], 'GET /sorrel-ec-logger/ai/staff/isAllowed'],
    getJXVersionsIntroduce: [
      [{ pageNum: 1, pageSize: 5 }],
      'signed GET /sorrel-ec-base/common/pc/version/list?pageNum=1&pageSize=5',
    ],
    transRequest: [
      [{ tenantId, domainCode: '/sorrel-ec-link', path: 'card/press', body: '{"id":1}' }],
      'POST /sorrel-ec-link/card/press',
      { ...other, body: { id: 1 } },
    ],
    feedbackAns: [
      [{ ...feedback, like: false, comment: '<b>', pageType: 'p', accessToken: 't', sign: 's' }],
      'POST /sorrel-ec-link/reviewDigital/mobile/addReview',
      { ...other, body: { ...feedback, feedbackType1: 2, comment: '&#60;b&#62;' } },
    ],
    checkURLSafe: [
      ['https://a.cn/?b=1'],
      'POST /sorrel-ec-base/security/pc/inspect/url',
      { body: { url: 'https://a.cn/?b=1', sceneType: 'clickLink', businessType: 'sorrel-ec-pc' } },
    ],
    wrapperdUrl: [['https://a.cn'], 'nothing'],
  }))

describe('details', () => {
  let service: Awaited<ReturnType<typeof startService>>
  beforeAll(async () => void (service = await startService()))
  afterAll(() => service.stop())

  it('takes a question off the phone again', () =>
    service.expectRequest(
      () => pile.sendConfirmCardInfo({ action: 'CANCEL', businessId: 'b', source: 'pc' }),
      'POST /sorrel-ec-link/group/pc/cancelConfirmationCard',
      { body: { businessId: 'b', source: 'pc' } },
    ))

  it('relays a card’s request to its own address, as the text that it is', async () => {
    const card = { requestType: 1, tenantId, body: 'no json' }
    await service.expectRequest(
      () => pile.transRequest({ ...card, url: `${service.url}/elsewhere?a=1` }),
      'portal POST /elsewhere?a=1',
      { ...other, body: 'no json' },
    )
    service.requests.length = 0
    for (const url of ['file:///etc/passwd', 'javascript:alert(1)', undefined]) {
      await expect(pile.transRequest({ ...card, url })).rejects.toBeUndefined()
    }
    expect(service.requests).toEqual([])
  })

  it('knows outside members by both names of their flag', async () => {
    for (const data of [{ outUserFlag: 1 }, { outerUserFlag: 1 }]) {
      service.say({ code: 0, data })
      expect(await pile.getMyInfo()).toEqual({ outUserFlag: 1, outerUserFlag: 1 })
    }
  })

  it('leads from a doubtful address to the page that warns of it', () => {
    const page = `${service.url}/home/sorrel-ec-link/zul-wh/setting/index.html#/security`
    const target = '?locale=zh_CN&referrerUrl=https%3A%2F%2Fa.cn%2F%3Fb%3D1'
    expect(pile.wrapperdUrl('https://a.cn/?b=1')).toBe(`${page}/warning${target}`)
    expect(pile.wrapperdUrl('https://a.cn/?b=1', 'black')).toBe(`${page}/abort${target}`)
  })
})
