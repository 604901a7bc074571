import { $eventbus } from '#common/eventbus'
import { assistantIdOf, isMember } from '#common/ids'
import { type Fields, readFields, textOf } from '#common/json'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { storedOrigin } from '#im/cache/messages/origins'
import { Toast } from '#web/base'
import { toSecretaryMessages } from '../light-app/secretary/messages'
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
 * The agent that wrote the message, as the service knows it. Robots have none, and colleagues neither. The card of one that
 * its group does not list tells nothing but its id.
 */
function writingAgent({ fromRoster }: IMMessage): string {
  const { id, isAiAssistant, isDigitalStaff, digitalId, vltUserId } = fromRoster ?? {}
  return ((isAiAssistant || isDigitalStaff || !isMember(id)) && (digitalId || vltUserId)) || ''
}

/** An answer and the question that the card names, out of their conversation, and who asked. */
async function exchangeOf({ id, opposite }: IMMessage, card: Fields) {
  const questionId = textOf(readFields(readFields(card.titleZone).reply).replyMessageId)
  const rows = await KWIMCache.database.message.getMessageByIds({ ids: [id, questionId] })
  const exchange = rows?.filter(({ oppositeId }) => oppositeId === opposite?.id) ?? []
  const question = exchange.find(row => row.id === questionId)
  // whom the card names need not have asked
  const asker = question && KWIMCache.getRosterManager().get(storedOrigin(question).writer)
  if (!asker || exchange.length < 2) return undefined
  const [replyMessage, robotMessage] = await toSecretaryMessages(exchange, 'local')
  return { questionId, asker, replyMessage, robotMessage }
}

/**
 * Shows an answer that this client cannot draw with the agent that gave it, beside the question. Where there is no such
 * agent or no question, the card opens as far as it can be drawn.
 */
export async function openAgentToPreviewUnknownContent(card: Fields, message: IMMessage): Promise<void> {
  const staffId = writingAgent(message)
  const { tenantId } = placeOf(message)
  if (staffId && !mayAsk(message, tenantId)) return
  const exchange = staffId && (await exchangeOf(message, card))
  if (!exchange) return void $eventbus.$emit('openGroupRobotDetails', message)
  const { questionId, asker, ...messages } = exchange
  const agentId = assistantIdOf(staffId)
  const { photo: avatar, name } = message.fromRoster!
  const extendParams = {
    ...messages,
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
    replyId: questionId,
    extendParams,
  }
  show(agentId, param, tenantId)
}
