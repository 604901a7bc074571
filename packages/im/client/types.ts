import type { Clock } from '#common/clock'
import type { Logger } from '#common/logger'
import type { PlainHttp } from '#http/plainHttp'
import type { ChatType } from './constants'
import type { JumpPacket } from './frame'
import type { GroupRecord, GroupTransfer } from './groups'
import type { KWIMJIDUtil } from './jidUtil'
import type { ServiceManagers } from './managers'
import type { PubAccount } from './pubaccounts'
import type { PresenceReport, RosterEntry, StarChange } from './roster'
import type { OpenSocket } from './webSocket'

// What the client is given

export interface IMRequestOptions {
  params?: Record<string, unknown>
  headers?: Record<string, string>
  /** `multiple` sends the request to the data centre of the tenant. */
  option?: { multiple?: boolean }
}

/** The HTTP client of the IM services. It sends the IM token and answers with the bare reply body. */
export interface HttpIM {
  get<Reply = unknown>(url: string, options?: IMRequestOptions): Promise<Reply>
  post<Reply = unknown>(url: string, body?: unknown, options?: IMRequestOptions): Promise<Reply>
  put<Reply = unknown>(url: string, body?: unknown, options?: IMRequestOptions): Promise<Reply>
  delete<Reply = unknown>(url: string, options?: IMRequestOptions): Promise<Reply>
  head(url: string, options?: IMRequestOptions): Promise<Record<string, string>>
  init(hooks: { onTokenExpired: () => void }): void
  setToken(token: string): void
}

/** A message as it is stored, and the markers of large texts that belong to these messages, by their ids. */
export type MessageRow = Record<string, unknown> & { id: string }
export type CompletionMap = Record<string, CompleteContent>

/** Everything from outside that the client stands on. The page's composition puts it together. */
export interface IMSurroundings {
  openSocket: OpenSocket
  httpIM: HttpIM
  /** Takes the texts that are too long for a message. */
  plainHttp: Pick<PlainHttp, 'post'>
  clock: Clock
  logger: Logger
  socketLogger: Logger
  insertMessage(rows: MessageRow | MessageRow[], completions?: CompletionMap): Promise<unknown>
  /** As `insertMessage`, but of a message that is stored already only type and searchable text change. */
  insertOrUpdateMsg(rows: MessageRow | MessageRow[], completions?: CompletionMap): Promise<unknown>
  /** The user's service access token, which is not the IM token. */
  getAccessToken(): string | undefined
  /** The domain of all addresses. */
  imDomain: string
  /** The page was loaded over a secure connection. */
  secure: boolean
  /** Where the page's network and unload events arrive. */
  events: Pick<EventTarget, 'addEventListener'>
}

// Messages

/** The marker of a text that was cut on the wire: the whole lies in a file. */
export interface CompleteContent {
  enable: boolean
  url: string
  content?: string
}

/** A message on the wire, in a history reply or in a stored row. */
export interface WireMessage {
  id?: string
  packetId?: string
  type?: ChatType
  from?: string
  to?: string
  sender?: string
  senderId?: string
  receiver?: string
  mucid?: string
  /** JSON text of the body, plain text, or a body that is decoded already. */
  content?: unknown
  contentType?: number
  dateline?: number
  ts?: number
  sessionVersion?: number
  visibles?: string[] | string
  receipts?: boolean | string
  revokeUser?: string
  deleteMsg?: boolean
  repeated?: boolean
  isLargeText?: number
  largeTextUrl?: string
  largeTextContent?: string
  [field: string]: unknown
}

/** What it takes to acknowledge a message as read. */
export interface ReceiptTarget {
  /** The address of the conversation, as received. */
  to: string
  id: string
  type: ChatType
  sessionVersion: number
}

export interface MessageData {
  content: unknown
  contentType: number
  dateline: number
  visibles?: string[]
  /** JSON text. */
  extend?: string
  atuser?: string[]
  receipt?: ReceiptTarget
  /** Every other field of the body. */
  [field: string]: unknown
}

/** The sender of a message in a group or of a public account. */
export interface RoomSender {
  room: string
  roster: string
  revokeUser?: string | null
}

