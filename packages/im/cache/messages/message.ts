import { copyOf } from '#common/json'
import { CHAT_TYPE, type ChatType, MESSAGE_CONTENT_TYPE, type ReceiptTarget } from '#im/client'
import { KWIMCache } from '../cache'
import { SEND_STATE } from '../config/vocabulary'
import type { IMRoster } from '../rosters/roster'
import type { MessageUpdate, Peer, SendState } from '../types'
import { analysisAi, analysisLocation, completeFile, readBody, readFileSummary } from './body'
import { analysisExtend } from './extend'
import type { IMAiAnswer } from './parts/aiAnswer'
import type { IMAppNotice } from './parts/appNotice'
import type { IMI18n } from './parts/i18n'
import { IMLiveCard } from './parts/liveCard'
import { merged } from './parts/merged'
import { IMReadStatus } from './parts/readStatus'
import { IMReplyInfo } from './parts/replyInfo'
import type { IMReplyMessage } from './parts/replyMessage'
import { IMUrgentInfo } from './parts/urgentInfo'
import { readParties, readSelfChat } from './parties'
import * as rights from './rights'

const chatTypes = Object.values(CHAT_TYPE)

/** What a message says. */
export interface GivenMessageData {
  content?: unknown
  contentType?: number
  dateline?: number
  /** Who may see the message; nobody is named when everybody may. */
  visibles?: string[]
  /** A record, or its JSON text. */
  extend?: unknown
  atuser?: string[]
  receipt?: ReceiptTarget
  supply?: { visibleType?: number; [field: string]: unknown }
  /** Written by a digital assistant. */
  digiAgent?: unknown
  /** Every other field of the body. */
  [field: string]: unknown
}

export interface CachedMessageData extends GivenMessageData {
  extend?: Record<string, unknown>
}

/** A message as every screen sees it. */
export class IMMessage {
  id = ''
  type?: ChatType
  /** The sender; in groups and public accounts the conversation. */
  from?: Peer
  /** Who wrote it, in groups and public accounts. */
  fromRoster?: IMRoster
  to?: IMRoster
  /** The conversation. */
  opposite?: Peer
  received = false
  /** Sent between the user's own devices. */
  isAssistant = false
  resource?: string
  dateline = 0
  /** The number that the service gave it; 0 until then. */
  sessionVersion = 0
  temped = false
  readed = false
  sendState: SendState = 'none'
  errorMessage = ''
  /** The time stands above the message. */
  showInterval = false
  isVisible = true
  deleteMsg = false
  revoker?: IMRoster
  /** It can be taken back now. */
  isRevoke = false
  data: CachedMessageData = {}
  /** The body before it was taken back. */
  original?: CachedMessageData
  /** The messages of a merged forward. */
  messages?: IMMessage[]
  isLargeText: 0 | 1 = 0
  largeTextUrl = ''
  largeTextContent?: { content?: unknown; extend?: unknown }
  readStatus?: IMReadStatus
  replyInfo?: IMReplyInfo
  liveCardInfo?: IMLiveCard
  liveCardLoadState?: 'loading' | 'loaded' | 'error'
  urgentInfo?: IMUrgentInfo
  reply?: IMReplyMessage
  notify?: IMAppNotice
  i18n?: IMI18n
  ai?: IMAiAnswer
  /** In the list of messages to handle later: its item there. */
  laterEventId?: string | number
  timeDelta?: unknown

  constructor(update?: MessageUpdate) {
    if (update) this.build(update)
  }

  /** Takes over what the update knows. The rest stays as it is. */
  build(update: MessageUpdate = {}): void {
    this.baseInfo(update)
    this.sysInfo(update)
    if (!this.original && this.data.contentType) this.original = copyOf(this.data)
    KWIMCache.changed(this)
  }

  isCanRevoked(): 'myself' | 'owner' | false {
    return rights.isCanRevoked(this)
  }

  /** How long after its sending it can be taken back. */
  getRevokeInterval(): number {
    return rights.getRevokeInterval(this)
  }

  isCanReEditAfterRevoke(): boolean {
    return rights.isCanReEditAfterRevoke(this)
  }

  isCanDelete(): boolean {
    return rights.isCanDelete(this)
  }

  private baseInfo(update: MessageUpdate): void {
    this.id ||= update.id ?? ''
    if (update.type) this.type ??= chatTypes.find(type => type === update.type) ?? CHAT_TYPE.CHAT
    this.revoker = update.revoker ?? this.revoker
    this.liveCardLoadState = update.liveCardLoadState ?? this.liveCardLoadState
    this.deleteMsg ||= Boolean(update.deleteMsg)
    readBody(this, update)
    this.dateline = update.dateline || this.data.dateline || this.dateline
    this.sessionVersion ||= Number(update.sessionVersion) || 0
    this.temped = this.sessionVersion === 0 && (update.temped ?? this.temped)
    this.readed = update.readed ?? this.readed
    this.showInterval = update.showInterval ?? this.showInterval
  }

  private sysInfo(update: MessageUpdate): void {
    const { data } = this
    completeFile(data)
    if (update.supply) data.supply = update.supply
    this.isVisible = KWIMCache.getMessageManager().messageIsVisible(this)
    if (update.messages && data.contentType === MESSAGE_CONTENT_TYPE.MERGEFORWARD) {
      this.messages ??= update.messages.map(inner => new IMMessage(inner))
    }
    if (this.dateline) data.dateline = this.dateline
    readParties(this, update)
    this.readParts(update)
    readFileSummary(this, update)
    readSelfChat(this)
    this.readSendState(update)
    analysisExtend(this)
    analysisLocation(data)
    analysisAi(this, update)
  }

  private readParts({ readStatus, replyInfo, liveCardInfo, urgentInfo }: MessageUpdate): void {
    const { id, opposite: from } = this
    if (readStatus && !this.received) {
      this.readStatus = merged(IMReadStatus, this.readStatus, { ...readStatus, id, from })
    }
    if (replyInfo) this.replyInfo = merged(IMReplyInfo, this.replyInfo, { ...replyInfo, id })
    // each answer holds the whole card: what it leaves out is gone
    if (liveCardInfo) this.liveCardInfo = new IMLiveCard(liveCardInfo)
    if (urgentInfo) this.urgentInfo = merged(IMUrgentInfo, this.urgentInfo, urgentInfo)
  }

  private readSendState({ sendState, errorMessage }: MessageUpdate): void {
    if (this.received) return
    // Until its sender is known, nobody can tell whose message it is.
    this.readed ||= Boolean(this.from) && !this.data.digiAgent
    this.sendState = sendState ?? this.sendState
    this.errorMessage = this.sendState === SEND_STATE.UPLOADERROR ? (errorMessage ?? this.errorMessage) : ''
  }
}
