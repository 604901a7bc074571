/*
 * Puts together the operations by which messages leave: those written here and those spread in
 * from the neighbouring modules. `sendMessage` is the common way for forwarded messages, files and
 * secretary cards: it settles whether the user may write to the target, makes sure the session is
 * still the same, and only then hands the draft to the chat client. Questions about strangers are
 * shared through `asked`, which keeps one pending promise for each roster.
 */
import { isRecord } from '#common/json'
import { logger } from '#common/logger'
import { CHAT_TYPE, type ChatType, MESSAGE_CONTENT_TYPE, type SentMessage, ask } from '#im/client'
import { KWIMCache } from '../../cache'
import { ROSTER_SUBSCRIPTION_TYPE } from '../../config/vocabulary'
import type { IMRoster } from '../../rosters/roster'
import { currentSession } from '../../session'
import { forwarding } from './forwarding'
import { merging } from './merging'
import { getReplyExtend } from './quoting'
import { readers } from './readers'
import type { MessageSending } from '../records'
import { resending } from './resending'
import { sendSecretaryMessage } from './secretary'
import { shown } from './shown'

/** The questions that the page has not answered yet. */
const asked = new WeakMap<IMRoster, Promise<boolean>>()

/**
 * Until the answer is there, further messages to the same roster find this promise in `asked` and
 * wait for it, so the page is asked once and not for each message.
 */
function askPage(roster: IMRoster): Promise<boolean> {
  // Only an explicit `false` forbids writing; an answer of `undefined` lets the message through.
  // The entry is dropped on success and failure alike, and since `finally` runs later than this
  // function, never before it is set below.
  const answer = KWIMCache.checkHasCommonTenant(roster.id)
    .then(isShared => isShared !== false)
    .finally(() => asked.delete(roster))
  asked.set(roster, answer)
  return answer
}

/** Whether the user may write there. Of strangers the page may have to ask first. */
function isAllowed(to: string, type: ChatType): boolean | Promise<boolean> {
  const groups = KWIMCache.getGroupManager()
  // A group that is not cached counts as not banned, so only having left it stops the message.
  if (type === CHAT_TYPE.GROUP_CHAT) return !groups.isLeft(to) && !groups.get(to)?.isBanned
  // Only single chats can lead to a question. Other types, and people without a cached roster,
  // pass without one.
  const roster = type === CHAT_TYPE.CHAT ? KWIMCache.getRosterManager().get(to) : undefined
  if (!roster || roster.subscription === ROSTER_SUBSCRIPTION_TYPE.BOTH) return true
  // Messages that wait for the same answer leave in the order in which they were sent.
  return asked.get(roster) ?? roster.hasCommonTenant ?? askPage(roster)
}

/**
 * Gives back a copy with the location in its content, so that the client's own message stays as it
 * is. Content that is no record, such as plain text, cannot carry one.
 */
function withLocation(message: SentMessage, location?: string): SentMessage {
  const { content } = message.data
  if (!location || !isRecord(content)) return message
  return { ...message, data: { ...message.data, content: { ...content, location } } }
}

/** The mentioned members, each once. Nobody mentions themselves. */
const mentionsOf = (members: unknown): string[] =>
  Array.isArray(members) ? [...new Set(members)].filter(id => id !== KWIMCache.chat.getUserID()) : []

/** Everything by which the user's own messages get on their way. */
export const messageSending = (): MessageSending => ({
  sendTextMessage(draft) {
    const { to, id, msgId, type = CHAT_TYPE.CHAT, content, atuser, spaceId, robotBusiness } = draft
    // An `extend` that the draft brings along wins over the quote: with both `replyId` and
    // `extend`, no quote is built.
    const quote = draft.replyId && !draft.extend ? getReplyExtend(draft) : undefined
    KWIMCache.chat.sendTextMessage({
      to: to || id || '',
      id: msgId,
      type,
      content,
      atuser: mentionsOf(atuser),
      extend: quote ? JSON.stringify(quote) : draft.extend,
      spaceId,
      robotBusiness,
      made: KWIMCache.getMessageManager().keepWritten,
      success: shown(draft.success),
    })
  },

  // `location` is split off from the draft, so it is not among the fields given to the chat
  // client; it comes back only in the message for `success`.
  async sendMessage({ success, error, location, ...draft }) {
    const { to, type = CHAT_TYPE.CHAT } = draft
    if (!to) return error?.()
    // Without a question there is no waiting, so that messages leave in the order in which they were sent.
    const answer = isAllowed(to, type)
    // Has to be taken before the wait, since it stands for the session in which the message was
    // sent. Taken afterwards, it could not tell that the session changed while the page was asked.
    const isCurrent = currentSession()
    if (!(typeof answer === 'boolean' ? answer : await answer) || !isCurrent()) return error?.()
    const { id, body, content, contentType, extend, atuser, dateline } = draft
    const show = shown(success)
    KWIMCache.chat.sendMessage({
      id,
      to,
      type,
      body,
      content,
      contentType,
      extend,
      atuser,
      dateline,
      spaceId: KWIMCache.getCurSpaceId(),
      success: message => show(withLocation(message, location)),
    })
  },

  sendExpressionMessage({ contentData, chatInfo, success, error }) {
    KWIMCache.chat.sendExpression({ contentData, chatInfo, success: shown(success), error })
  },

  forwardSecretaryMessage({ id, to, success, error, extend, ...card }) {
    if (!id || !to) return
    const { type = CHAT_TYPE.CHAT, content, contentType = MESSAGE_CONTENT_TYPE.UNIVERSAL, atuser = [] } = card
    // `extend` arrives as a value and travels as JSON text. Where it is missing, `JSON.stringify`
    // gives `undefined`, and the message goes without it.
    void KWIMCache.getMessageManager().sendMessage({
      to,
      type,
      content,
      contentType,
      atuser,
      extend: JSON.stringify(extend),
      success(message) {
        logger.info({ message: '转发秘书消息成功', extra: { id: message.id } })
        success?.(message)
      },
      error(reason) {
        logger.error({ message: '转发秘书消息失败', extra: { id, to } })
        error?.(reason)
      },
    })
  },

  sendAtReply: reply => KWIMCache.chat.sendAtReplyPacket(reply),

  // Reports failure by rejecting, not through an `error` callback, so callers have to catch.
  // Missing arguments are refused before the `try` and are therefore not logged as a failed
  // delivery.
  async sendOnlinePacket({ userIds, category, attributes }) {
    if (!userIds?.length || !category || !attributes) {
      throw new Error('userIds、category、attributes不能为空')
    }
    try {
      await ask(KWIMCache.chat.sendOnlineDeliverPacketByHttp, { userIds, category, attributes })
      logger.info({ message: '透传消息发送成功', extra: { category } })
    } catch (err) {
      logger.error({ message: '透传消息发送失败 err', extra: { category, err } })
      throw err
    }
  },

  getReplyExtend,
  sendSecretaryMessage,
  ...forwarding(),
  ...merging(),
  ...resending(),
  ...readers(),
})