/** A message as the cache and the screens know it. Ids are bare. */
export interface ParsedMessage {
  id: string
  type: ChatType
  /** The sender's id in a single chat. */
  from: string | RoomSender
  to: string
  /** Single chat: the device that sent it. */
  resource?: string
  dateline: number
  sessionVersion: number
  data: MessageData
  deleteMsg: boolean
  repeated?: boolean
  /** The children of a merged forward. */
  messages?: ParsedMessage[]
  isLargeText?: 0 | 1
  largeTextUrl?: string
  largeTextContent?: string
  /** The content exactly as it arrived. */
  originContent?: string
}

/** What a message that arrived says about its conversation. */
export interface DigestSummary {
  /** The conversation's id; empty when the message is not stored. */
  id: string
  /** The message in the shape of a history item. Of a burst only the last one is written as text. */
  lastMsg: object
  contentType: number
  sessionVersion: number
  dateline: number
}

/** 1: stored by the server, 2: read, 6: read, of a message of one's own digital assistant. */
export type ReceiptState = 1 | 2 | 6

export interface Receipt {
  /** The message's id. */
  id: string
  state: ReceiptState
  /** Who produced it, and the other party. */
  from: string
  to: string
  type: ChatType
  /** Holds for all messages up to this version. */
  sessionVersion: number
  dateline: number
  [field: string]: unknown
}

/** A push that the server passes on to whoever is online. `category` tells what it is about. */
export interface Push {
  id: string
  category: string
  type: ChatType
  from: string | Omit<RoomSender, 'revokeUser'>
  to: string
  attributes: Record<string, unknown> & {
    receiver?: string
    bareJID?: { id: string; type: ChatType }
    userJids?: string[]
  }
  [field: string]: unknown
}

/** Nothing for a packet without content. Without a type, the addresses in the packet tell it. */
export type ParseMessageBody = (packet: WireMessage, type?: ChatType) => ParsedMessage | undefined

// The connection

/** Gets the reply, and the data that was given with the packet. Returning false leaves the reply to others. */
export type ReplyCallback<Reply = unknown> = (reply: Reply, data: unknown) => unknown

export interface KWIMConnection {
  connect(login?: IMLogin): void
  disconnect(): void
  connected(): boolean
  /** Queues a packet. Messages are sent again until the server has acknowledged them. */
  send<Reply>(packet: JumpPacket, callback?: ReplyCallback<Reply>, data?: unknown): void
  /** Handles incoming packets of a kind, by the `KEY` of its `OPCODE`. */
  registerHandler<Packet>(event: string, handler: (packet: Packet) => unknown): void
  /** Whether the message has not left yet, not even once: others are before it. */
  isQueued(id: string): boolean
  /** Drops the message with the receipt's id from the queue. */
  onReceipts(receipt: { id?: string }): void
  /** The service is there, and has not answered here: the link may be dead without having said so. */
  doubt(): void
}

export interface IMLogin {
  username?: string
  /** The IM token. */
  token?: string
  appType?: number
  /** The user's service access token. */
  identify?: string
}

// The client

/** The record that every operation of the client takes, beside its own fields. */
export interface Callbacks<Result = unknown> {
  success?: (result: Result, ...more: never[]) => void
  error?: (reason?: unknown) => void
}

/** What `initSDK` is told about the deployment. */
export interface SDKOptions {
  /** The kind of device; the resource of the user's address begins with it. */
  clientMark?: string
  /** Host and port of the WebSocket. */
  wsurl?: string
  wsport?: number | string
  /** Base addresses of the IM services and of the portal. */
  origin?: { im?: string; dovHost?: string }
  etp?: string
  app?: string
  forceWss?: boolean
}

export interface KWIMConfiguration {
  KW_IM_DOMAIN: string
  RESOURCE: string
  MULTI_TENANCY: { ENABLE: true; ETP_KEY: string; APP_KEY: string; SEPARATOR: '.' }
  SENDINTERVAL: number
  SENDINTERVAL_RETRAY: number
  SEND_RETRAY_TIMES: number
  GROUP: { MEMBERSLIMIT: number }
  BETCH_MAXLIMIT: { ROSTER: number; PUBACCOUNT: number; NOTIFY: number }
  SERVLET: ServletPaths
  CONNECTION: {
    USE_HTTPS: boolean
    SERVER_NAME: string
    WS_BASE: string
    WS_PORT: number | string | undefined
    SECURE: false
    ALLOW_PLAIN: true
  }
  PING: { INTERVAL: number; SLOW_INTERVAL: number; TIMEOUT: number }
  DOMAIN: { CHATROOM: string; PUBACCOUNT: string }
  EXPIRATION: { INVALID: number; INSPECTION_INTERVAL: number }
  LOG: { ENABLE: boolean; FILTER_LEVEL: number }
  BROWSER: Record<string, string | boolean>
  getWebSocketUrl(): string
  getConnectionArgObj(): {
    domain: string
    resource: string
    allow_plain: true
    secure: false
    register: false
  }
  getMessageVersion(): number
}

