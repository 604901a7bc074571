import { vuexBridge } from '#common/vuexBridge'
import { call } from './call'
import type { GroupDetails } from './contactRecords'
import type { Id, SpaceScope, TenantScope } from './requestParts'

export interface GroupLimits {
  /** The most members of a new group. */
  maxNum?: number
  /** The sizes that a group can apply for, the smallest first. */
  upgradeMaxNumList?: number[]
}

export interface GroupChange {
  qzId: Id
  imGroupId: string
  gid: Id
  token?: string
  name?: string
  groupLogo?: string
  description?: string
  public?: number | boolean
  grade?: number
}

/** A card that stays at the top of a chat; `callBackUrl` gives what it shows. */
export interface StickCard {
  id: string
  callBackUrl: string
  createTime: number
}

export interface StickCardContent {
  titleZone?: { text?: string; icon?: string }
  webUrl?: string
  contentZone?: { type: string; data: unknown }[]
  data?: unknown
}

export const group = {
  /** Tenant → its limits. */
  getConfigInfo: (body: { ytenantIdList: string[] }) =>
    call.post<Record<string, GroupLimits>>('/sorrel-ec-link/groupConfig/pc/getConfigList', body),

  /** Whether the user must confirm the change on the phone first. */
  checkSecurityPopup: ({
    qzId,
    ...body
  }: SpaceScope & {
    scene: string
    gid?: Id
    memberIdList?: string[]
    addVltUserIdList?: string[]
  }) => call.post<{ needPopup: boolean }>('/sorrel-ec-link/group/pc/checkSecurityPopup', body, { qzId }),

  updateGroupInfo({ qzId, token, name, public: pub, ...body }: GroupChange) {
    const tenantId = vuexBridge.getTenantIdBySpaceId(qzId) || undefined
    return call.post<GroupDetails>(
      '/sorrel-ec-link/group/pc/update',
      { ...body, qzId: Number(qzId), groupName: name, pub, tenantId },
      { qzId, params: { accessToken: token } },
    )
  },

  upgradeSuper: ({ gid }: { gid: Id }) => call.post('/sorrel-ec-link/group/mobile/upgradeSuper', { gid }),

  downgradeSuper: ({ gid }: { gid: Id }) => call.post('/sorrel-ec-link/group/mobile/downgradeSuper', { gid }),

  /** Applies for more members (`status` 1), or takes the application back (0). */
  upgradeGroupMembers: ({
    gid,
    fromId = '',
    ...body
  }: {
    gid: Id
    qzId: Id
    status: number
    applyReason?: string
    maxNum?: number
    fromId?: string
  }) =>
    call.post<{ fromId: string }>(
      `/sorrel-ec-link/group/pc/upgrade/${encodeURIComponent(gid)}`,
      { ...body, fromId },
      { qzId: body.qzId },
    ),

  getGroupStickCardList: ({ groupId, qzId }: SpaceScope & { groupId: Id }) =>
    call.get<{ groupId: string; cardList?: StickCard[] }>(
      '/sorrel-ec-link/groupCard/pc/getList',
      { groupId },
      { qzId },
    ),

  getStickCardInfo: ({ url, qzId }: SpaceScope & { url: string }) =>
    call.get<StickCardContent>(url, {}, { qzId, foreign: 'card' }),

  getGroupAssistantSkill: ({ groupId, tenantId }: TenantScope & { groupId: Id }) =>
    call.get('/sorrel-ec-link/digitalConfig/mobile/getInfo', { groupId }, { tenantId }),
}
