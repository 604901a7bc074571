import { fieldsOf, isRecord, textOf } from '#common/json'
import { logger } from '#common/logger'
import { CHAT_TYPE } from '#im/client'
import { KWIMCache } from '../../cache'
import { SEND_STATE } from '../../config/vocabulary'
import { storeSentMessage } from '../../intake/messages'
import type { SendState } from '../../types'
import { buildBody, forwardedType } from './forwardBody'
import type { IMMessage } from '../message'
import type { MessageSending } from '../records'
import { setSendState } from '../sendStates'

/** What the service answers, once it has the message. Whatever else it says, the message was not sent. */
const accepted: Record<number, SendState> = { 1: SEND_STATE.UNREAD, 2: SEND_STATE.READ }

/** The body as it travels, where the extension is a text. Unlike a forward it still answers what it quotes. */
function wireContent(message: IMMessage): string {
  const body = buildBody(message, true)
  if (!isRecord(body?.extend)) return JSON.stringify(body)
  const { reply_message } = fieldsOf(message.data.extend)
  return JSON.stringify({ ...body, extend: JSON.stringify({ reply_message, ...body.extend }) })
}

/** As one that went over the connection: the own search finds it, and the list of a start without the service. */
function store(message: IMMessage, content: string, contentType: number): void {
  const { id, type, dateline, sessionVersion, opposite, data } = message
  const { chat, database } = KWIMCache
  const row = {
    id,
    type,
    content,
    contentType,
    dateline,
    sessionVersion,
    oppositeId: opposite?.id,
    matchText: textOf(data.content) || textOf(fieldsOf(data.content).name),
    sender: chat.getUserNode(),
    senderId: type === CHAT_TYPE.PUB_ACCOUNT ? chat.getUserNode() : chat.getUserFullJID(),
  }
  database.message
    .insertMessage(row)
    .catch((err: unknown) => logger.error({ message: '保存消息失败', extra: { messageId: id, err } }))
  storeSentMessage(message)
}

/** A message that was not accepted goes another way the second time: not over the connection, but over HTTP. */
export const resending = (): Pick<MessageSending, 'reSendMessage' | 'operateMessage'> => ({
  reSendMessage({ id, to, success, error }) {
    const messages = KWIMCache.getMessageManager()
    const message = id ? messages.get(id) : undefined
    if (!message) return error?.()
    const { type = CHAT_TYPE.CHAT, from, fromRoster, opposite, dateline } = message
    const [content, contentType] = [wireContent(message), forwardedType(message) ?? 0]
    KWIMCache.chat.reSendMessage({
      id,
      from: (type === CHAT_TYPE.CHAT ? from : fromRoster)?.id ?? '',
      to: opposite?.id || to || '',
      content,
      contentType,
      dateline,
      deviceType: KWIMCache.chat.getResource(),
      type,
      success(answer) {
        const sendState = accepted[Number(answer?.state)]
        if (!sendState) return error?.(answer)
        const { sessionVersion } = answer
        const contactReadedVersion = sendState === SEND_STATE.READ ? sessionVersion : 0
        if (contactReadedVersion && opposite) {
          const conversation = { id: opposite.id, type, sessionVersion, contactReadedVersion }
          KWIMCache.getDigestManager().updateCache(conversation)
        }
        // with the time of its arrival it stands where the others see it, and leaves behind what was written after it
        messages.updateCache({ id, dateline: answer.dateline })
        const sent = messages.updateCache({ id, sendState, sessionVersion, readed: true })
        if (sent) store(sent, content, contentType)
        success?.(answer)
      },
      error,
    })
  },

  operateMessage(id) {
    const messages = KWIMCache.getMessageManager()
    const message = messages.get(id)
    // a card says nothing but in its extension
    if (!message?.data.contentType || message.sendState !== SEND_STATE.SENDERROR) return
    // a second click finds it on its way
    setSendState(message, SEND_STATE.SENDSTART)
    messages.reSendMessage({ id, error: () => setSendState(message, SEND_STATE.SENDERROR) })
  },
})
