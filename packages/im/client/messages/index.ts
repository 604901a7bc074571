import type { ChangedCards } from '../changedCards'
import type { KWIMChat } from '../types'
import { acknowledging } from './acknowledging'
import { messageChanges } from './changes'
import { messageHistory } from './history'
import { receiveMessages } from './incoming'
import { largeContents } from './largeContent'
import { messageParser } from './messageParser'
import { outgoingMessages } from './outgoing'
import { portalMessages } from './portal'
import { readStatistics } from './readStatistics'
import { relays } from './relays'
import { messageSender } from './sending'
import { urgentMessages } from './urgent'
import { uploadProgressManager } from './uploadProgress'

export { getMatchText } from './matchText'
export type { ChangedMessages, History } from './history'
export type { ReadFigures } from './readStatistics'
export type { RelayChanges, RelayRow } from './relays'
export type { Draft, ForwardedMessage, SentMessage } from './records'

/** Everything about messages: those that arrive, those that the user sends, and their history. */
export function createMessageManager(chat: KWIMChat, cards: ChangedCards) {
  const parseMessageBody = messageParser(chat)
  receiveMessages(chat, { parseMessageBody, cards })
  const contents = largeContents(chat)
  const send = messageSender(chat, { ...contents, parseMessageBody })
  const { loadReadFigures, ...statistics } = readStatistics(chat)
  return {
    parseMessageBody,
    ...contents,
    ...outgoingMessages(chat, send),
    ...acknowledging(chat),
    ...messageHistory(chat, { parseMessageBody, loadReadFigures, cards }),
    ...statistics,
    ...messageChanges(chat),
    ...urgentMessages(chat),
    ...portalMessages(chat),
    ...relays(chat),
    uploadProgressManager,
  }
}

export type MessageManager = ReturnType<typeof createMessageManager>
