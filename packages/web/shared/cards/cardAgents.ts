import { $eventbus } from '#common/eventbus'
import { assistantIdOf } from '#common/ids'
import { type Fields, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast } from '#web/base'
import { senderOf } from '../senders'
import { placeOf } from './addressValues'

/** Agents of a company answer its own people alone. Says so to the others. */
function mayAsk({ type, from }: IMMessage, tenantId?: string): boolean {
  const isOwn = type !== 'groupchat' || vuexBridge.getTenantIds().includes(tenantId ?? '')
  const spaceName = (from instanceof IMGroup && from.spaceName) || ''
  if (!isOwn) Toast(lang('该操作仅限<%=spaceName%>成员使用', { spaceName }))
  return isOwn
}

const groupOf = ({ type, from }: IMMessage, tenantId?: string) =>
  type === 'groupchat' && from instanceof IMGroup
    ? { groupInfo: { imGroupId: from.id, gid: from.gid, groupName: from.name, tenantId } }
    : {}

const show = (id: string, param: object, tenantId?: string) =>
  $eventbus.$emit('openLightApp', { sourceId: 'secretary', openType: 'slide', id, param, tenantId })

/** Opens the agent that a button names, beside the chat. */
export function openAgent(action: Fields, message: IMMessage): void {
  const { tenantId } = placeOf(message)
  const agent = readFields(action.agentInitData)
  const staffId = textOf(agent.staffId)
  if (!staffId || !mayAsk(message, tenantId)) return
  const extendParams = { agentBusinessData: action.agentBusinessData ?? '', ...groupOf(message, tenantId) }
  const param = {
    ...agent,
    tenantId: vuexBridge.getTenantId(),
    businessId: action.businessId,
    extendParams,
  }
  show(assistantIdOf(staffId), param)
}

/** A card of messages that the assistant put together. */
export function openCombinedMessages(assistant: Fields, { id: messageId }: IMMessage): void {
  const chatId = textOf(readFields(assistant.actionData).chatId)
  const tenantId = textOf(assistant.tenantId) || vuexBridge.getTenantId()
  const { staffId } = assistant
  show(chatId, { scene: 'previewer', staffId, sysid: chatId, tenantId, messageId }, tenantId)
}

/**
 * Shows an answer that this client cannot draw with the agent that gave it, beside the question. Where there is no such
 * agent or no question, the card opens as far as it can be drawn.
 */
export function openAgentToPreviewUnknownContent(card: Fields, message: IMMessage): void {
  const { fromRoster } = message
  const reply = readFields(readFields(card.titleZone).reply)
  const messages = KWIMCache.getMessageManager()
  const question = messages.get(textOf(reply.replyMessageId))
  // whom the card names need not have asked
  const asker = KWIMCache.getRosterManager().get((question && senderOf(question)?.id) ?? '')
  if (!fromRoster || !question || !asker) return void $eventbus.$emit('openGroupRobotDetails', message)
  const { tenantId } = placeOf(message)
  if (!mayAsk(message, tenantId)) return
  const staffId = textOf(fromRoster.digitalId) || fromRoster.vltUserId || ''
  const agentId = assistantIdOf(staffId)
  const secretaryMessage = ({ id, data, dateline }: IMMessage) => ({ id, ...data, dateline })
  const { photo: avatar, name } = fromRoster
  const extendParams = {
    robotMessage: secretaryMessage(message),
    replyMessage: secretaryMessage(question),
    ...groupOf(message, tenantId),
    staffInfo: { digitalCode: '', staffId, avatar, name },
    rosterInfo: { memberId: asker.id, vltUserId: asker.vltUserId, avatar: asker.photo, name: asker.name },
  }
  const param = {
    scene: 'messagePreviewer',
    staffId,
    sysid: agentId,
    tenantId,
    messageId: message.id,
    replyId: question.id,
    extendParams,
  }
  show(agentId, param, tenantId)
}
