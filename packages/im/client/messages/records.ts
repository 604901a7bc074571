import type { ChatType } from '../constants'
import type { MessageRow, ParsedMessage, RoomSender } from '../types'

/** What a message says. It travels as JSON text. */
export interface MessageBody {
  content?: unknown
  /** The extension record, or its JSON text. */
  extend?: unknown
  /** Members of a group who are mentioned, or `EVERYBODY`. */
  atuser?: string[]
  robotBusiness?: unknown
  [field: string]: unknown
}

/** Where a message goes, and who hears what becomes of it. */
export interface Delivery {
  id?: string
  /** The id of the member, group or public account. */
  to: string
  type?: ChatType
  contentType?: number
  spaceId?: string | number
  dateline?: number
  /** In messages to oneself, the device that they are for. */
  resource?: string
  /** The message is written. A large one is uploaded before it waits to be sent. */
  made?: (message: SentMessage) => void
  /** The message waits to be sent. `row` is what will be stored once the server has it. */
  success?: (message: SentMessage, row: MessageRow) => void
  /** The message cannot be sent, or the server refuses it. */
  error?: () => void
}

export interface Draft extends Delivery {
  body?: MessageBody
}

/** A message as its sender's screens show it at once. The server numbers it later. */
export type SentMessage = Pick<
  ParsedMessage,
  'id' | 'type' | 'dateline' | 'sessionVersion' | 'data' | 'messages' | 'to'
> & { from: string | RoomSender; resource?: string }

/** A message that becomes part of a merged forward. */
export interface ForwardedMessage {
  id: string
  type: ChatType
  contentType: number
  dateline: number
  content: unknown
  from: string | RoomSender
  resource?: string
}
