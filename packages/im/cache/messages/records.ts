import type { CopiedFile } from '#common/actions/files'
import type { BaseList, Callbacks, ChatType, MessageRow, ParsedMessage, Receipt } from '#im/client'
import type { History, ReadFigures } from '#im/client/messages/index'
import type { StoredMessage } from '#im/database'
import type { IMRoster } from '../rosters/roster'
import type { MessageUpdate, SendState } from '../types'
import type { IMMessage } from './message'
import type { IMReadStatus } from './parts/readStatus'

/** Cancels what happens when the service does not accept a message in time. */
export interface SendTracking {
  timer?: () => void
  /** Hears of the receipt in the place of the cache. */
  sendCallback?: (receipt: Pick<Receipt, 'id' | 'state' | 'sessionVersion' | 'dateline'>) => void
}

// History

export interface HistoryRequest extends Callbacks<HistoryAnswer> {
  id: string
  type: ChatType
  /** The versions above the one up to the other. */
  startVersion?: number
  endVersion?: number
  size: number
  updateWorkStatus?: (userIds: string[]) => void
  /** Some of the messages are there already; the service is asked for all of them. */
  partly?: () => void
}

export interface HistoryAnswer {
  remoteList?: ParsedMessage[]
  /** A conversation without an entry: the messages themselves. */
  offline?: false
  history?: BaseList<IMMessage>
}

export interface VersionSlice extends Callbacks<History> {
  id: string
  type: ChatType | string
  startVersion?: number
  endVersion?: number
  readedVersion?: number
  size?: number
  /** What is stored already is updated. */
  updateMode?: boolean
  needStatRead?: boolean
  /** The messages are stored. */
  saveFinish?: (history: History) => void
  saveFailed?: () => void
}

/** Rows by conversation, in the order of time. */
export type RowsByConversation = Record<string, (StoredMessage | MessageRow)[]>

export interface SortedByRead {
  read: IMMessage[]
  unread: IMMessage[]
}

export interface MessageHistory {
  isHistoryEnd(conversationId: string, status?: string): boolean
  getMsgByBatch(
    options: {
      list: { chatId: string; startVersion: number; endVersion: number; type: ChatType }[]
    } & Callbacks<RowsByConversation>,
  ): Promise<void>
  getTodayByBatch(
    options: { list: { chatId: string; type: ChatType }[] } & Callbacks<RowsByConversation>,
  ): Promise<void>
  /** One page of a conversation, from the local table when all of it is there. */
  getHistoryMessage(request: HistoryRequest): Promise<void>
  getActualOwnness(options: { updateWorkStatus?: (userIds: string[]) => void; memberIds?: string[] }): void
  /** `files`: file → message. */
  queryFileDigest(files: Record<string, string>, tenantId?: string): Promise<void>
  getNoDigestMessage(request: HistoryRequest): void
  /** Live card → message. */
  updateMessageLiveInfo(options: {
    liveCardRequestIdRecord?: Record<string, string>
    /** Whether the service has the card of a message. It may also say nothing. */
    answered?: (message: string, isThere: boolean) => void
  }): void
  getMessageStatRead(range: { id: string; startVersion?: number; endVersion: number }): void
  getMessageReplyMemList(options: {
    mucid: string
    packetIds?: string[]
    startVersion?: number
    endVersion?: number
  }): Promise<void>
  getMessageReplyMem(options: { id: string; mucid: string } & Callbacks<IMRoster[]>): void
  getAtMeMessage(): Promise<SortedByRead>
  getFollowMessage(options: Callbacks<SortedByRead>): Promise<void>
  /** Whether the unread part of the two lists above has a message; much quicker than the lists. */
  hasUnreadAtMe(): Promise<boolean>
  hasUnreadFollow(): Promise<boolean>
  getRemoteNotify(
    options: {
      id: string
      type?: ChatType
      size?: number
      status?: string
      dateline?: number
    } & Callbacks<{ history: BaseList<IMMessage> }>,
  ): void
  /** A slice of versions straight from the service. It is stored, and not cached. */
  getRemoteMessage(slice: VersionSlice): void
  updateCacheByFid(fid: string, fields: MessageUpdate): void
  /** Asks the service what became of messages. `type` 1: urgent ones. The callback comes once for each slice. */
  getUpdateMessages(
    list?: UpdateRequest[],
    callback?: (messages: UpdatedMessages) => void,
    type?: 0 | 1,
  ): void
}

