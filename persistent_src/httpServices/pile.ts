import type { PendantInfo } from '#common/vuexBridge'
import { call, servicePath } from './call'
import { cardRequests } from './cardRequests'
import { commonAgents } from './commonAgents'
import { linkSafety } from './linkSafety'
import type { Id, Paging, SpaceScope, TenantScope } from './requestParts'
import { isError } from './serviceError'

const signed = true

/** An assistant of the copilot service, as the conversation list shows it. Times in epoch milliseconds. */
export interface DigitalAiAssistant {
  sysid: string
  name: string
  avatar?: string
  ctime?: number
  utime?: number
  seen?: boolean | number
  isTop?: boolean
  isNoDisturb?: boolean
}

/** A command that the composer offers after a slash. Names are JSON texts, by language alias. */
export interface ShortcutCommand {
  name: string
  logo?: string
  icon?: string
  instruction?: ShortcutInstruction[]
  pcAppType?: number
  pcLink?: string
  robotId?: string
  serviceCode?: string
  enableFlag?: number
}

export interface ShortcutInstruction extends Omit<ShortcutCommand, 'name' | 'instruction'> {
  commandInstruction: string
  /** The kinds of conversation that offer it. */
  isCollaborative?: boolean | number
  isInternal?: boolean | number
  isSingleChat?: boolean | number
  isShow?: boolean | number
}

/** The services that a cooperation group has booked. */
export interface GroupServices {
  groupServiceList?: { productLineId: string; serviceCode: string; companyId: string }[]
  hash?: string
}

export interface OwnGroupInfo {
  /** The user is an outside member of the tenant. Both names are in use. */
  outUserFlag?: boolean | number
  outerUserFlag?: boolean | number
  [field: string]: unknown
}

interface GroupApplicant {
  gid: Id
  memberId: Id
}

export interface VersionIntroduction {
  vercode: string
  created: number | string
  zhDesc?: string
  twDesc?: string
  enDesc?: string
}

export const pile = {
  validateToken: (query: { access_token?: string }) =>
    call.get('/sorrel-ec-base/nluser/pc/getEcAccessToken', query, { signed }),

  getMyfollowMembers: (_ignored?: object) =>
    call.get<{ dataList?: { memberId: Id }[] }>(
      '/sorrel-ec-link/especialFollow/pc/getAllEspecialFollowLists',
    ),

  getPendantsOfAvatar: ({ qzId }: SpaceScope) =>
    call.get<PendantInfo>('/sorrel-ec-link/avatarPlugin/pc/getAvatarPlusAllInOne', {}, { qzId }),

  getVpaOfDigestPms: (query: { category: string }) =>
    call.get<{ update?: unknown; data?: string }>('/sorrel-ec-resource/rest/v1/category/updates', query, {
      signed,
    }),

  getDigitalAiAssistants: ({ tenantId }: TenantScope) =>
    call.get<DigitalAiAssistant[]>(
      '/ombra-craftel-mobile/rest/v1/copilot/setting/initial/greeting',
      {},
      { tenantId },
    ),

  setDigitalAiAssistant: (body: TenantScope & Pick<DigitalAiAssistant, 'sysid' | 'isTop' | 'isNoDisturb'>) =>
    call.post(servicePath('copilotSetting'), body, { tenantId: body.tenantId }),

  getServiceCodeList: (query: { gid: Id; hash?: string }) =>
    call.get<GroupServices>('/sorrel-ec-link/groupService/pc/getList', query, { signed }),

  getShortcut: ({ tenantId }: TenantScope) =>
    call.get<ShortcutCommand[]>('/sorrel-ec-link/shortcut/pc/get', {}, { tenantId }),

  /** For how long a sent message can be taken back, in seconds. */
  getTenantRevokeInterval: ({ tenantId }: TenantScope) =>
    call.get<{ msgRecallTime: number }>('/sorrel-ec-base/config/pc/tenantMsgRecallTime', {}, { tenantId }),

  getGroupPendingState: ({
    qzId,
    gidMemberIdDTOList,
  }: SpaceScope & { gidMemberIdDTOList: GroupApplicant[] }) =>
    call.post<(GroupApplicant & { pending: number })[]>(
      '/sorrel-ec-link/group/pc/getPendingGroupApplyList',
      { gidMemberIdDTOList },
      { qzId },
    ),

  async getMyInfo({ tenantId }: TenantScope = {}) {
    const query = { ytenantId: tenantId || undefined }
    const reply = await call.get<OwnGroupInfo>('/sorrel-ec-contacts/contacts/pc/group/getMyInfo', query)
    if (isError(reply) || !reply) return reply
    const flag = reply.outUserFlag ?? reply.outerUserFlag
    return { ...reply, outUserFlag: flag, outerUserFlag: reply.outerUserFlag ?? flag }
  },

  /** Puts a question on the user's phone, or takes it away again. */
  sendConfirmCardInfo({
    action,
    businessId,
    businessScene = 'CREATE',
    source,
  }: {
    action: string
    businessId: string
    businessScene?: string
    source?: string
  }) {
    return action === 'START'
      ? call.post('/sorrel-ec-link/group/pc/sendConfirmationCard', { businessId, businessScene, source })
      : call.post('/sorrel-ec-link/group/pc/cancelConfirmationCard', { businessId, source })
  },

  /** Without the right to use the secretary, `reason` says why. */
  secretaryIsAllowed: () =>
    call.get<{ allowed: boolean; staffId?: string; reason?: string }>('/sorrel-ec-logger/ai/staff/isAllowed'),

  getJXVersionsIntroduce: (query: Paging) =>
    call.get<VersionIntroduction[]>('/sorrel-ec-base/common/pc/version/list', query, { signed }),

  ...commonAgents,
  ...cardRequests,
  ...linkSafety,
}
