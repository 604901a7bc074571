import { numberIn } from '#common/json'
import { logger } from '#common/logger'
import { CHAT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import { IMGroup } from '../groups/group'
import type { IMMessage } from '../messages/message'
import type { DigestUpdate, Peer } from '../types'
import { countMessages, readHidden, readVersions } from './counters'
import { DigestEntry } from './entry'
import { readMessages, updatePreview } from './lastMessage'
import { type Doer, readMarks } from './marks'

export type { Doer }

export interface Draft {
  dateline: number
  content: unknown
}

/** A conversation: a row of the list, and the counters that the server keeps. */
export class IMDigest extends DigestEntry {
  state?: 'exists' | 'remove'
  declare from?: Peer
  declare message?: IMMessage
  /** The newest message that is left when the last one was deleted. */
  removeMsg?: IMMessage
  /** Groups: the newest message that the user may see. */
  lastVisibleMsg?: IMMessage
  /** Unread messages that the user may not see: message id → version. */
  unreadNotVisibleMsgIds: Record<string, number> = {}
  draft?: Draft
  current = false
  mobileFocus = 0
  /** When the user wrote what did not leave before the client ended. */
  unsentTime = 0
  minDateline = 0
  sessionVersion = 0
  readedVersion = 0
  /** Nobody has told yet how far the user has read: a message came before the conversation was listed. */
  isReadAssumed = false
  contactReadedVersion = 0
  atVersion = 0
  followVersion = 0
  urgentVersion = 0
  revokedCount = 0
  /** Those of them whose versions are known. */
  readonly revokedVersions = new Set<number>()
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

  /** Takes over what the update knows. A draft stays until one names it as gone. */
  build(update: DigestUpdate): void {
    this.id ||= String(update.id ?? '')
    this.type ||= (update.type ?? '') as this['type']
    this.state = (update.state as this['state']) || this.state
    if (typeof update.digest === 'string') this.digest = update.digest
    this.highlight = update.highlight ?? this.highlight
    if ('draft' in update) this.draft = update.draft ?? undefined
    this.current = Boolean(update.current)
    this.mobileFocus = update.mobileFocus || this.mobileFocus
    this.unsentTime = update.unsentTime || this.unsentTime
    this.readTimes(update)
    readVersions(this, update)
    this.updateSortTime()
    if (update.lastReqSize && update.lastSerMsgTime) {
      this.lastReqSize = update.lastReqSize
      this.lastSerMsgTime = update.lastSerMsgTime
    }
    readHidden(this, update)
    this.syncInfo(update)
  }

  /** What follows from the update and from what is known already. */
  syncInfo(update: DigestUpdate): void {
    this.readPeer(update)
    readMessages(this, update)
    readMarks(this, update)
    countMessages(this, update)
    this.updateDigestText()
    KWIMCache.changed(this)
  }

  /** The version before the unread messages, where summaries and jumps begin. */
  lastRead(): number {
    return this.readedVersion
  }

  /** Fewer messages are loaded now. */
  resetVersion(minVersion?: number, minDateline?: number): void {
    this.minVersion = numberIn(minVersion) ?? 0
    this.minDateline = numberIn(minDateline) ?? 0
    this.maxVersion = this.sessionVersion
    this.syncInfo({})
  }

  updateUrgentVersion({ urgentVersion }: { urgentVersion: number }): void {
    this.resetUrgentVersion(Math.max(this.urgentVersion, urgentVersion))
  }

  resetUrgentVersion(version: number): void {
    this.urgentVersion = version
    KWIMCache.changed(this)
  }

  /** A card may be sent anew under its id. */
  updateUniversalInfo({ data }: IMMessage): void {
    const held = this.message
    if (held?.data.extend?.extend_type !== 'universalMessage' || held.data.content === data.content) return
    held.data = data
    KWIMCache.changed(held)
  }

  updateDigestText(): void {
    updatePreview(this)
  }

  updateSortTime(): void {
    const { dateline, mobileFocus, unsentTime, draft } = this
    this.sortTime = Math.max(dateline, mobileFocus, unsentTime, draft?.dateline ?? 0)
  }

  private readTimes(update: DigestUpdate): void {
    const dateline = numberIn(update.dateline)
    this.dateline = Math.max(this.dateline, dateline ?? 0) || this.mobileFocus
    if (dateline) this.minDateline = Math.min(dateline, this.minDateline || this.dateline)
  }

  private readPeer({ loadedInfo, force }: DigestUpdate): void {
    this.isAssistant = this.id === KWIMCache.chat.getUserID()
    this.from ??= this.findPeer(loadedInfo)
    const { from } = this
    if (from instanceof IMGroup && !from.name) void from.initInfo({ force })
    if (from && 'spaceId' in from) this.spaceId ||= from.spaceId
  }

  private findPeer(loadedInfo: DigestUpdate['loadedInfo']): Peer | undefined {
    const { id, type } = this
    if (this.isAssistant) return KWIMCache.getAssistantManager().updateCache({ id })
    if (type === CHAT_TYPE.GROUP_CHAT) return KWIMCache.getGroupManager().updateCache({ id, loadedInfo })
    if (type === CHAT_TYPE.PUB_ACCOUNT) return KWIMCache.getPubAccountManager().updateCache({ id })
    if (!type) logger.warn({ message: '摘要属性from对象可能异常', extra: { id } })
    return KWIMCache.getRosterManager().updateCache({ id })
  }
}
