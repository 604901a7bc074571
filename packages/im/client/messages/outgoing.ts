import { givenFields } from '#common/json'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '../constants'
import { IMFile, type IMFileRecord } from '../imFile'
import type { KWIMChat } from '../types'
import { mergedForward } from './mergedForward'
import type { Delivery, Draft, ForwardedMessage, MessageBody, SentMessage } from './records'

interface Composition extends Draft {
  content?: unknown
  title?: string
  messages?: unknown[]
  safeMode?: number
  containfileNum?: number
  extend?: unknown
  atuser?: string[]
  robotBusiness?: unknown
}

interface MergedForward extends Delivery {
  title: string
  /** A line of preview for each message. */
  content: string
  messages: ForwardedMessage[]
  safeMode?: number
}

interface Sticker {
  chatInfo: () => Pick<Draft, 'spaceId' | 'to' | 'type'> & { messageId?: string; extend?: unknown }
  contentData: IMFileRecord
  success?: (message: SentMessage) => void
  error?: () => void
}

/** The ways to write a message. All of them come down to `send`. */
export function outgoingMessages(chat: KWIMChat, send: (draft: Draft) => void) {
  function bodyOf({ type, atuser, robotBusiness, ...message }: Composition): MessageBody {
    const { receipt: _receipt, dateline: _dateline, ...body } = message.body ?? {}
    const { content, safeMode, title, messages, containfileNum, extend } = message
    return {
      ...body,
      ...givenFields({ content, safeMode, title, messages, containfileNum, extend }),
      ...(Boolean(robotBusiness) && { robotBusiness }),
      ...(type === CHAT_TYPE.GROUP_CHAT && Array.isArray(atuser) && { atuser }),
      supply: { version: chat.getConfig().getMessageVersion() },
    }
  }

  const sendMessage = (message: Composition): void => send({ ...message, body: bodyOf(message) })

  return {
    sendMessage,
    sendTextMessage: ({ msg, ...message }: Composition & { msg?: string }): void =>
      sendMessage({ ...message, content: msg || message.content, contentType: MESSAGE_CONTENT_TYPE.TEXT }),
    /** Several messages as one. Those that are not whole are left out. */
    sendMergeFowardMessage({ title, content, messages, safeMode = 0, ...delivery }: MergedForward): void {
      const isUsable = delivery.to && title && content && Array.isArray(messages)
      const merged = isUsable && mergedForward(chat, content, messages)
      if (!merged) return delivery.error?.()
      sendMessage({ ...delivery, ...merged, title, safeMode, contentType: MESSAGE_CONTENT_TYPE.MERGEFORWARD })
    },
    /** A sticker is an image that lies with the service already. */
    sendExpression({ chatInfo, contentData, success, error }: Sticker): void {
      if (typeof chatInfo !== 'function') return error?.()
      const { messageId: id, spaceId, extend, to, type } = chatInfo()
      const content = new IMFile({ ...contentData, original: 1, isSticker: true })
      send({
        id,
        spaceId,
        to,
        type,
        contentType: MESSAGE_CONTENT_TYPE.IMAGE,
        body: { extend, content },
        success: message => success?.(message),
      })
    },
  }
}
