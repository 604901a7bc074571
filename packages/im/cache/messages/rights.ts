import { isClaw, isRobot } from '#common/ids'
import { vuexBridge } from '#common/vuexBridge'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE, allows, cardOf, extendKindOf, extendType, isText } from '#im/client'
import { KWIMCache } from '../cache'
import { IMGroup } from '../groups/group'
import type { IMMessage } from './message'

/** What the user may do with a message afterwards. */

function windowOfTenant(tenantId?: string): number | undefined {
  const windows = KWIMCache.getConfig().REVOKE.INTERVAL
  return tenantId && Object.hasOwn(windows, tenantId) ? windows[tenantId] : undefined
}

/** How long after its sending a message can be taken back: tenants set that for themselves and their own groups. */
export function getRevokeInterval({ type, from }: IMMessage): number {
  const { DEFAULT_INTERVAL } = KWIMCache.getConfig().REVOKE
  const usersWindow = () => windowOfTenant(vuexBridge.getTenantId()) || DEFAULT_INTERVAL
  if (type !== CHAT_TYPE.GROUP_CHAT) return usersWindow()
  if (!(from instanceof IMGroup) || !from.isInnerGroup()) return DEFAULT_INTERVAL
  const groupsWindow = windowOfTenant(from.ytenantId || from.space?.tenantId)
  return groupsWindow === undefined ? usersWindow() : groupsWindow || DEFAULT_INTERVAL
}

const isInTime = (message: IMMessage) =>
  message.dateline + getRevokeInterval(message) > KWIMCache.getMessageManager().serviceNow()

/** Who may take the message back at all. Cards decide that themselves, and robots nothing. */
function permissions({ from, fromRoster, data }: IMMessage) {
  const isRobots = [from?.id, fromRoster?.id].some(isRobot)
  const card = cardOf(data.extend)
  return {
    writer: card?.isAllowRevoke ?? !isRobots,
    owner: card?.isAllowGroupOwnerRevoke ?? !isRobots,
  }
}

export function isCanRevoked(message: IMMessage): 'myself' | 'owner' | false {
  const { data, type, from, received, temped } = message
  // what lies beside a file or picture has no say
  const { contentType, extend } = data
  if (temped || !allows(isText(contentType) ? { contentType, extend } : { contentType }, 'revoke'))
    return false
  const { writer, owner } = permissions(message)
  const asWriter = () => writer && !received && isInTime(message) && 'myself'
  if (type === CHAT_TYPE.CHAT) return asWriter()
  if (type !== CHAT_TYPE.GROUP_CHAT || !(from instanceof IMGroup) || from.isBanned) return false
  if (!from.isMyselfOwner()) return asWriter()
  return received ? owner && 'owner' : writer && 'myself'
}

/** Whether a message that was taken back can be put into the composer again. */
export function isCanReEditAfterRevoke(message: IMMessage): boolean {
  const { received, opposite, data, original, type, revoker, fromRoster } = message
  const isBanned = opposite instanceof IMGroup && opposite.isBanned
  if (received || isBanned || typeof data.content !== 'string' || !original?.content) return false
  if (!isText(original.contentType) || !extendKindOf(original.extend).isWritten) return false
  return type === CHAT_TYPE.CHAT || (type === CHAT_TYPE.GROUP_CHAT && revoker?.id === fromRoster?.id)
}

/** Whether the user can delete the message for themselves: as long as it can be taken back, that is what to do. */
export function isCanDelete(message: IMMessage): boolean {
  const { data, received, type, from } = message
  if (data.contentType === MESSAGE_CONTENT_TYPE.REVOCATION) return false
  if (!received && isInTime(message) && extendType(data.extend) !== 'sceneCardMessage') return false
  return type === CHAT_TYPE.CHAT || isClaw(from?.id)
}
