import type { KWIMChat } from '../types'
import { receiveMessages } from './incoming'
import { messageParser } from './messageParser'

export { getMatchText } from './matchText'

/** Everything about messages: those that arrive, those that the user sends, and their history. */
export function createMessageManager(chat: KWIMChat) {
  const parseMessageBody = messageParser(chat)
  receiveMessages(chat, parseMessageBody)
  return { parseMessageBody }
}

export type MessageManager = ReturnType<typeof createMessageManager>
