import { notBuilt } from '../notBuilt'
import type { IMMessage } from '../messages/message'
import type { IMRoster } from '../rosters/roster'
import type { DigestUpdate, Peer } from '../types'
import { DigestEntry } from './entry'

/** Who did something to the newest message. Holds only for that version. */
export interface Doer {
  id: string
  sessionVersion: number
  roster?: IMRoster
  sender?: IMRoster
}

export interface Draft {
  dateline: number
  content: unknown
}

/** A conversation: a row of the list, and the counters that the server keeps. */
export class IMDigest extends DigestEntry {
  state?: 'exists' | 'remove'
  declare from?: Peer
  declare message?: IMMessage
  /** Single chats: the newest message that is left when the last one was deleted. */
  removeMsg?: IMMessage
  /** Groups: the newest message that the user may see. */
  lastVisibleMsg?: IMMessage
  /** Unread messages that the user may not see: message id → version. */
  unreadNotVisibleMsgIds: Record<string, number> = {}
  draft?: Draft
  current = false
  mobileFocus = 0
  minDateline = 0
  sessionVersion = 0
  readedVersion = 0
  contactReadedVersion = 0
  atVersion = 0
  followVersion = 0
  urgentVersion = 0
  revokedCount = 0
  /** The versions that are loaded. */
  minVersion = 0
  maxVersion = 0
  msgNum = 0
  offlineNum = 0
  revoker?: Doer
  talker?: Doer
  replyer?: Doer
  /** The chat with oneself. */
  isAssistant = false
  spaceId?: string
  lastReqSize?: number
  lastSerMsgTime?: number

  build(update: DigestUpdate): void {
    Object.assign(this, update)
  }

  resetVersion(_minVersion: number, _minDateline: number): void {
    notBuilt('IMDigest.resetVersion')
  }

  updateUrgentVersion(_update: { urgentVersion: number }): void {
    notBuilt('IMDigest.updateUrgentVersion')
  }

  resetUrgentVersion(_version: number): void {
    notBuilt('IMDigest.resetUrgentVersion')
  }

  syncInfo(_update: DigestUpdate): void {
    notBuilt('IMDigest.syncInfo')
  }

  updateUniversalInfo(_message: IMMessage): void {
    notBuilt('IMDigest.updateUniversalInfo')
  }

  updateDigestText(): void {
    notBuilt('IMDigest.updateDigestText')
  }
}