/** Base addresses of the REST services. Each ends with a slash, but for that of `REST_V1_ALL_NOTIFY`. */
export interface ServletPaths {
  REST_USER_SERVLET: string
  REST_RESOURCE_SERVLET: string
  USER_TODO: string
  REST_USER_TODO: string
  REST_TODO_V2: string
  REST_V1_NOTIFY: string
  REST_V1_ALL_NOTIFY: string
  REST_V1_MSG_TPL: string
  REST_DOV_HOST: string
}

export interface ConnectionError {
  errorCode: number | string
  message: string
}

/** What arrives from the server, for whoever started the client. */
export interface IMEvents {
  onMessage(message: ParsedMessage, summary: DigestSummary): void
  onReceipts(receipt: Receipt): void
  onTransparentMessage(push: Push): void
  onGroupUpdate(group: GroupRecord): void
  onTransferGroupOwner(transfer: GroupTransfer): void
  /** A member, `to`, is no longer in the group `from`. */
  onKickedOutGroup(change: { id: string; from: string; to: string }): void
  onPubaccountUpdate(accounts: PubAccount[]): void
  onPresence(presence: PresenceReport): void
  /** Somebody asks to become a contact, agrees to, or is none any longer. */
  /** `rosterRemark`: what whoever asks says of himself. */
  onSubscribe(subscription: { from: string; type: string; rosterRemark?: string }): void
  onRosterUpdated(entry: RosterEntry): void
  onRosterFavorited(change: StarChange): void
}

export interface IMSessionHooks {
  onOpened(event?: unknown): void
  onClosed(event?: unknown): void
  onLogin(event?: unknown): void
  onAuthError(error: ConnectionError): void
  onServerError(error: ConnectionError): void
  onConflicted(error: ConnectionError): void
  onClientKickout(error: ConnectionError): void
  onUpdatePassword(error: ConnectionError): void
  onConnectError(error: ConnectionError): void
  onUserBind(userId: string, resource: string): void
  /** Asked when the IM token is about to expire; `renew` takes the new one. */
  onExpiration(renew: (token?: string, expiration?: number) => void): void
  /** Asked before every new connection; `proceed` lets it go on. */
  onLine(event: undefined, proceed: () => void): void
  onOffline(): void
  onUnload(): void
}

export type IMOptions = Partial<IMEvents & IMSessionHooks>

/**
 * What a service manager registers when it is made: `monitor` puts its packet handlers on the connection,
 * `initCallback` takes its events out of the options of `init`.
 */
export interface Backhanders {
  monitor?: Record<string, () => void>
  initCallback?: Record<string, (options: IMOptions) => void>
}

/** The client object, as its service managers use it. Before the first login the user's ids are empty texts. */
export interface KWIMChat extends IMEvents {
  /** What the client stands on: HTTP, clock, loggers, the local message table. */
  readonly surroundings: IMSurroundings
  /** One slot for each service manager. */
  readonly managers: ServiceManagers
  getUserID(): string
  /** Member id and application suffix. */
  getUserNode(): string
  getUserBareJID(): string
  getUserFullJID(): string
  getResource(): string
  getAppkey(): string
  /** The current IM token. Asks for a new one when it is about to expire. */
  getToken(): string
  getServerNow(): number
  getConfig(): KWIMConfiguration
  getServletPath(): ServletPaths
  getJIDUtil(): KWIMJIDUtil
  getConnection(): KWIMConnection
  getConnectStatus(): string
  isOnline(): boolean
  setBackhander(hooks: Backhanders): void
  /** 0 error, 1 warning, from 2 on information. */
  log(message: string, level?: number, ...values: unknown[]): void
}