// Sending

/** A copy that the file service made for the conversation. */
export interface FileCopy {
  newFid?: string
  newPath?: string
  newSize?: number
  name?: string
  fileext?: string
  fileEdit?: boolean
}

interface Quote {
  replyId?: string
  replyMessage?: IMMessage
  /** JSON text or a record. */
  extend?: unknown
  atuser?: string[]
}

export interface TextDraft extends Quote {
  /** The conversation: `to` or `id`. */
  to?: string
  id?: string
  msgId?: string
  type?: ChatType
  content: string
  spaceId?: string
  robotBusiness?: unknown
  success?: (message: IMMessage | undefined) => void
}

export interface MessageDraft extends Callbacks<IMMessage> {
  to: string
  type?: ChatType
  id?: string
  body?: Record<string, unknown>
  content?: unknown
  contentType?: number
  extend?: unknown
  atuser?: string[]
  dateline?: number
  /** Where the file lies on this computer. */
  location?: string
}

export interface SecretaryDraft extends TextDraft {
  /** Once the service has the message, its version and time come along. */
  onSendStateChange?: (change: {
    id: string
    sendState: SendState
    sessionVersion?: number
    dateline?: number
  }) => void
}

export interface MessageSending {
  sendTextMessage(draft: TextDraft): void
  sendMessage(draft: MessageDraft): Promise<void>
  sendExpressionMessage(
    options: {
      contentData: object
      chatInfo: () => {
        to: string
        type: ChatType
        messageId?: string
        spaceId?: string
        extend?: unknown
      }
    } & Callbacks<IMMessage>,
  ): void
  forwardMessage(
    options: {
      id?: string
      message?: IMMessage | MessageUpdate
      newId?: string
      to: string
      type?: ChatType
      /** Keeps the mentions. */
      retry?: boolean
    } & Callbacks<IMMessage>,
    file?: FileCopy,
  ): void
  forwardFileMessage(
    options: {
      to: string
      id?: string
      fid?: string
      type?: ChatType
      name?: string
      size?: number
      extend?: unknown
    } & Callbacks<IMMessage>,
    file?: FileCopy,
  ): void
  sendShareFileMessage(
    options: {
      fid: string
      to: string
      type?: ChatType
      name?: string
      path?: string
      size?: number
      fileShareCode?: string
      fileEdit?: boolean
      extend?: unknown
    } & Callbacks<IMMessage>,
  ): void
  forwardSecretaryMessage(
    options: {
      id: string
      to: string
      type?: ChatType
      content?: unknown
      contentType?: number
      atuser?: string[]
      extend?: object
    } & Callbacks<IMMessage>,
  ): void
  sendSecretaryMessage(draft: SecretaryDraft): void
  reSendMessage(options: { id: string; to?: string } & Callbacks): void
  /** Sends a message again that could not be sent. */
  operateMessage(id: string): void
  getReplyExtend(quote: Quote): Record<string, unknown> | undefined
  buildBody(
    message?: IMMessage | MessageUpdate,
    keepMentions?: boolean,
    file?: FileCopy,
  ): Record<string, unknown> | undefined
  getMessageReadMem(options: {
    id: string
    success?: (message: IMMessage, readStatus?: IMReadStatus) => void
    error?: Callbacks['error']
  }): void
  getNormalMessageReadMem(
    options: { packetId: string; sessionVersion: number; to: string } & Callbacks<{
      unreadList: IMRoster[]
      readList: IMRoster[]
    }>,
  ): void
  mergeMessages(options: { ids?: string[]; title?: string }, option?: ForwardOption): MergedRecord
  sendMergeFowardMessage(
    options: {
      to: string
      type: ChatType
      ids: string[]
      title?: string
      dateline?: number
    } & Callbacks<[IMMessage, string]>,
    option?: ForwardOption,
  ): void
  sendAtReply(reply: {
    reply: 'on' | 'off'
    id: string
    from: string
    to: string
    atType?: 1 | 2
    nickname?: string
    tenantId?: string
  }): void
  sendOnlinePacket(push: { userIds: string[]; category: string; attributes: object }): Promise<void>
}

