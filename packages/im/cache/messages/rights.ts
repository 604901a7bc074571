import { isAgent, isRobot } from '#common/ids'
import { fieldsOf, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import { IMGroup } from '../groups/group'
import type { IMMessage } from './message'

/** What the user may do with a message afterwards. */

const kinds = MESSAGE_CONTENT_TYPE

const isText = (contentType?: number) => contentType === kinds.TEXT || contentType === kinds.UNIVERSAL

const revocableKinds: (number | undefined)[] = [
  kinds.FILE,
  kinds.SHAREFILE,
  kinds.IMAGE,
  kinds.SMALLVIDEO,
  kinds.MERGEFORWARD,
  kinds.AUDO,
  kinds.LOCATION,
]

const revocableTexts = [
  '',
  'storyMessage',
  'shareMessage',
  'cardMessage',
  'applyFileMessage',
  'robotMessage',
  'universalMessage',
  'imageTextMessage',
  'tencentMeeting',
  'liveMessage',
]

const extendKind = ({ extend }: { extend?: unknown }) => textOf(fieldsOf(extend).extend_type)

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

const isInTime = (message: IMMessage) => message.dateline + getRevokeInterval(message) > KWIMCache.clock.now()

/** Who may take the message back at all. Cards decide that themselves, and robots nothing. */
function permissions({ from, fromRoster, data }: IMMessage) {
  const isRobots = [from?.id, fromRoster?.id].some(isRobot)
  const allowed = { writer: !isRobots, owner: !isRobots }
  if (!['robotMessage', 'universalMessage'].includes(extendKind(data))) return allowed
  const { isAllowRevoke, isAllowGroupOwnerRevoke } = fieldsOf(fieldsOf(data.extend).customData)
  if (isAllowRevoke != null) allowed.writer = Boolean(isAllowRevoke)
  if (isAllowGroupOwnerRevoke != null && isAllowGroupOwnerRevoke !== '') {
    allowed.owner = Boolean(isAllowGroupOwnerRevoke)
  }
  return allowed
}

export function isCanRevoked(message: IMMessage): 'myself' | 'owner' | false {
  const { data, type, from, received, temped } = message
  const isRevocable = isText(data.contentType)
    ? revocableTexts.includes(extendKind(data))
    : revocableKinds.includes(data.contentType)
  if (!isRevocable || temped) return false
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
  if (received || isBanned || typeof data.content !== 'string' || !original) return false
  if (!['', 'imageTextMessage'].includes(extendKind(original))) return false
  return type === CHAT_TYPE.CHAT || (type === CHAT_TYPE.GROUP_CHAT && revoker?.id === fromRoster?.id)
}

/** Whether the user can delete the message for themselves: as long as it can be taken back, that is what to do. */
export function isCanDelete(message: IMMessage): boolean {
  const { data, received, type, from } = message
  if (data.contentType === kinds.REVOCATION) return false
  if (!received && isInTime(message) && extendKind(data) !== 'sceneCardMessage') return false
  return type === CHAT_TYPE.CHAT || isAgent(from?.id)
}
