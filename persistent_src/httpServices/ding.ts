import { call } from './call'
import type { Id, TenantScope } from './requestParts'
import { isError } from './serviceError'

interface AskedGroup {
  gid?: Id
  imGroupId?: string
}

/** Member → whether an urgent message may reach that member. */
type Reachable = Record<string, boolean>

const batchSize = 200

const canReceiveUrgentMessage = (
  { memberIdList }: { memberIdList: string[] },
  { gid, imGroupId }: AskedGroup,
) => call.post<Reachable>('/sorrel-ec-link/urgentMessage/pc/getList', { memberIdList, gid, imGroupId })

/** Urgent messages, and their ways past the client: text messages and calls. */
export const ding = {
  canReceiveUrgentMessage,

  /** The members who can be reached; nothing when nobody can. */
  async filterCannotDing({
    memberIdList,
    ...group
  }: AskedGroup & { memberIdList: string[] }): Promise<Reachable | undefined> {
    const batches = Array.from({ length: Math.ceil(memberIdList.length / batchSize) }, (_, index) =>
      memberIdList.slice(index * batchSize, (index + 1) * batchSize),
    )
    const replies = await Promise.all(
      batches.map(batch => canReceiveUrgentMessage({ memberIdList: batch }, group)),
    )
    const flags = replies.flatMap(reply => (isError(reply) ? [] : Object.entries(reply ?? {})))
    const reachable = flags.filter(([, flag]) => flag !== false)
    return reachable.length ? Object.fromEntries(reachable) : undefined
  },

  hasUrgentMessagePermission: ({ vltUserId, tenantId }: TenantScope & { vltUserId?: string }) =>
    call.get<{ urgentFlag: boolean; messageFlag: boolean; phoneFlag: boolean }>(
      '/sorrel-ec-link/urgentMessage/pc/myself',
      { vltUserId, ytenantId: tenantId },
    ),

  getSMSCount: ({ tenantId }: TenantScope) =>
    call.get<{ SMSCount: number }>(
      '/sorrel-ec-link/urgentMessage/pc/getSMSCount',
      { ytenantId: tenantId },
      { signed: true },
    ),

  urgentMsgBySMS: ({ tenantId, memberIdList }: TenantScope & { memberIdList: string[] }) =>
    call.post('/sorrel-ec-link/urgentMessage/pc/sendSMS', { ytenantId: tenantId, memberIdList }),

  urgentMsgByPhoneCall: ({
    phoneType = 1,
    tenantId,
    memberIdList,
  }: TenantScope & { phoneType?: number; memberIdList: string[] }) =>
    call.post('/sorrel-ec-link/urgentMessage/pc/sendPhone', {
      phoneType,
      ytenantId: tenantId,
      memberIdList,
    }),
}
