import type { ChatType } from '../constants'
import type { CompletionMap, MessageRow, ParsedMessage, WireMessage } from '../types'
import { getMatchText } from './matchText'
import { withinReason } from './withinReason'

interface RowFields {
  type: ChatType | ''
  /** The conversation's id. */
  oppositeId: string
  [field: string]: unknown
}

/** The message as the local table takes it: what came over the wire, and what the client makes of it. */
export const toRow = (packet: WireMessage, message: ParsedMessage, fields: RowFields): MessageRow => ({
  ...withinReason(packet),
  ...fields,
  id: message.id,
  matchText: getMatchText(message.data),
  dateline: message.dateline,
  isLargeText: message.isLargeText ?? 0,
  largeTextUrl: message.largeTextUrl ?? '',
  largeTextContent: '',
})

/** Where the whole texts of those messages lie that were cut on their way. */
export const completionsOf = (messages: readonly ParsedMessage[]): CompletionMap =>
  Object.fromEntries(
    messages.flatMap(({ id, isLargeText, largeTextUrl: url }) =>
      url ? [[id, { enable: isLargeText === 1, url }]] : [],
    ),
  )
