import { describe, expect, it } from 'vitest'
import { ding } from './ding'
import { group } from './group'
import { describeRequests, startService } from './testing/registryTable'

const other = { tenant: 'other' }
const space = { qzId: 77 }
const reference = { imGroupId: 'g', gid: 5 }

describe('group', () =>
  describeRequests(group, {
    getConfigInfo: [
      [{ ytenantIdList: ['home'] }],
      'POST /sorrel-ec-link/groupConfig/pc/getConfigList',
      { body: { ytenantIdList: ['home'] } },
    ],
    checkSecurityPopup: [
      [{ ...space, scene: 'ADD_MEMBER', gid: 5, addVltUserIdList: ['u7'] }],
      'POST /sorrel-ec-link/group/pc/checkSecurityPopup',
      { ...other, body: { scene: 'ADD_MEMBER', gid: 5, addVltUserIdList: ['u7'] } },
    ],
    updateGroupInfo: [
      [{ qzId: '77', ...reference, token: 't', name: 'Team', public: 0, description: '' }],
      'POST /sorrel-ec-link/group/pc/update?accessToken=t',
      {
        ...other,
        body: { qzId: 77, ...reference, groupName: 'Team', pub: 0, description: '', tenantId: 'other' },
      },
    ],
    upgradeSuper: [[{ gid: 5 }], 'POST /sorrel-ec-link/group/mobile/upgradeSuper', { body: { gid: 5 } }],
    downgradeSuper: [[{ gid: 5 }], 'POST /sorrel-ec-link/group/mobile/downgradeSuper', { body: { gid: 5 } }],
    upgradeGroupMembers: [
      [{ gid: 5, ...space, status: 1, applyReason: 'more', maxNum: 1000 }],
      'POST /sorrel-ec-link/group/pc/upgrade/5',
      { ...other, body: { ...space, status: 1, applyReason: 'more', maxNum: 1000, fromId: '' } },
    ],
    getGroupStickCardList: [
      [{ groupId: 5, ...space }],
      'GET /sorrel-ec-link/groupCard/pc/getList?groupId=5',
      other,
    ],
    getStickCardInfo: [
      [{ url: '/sorrel-ec-schedule/card?id=1', ...space }],
      'GET /sorrel-ec-schedule/card?id=1',
      other,
    ],
    getGroupAssistantSkill: [
      [{ groupId: 5, tenantId: 'other' }],
      'GET /sorrel-ec-link/digitalConfig/mobile/getInfo?groupId=5',
      other,
    ],
  }))

const asked = { memberIdList: ['7'], gid: 5, imGroupId: 'g' }
const paid = { tenantId: 'home', memberIdList: ['7'] }

describe('ding', () => {
  describeRequests(ding, {
    canReceiveUrgentMessage: [
      [{ memberIdList: ['7'] }, reference],
      'POST /sorrel-ec-link/urgentMessage/pc/getList',
      { body: asked },
    ],
    filterCannotDing: [
      [asked],
      'POST /sorrel-ec-link/urgentMessage/pc/getList',
      { body: asked, failed: undefined },
    ],
    hasUrgentMessagePermission: [
      [{ vltUserId: 'u1', tenantId: 'home' }],
      'GET /sorrel-ec-link/urgentMessage/pc/myself?vltUserId=u1&ytenantId=home',
    ],
    getSMSCount: [
      [{ tenantId: 'home' }],
      'signed GET /sorrel-ec-link/urgentMessage/pc/getSMSCount?ytenantId=home',
    ],
    urgentMsgBySMS: [
      [paid],
      'POST /sorrel-ec-link/urgentMessage/pc/sendSMS',
      { body: { ytenantId: 'home', memberIdList: ['7'] } },
    ],
    urgentMsgByPhoneCall: [
      [paid],
      'POST /sorrel-ec-link/urgentMessage/pc/sendPhone',
      { body: { phoneType: 1, ytenantId: 'home', memberIdList: ['7'] } },
    ],
  })

  it('finds out in batches who can be reached', async () => {
    const service = await startService()
    const ids = Array.from({ length: 401 }, (_, index) => String(index))
    service.answerWith(({ body }) => {
      const { memberIdList } = body as { memberIdList: string[] }
      if (memberIdList.includes('200')) return { status: 500 }
      return { body: { code: 0, data: Object.fromEntries(memberIdList.map(id => [id, id !== '1'])) } }
    })
    const reachable = await ding.filterCannotDing({ memberIdList: ids, ...reference })
    const expected = ids.filter(id => id !== '1' && (Number(id) < 200 || id === '400'))
    expect(Object.keys(reachable ?? {})).toEqual(expected)
    await service.stop()
  })
})
