import type { KWIMChat } from '../types'
import { acknowledging } from './acknowledging'
import { receiveMessages } from './incoming'
import { largeContents } from './largeContent'
import { messageParser } from './messageParser'
import { outgoingMessages } from './outgoing'
import { messageSender } from './sending'
import { uploadProgressManager } from './uploadProgress'

export { getMatchText } from './matchText'
export type { Draft, ForwardedMessage, SentMessage } from './records'

/** Everything about messages: those that arrive, those that the user sends, and their history. */
export function createMessageManager(chat: KWIMChat) {
  const parseMessageBody = messageParser(chat)
  receiveMessages(chat, parseMessageBody)
  const contents = largeContents(chat)
  const send = messageSender(chat, { ...contents, parseMessageBody })
  return {
    parseMessageBody,
    ...contents,
    ...outgoingMessages(chat, send),
    ...acknowledging(chat),
    uploadProgressManager,
  }
}

export type MessageManager = ReturnType<typeof createMessageManager>
