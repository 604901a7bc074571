import type { ChatType, MessageData } from '#im/client'
import { notBuilt } from '../notBuilt'
import type { IMRoster } from '../rosters/roster'
import type { MessageUpdate, Peer, SendState } from '../types'
import type { IMAiAnswer } from './parts/aiAnswer'
import type { IMAppNotice } from './parts/appNotice'
import type { IMI18n } from './parts/i18n'
import type { IMLiveCard } from './parts/liveCard'
import type { IMReadStatus } from './parts/readStatus'
import type { IMReplyInfo } from './parts/replyInfo'
import type { IMReplyMessage } from './parts/replyMessage'
import type { IMUrgentInfo } from './parts/urgentInfo'

/** What a message says. `extend` is a record here. */
export type CachedMessageData = Partial<Omit<MessageData, 'extend'>> & {
  extend?: Record<string, unknown>
  supply?: { visibleType?: number; [field: string]: unknown }
  digiAgent?: unknown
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

  build(update: MessageUpdate = {}): void {
    Object.assign(this, update)
  }

  isCanReEditAfterRevoke(): boolean {
    return notBuilt('IMMessage.isCanReEditAfterRevoke')
  }

  /** Who the user is when taking it back: its writer, or the owner of the group. */
  isCanRevoked(): 'myself' | 'owner' | false {
    return notBuilt('IMMessage.isCanRevoked')
  }

  /** How long after its sending it can be taken back. */
  getRevokeInterval(): number {
    return notBuilt('IMMessage.getRevokeInterval')
  }

  isCanDelete(): boolean {
    return notBuilt('IMMessage.isCanDelete')
  }
}