// Several messages at once

export interface InnerMessage {
  id: string
  type: ChatType
  contentType: number
  dateline: number
  /** JSON text of content and extension. */
  content: string
  from: string | { room: string; roster: string }
  to?: string
}

export interface MergedRecord {
  title: string
  messages: InnerMessage[]
  /** A line for each message. */
  content: string
}

export interface ForwardOption {
  /** A merged message whose own messages are forwarded. */
  id?: string
  /** File → its copy. */
  data?: { fromFidData?: Record<string, CopiedFile> }
  fileEdit?: boolean
}

export interface UpdateRequest {
  /** The conversation's address. */
  chatId: string
  packetIds: string[]
  /** 1 for urgent messages. */
  msgType?: number
  unread?: number
}

export type UpdatedMessages = Record<string, (IMMessage | ParsedMessage | undefined)[]>

// Urgent messages, and those to handle later

export interface UrgentEntry {
  chatId: string
  packetId: string
  unread: number
  dingTs: number
}

/** Urgent messages of a conversation that the user has read. */
export interface UrgentRead {
  type: ChatType
  chatId: string
  ids: string[]
}

export interface UrgentMessages {
  /** What others have urged the user to read, and he has: message → when. */
  readonly urgentRead: Map<string, number>
  filterUrgentMsg(ids: string[]): Promise<void>
  processUrgentInfo(
    urgent: { dingMsg?: UrgentEntry[]; bedingMsg?: UrgentEntry[] },
    callback?: (messages: UpdatedMessages) => void,
  ): Promise<void>
  urgentMessage(
    options: {
      reqParams: {
        type: ChatType
        chatId: string
        packetId: string
        sessionVersion: number
        dingUserIds?: string[]
      }
    } & Callbacks,
  ): void
  markUrgentMessageRead(options: {
    type: ChatType
    chatId: string
    success?: (answer: unknown) => void
  }): Promise<void>
  /** Tells the service until it knows, also after a restart. */
  confirmUrgentRead(read: UrgentRead, success?: (answer: unknown) => void): void
  getUrgentMessageReadState(options: { dingPackets: string[] } & Callbacks): void
  getUrgents(): Promise<SortedByRead>
  getUrgentCount(): Promise<number>
}

interface Authorized {
  /** The session's access token. */
  token: string
}

export interface LaterMessages {
  /** Item → message. */
  readonly laterEvents: Map<string, string>
  /** Message → item. */
  readonly laterMessages: Map<string, string>
  updateLaterEvents(item: { id: string | number; messageId: string }): void
  removeLaterEvents(id: string | number): void
  getLaterEvent(messageId: string): string
  /** The message that an item of the list keeps. It is not cached. */
  getLaterMessageInfo(item: Record<string, unknown>): IMMessage | undefined
  getLaterMessageIds(options?: Partial<Authorized> & { error?: Callbacks['error'] }): void
  addLaterMessage(options: Authorized & { message?: IMMessage } & Callbacks): void
  finishLaterMessage(options: Authorized & { id: string | number } & Callbacks): void
  getLaterMessageList(
    options: Authorized & { pageNum?: number; pageSize?: number } & Callbacks<{
        list: IMMessage[]
        total: number
      }>,
  ): void
  getLaterCount(options: Authorized & Callbacks): void
  handleAllLaterMessage(options: Authorized & Callbacks): void
}

export type { History, ReadFigures }
