import type { MessageRow } from '#im/client/types'

/** A message as the IM client and the cache hand it over to be stored. */
export type { CompletionMap, CompleteContent } from '#im/client/types'
export type MessageRecord = MessageRow

/** A row of `newMessage`. */
export interface StoredMessage {
  id: string
  /** The kind of conversation; empty when it is not known. */
  type: string
  /** JSON text of the body, or plain text. */
  content: string
  contentType: number
  /** The conversation: the other member, the group or the public account. */
  oppositeId: string
  /** What searches look through. */
  matchText: string
  /** Both are milliseconds since 1970. */
  ts: number
  dateline: number
  /** The message's number in its conversation. */
  sessionVersion: number
  sender: string
  senderId: string
  packetId: string
  mucid: string
  receiver: string
  read: number
  revoker: string
  sendState: string
  isLargeText: number
  /** JSON text of the whole message, once it is downloaded. */
  largeTextContent: string
  largeTextUrl: string
  /** JSON text of the members who may see the message; empty for everybody. */
  visibles: string
  /** "2": the user may see it, "1": others alone. */
  isVisible: string
  /** 1 when it mentions the user, or everybody. */
  atMe: number
}

/** A message with its delete mark: "1" when the user deleted it here. */
export interface MarkedMessage extends StoredMessage {
  deleteMsg: string | null
}

export interface ReplySummary {
  id: string
  ts: number
  selfReply?: boolean | number
  replyMem?: readonly string[]
  total?: number
}

/** As read back, `replyMem` is JSON text. */
export interface StoredReplySummary {
  id: string
  ts: number
  selfReply: number
  replyMem: string
  total: number
}

export interface FileDigest {
  fid: string
  messageId: string
  fileDigest: string
}

export interface Continuity {
  minTime: number
  minSessionVersion: number
  maxSessionVersion: number
  /** How many versions there are, and how many there would be without gaps. */
  versionCount: number
  expectedCount: number
  isContinuous: boolean
}
