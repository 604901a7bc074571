import { recordsOf, textOf } from '#common/json'
import { laterChanges } from '#common/laterChanges'
import { logger } from '#common/logger'
import { BaseList } from '#im/client'
import type { StoredContact } from '#im/database'
import { KWIMCache } from '../cache'
import { ROSTER_TYPE } from '../config/vocabulary'
import type { RosterType, RosterUpdate, WorkStatus } from '../types'
import { IMRoster } from './roster'

/** So long a card may be under way before it is asked for again. */
const PATIENCE = 5000

/** The tenant's AI assistants, as the service lists them. */
export interface TenantAssistant {
  memberId: string
  [field: string]: unknown
}

/** Ids come from outside. */
const noIds = () => Object.create(null) as Record<string, true>

/** The contacts, by user id: whoever has been met on any screen. */
export class RosterStore extends BaseList<IMRoster> {
  /** One list for each relation. The lists stay the same. */
  readonly relations = new Map<RosterType, BaseList<IMRoster>>(
    Object.values(ROSTER_TYPE).map(type => [type, new BaseList()]),
  )
  /** The service has said what the contacts are to the user. */
  areFriendsKnown = false
  readonly follows = new BaseList<IMRoster>()
  aiAssist?: TenantAssistant[]
  /** Who shares no tenant with the user, and is no friend. */
  noCommonTenantRosterId = noIds()
  storaged?: Promise<StoredContact[]>
  /** What the service has not confirmed, by contact: the link may have died without a word before it left. */
  readonly unconfirmed = new Map<string, () => void>()
  /** What has become of contacts while the service was asked about them. */
  readonly changes = laterChanges<RosterUpdate>(({ id = '' }) => id)
  /** Cancels the retry of cards that have not come. */
  getLocaler?: () => void

  updateCache(update: RosterUpdate): IMRoster | undefined {
    const { id } = update
    if (!id) return
    const known = this.get(id)
    const roster = known ?? new IMRoster()
    roster.build(update)
    if (!known) {
      this.set(id, roster)
      KWIMCache.changedList(this)
    }
    if (roster.querying) this.getLocal()
    this.updateRelationsCache(id)
    return roster
  }

  /** Takes over what has just become of a contact, here or on another device. */
  change(update: RosterUpdate): IMRoster | undefined {
    if (update.id) this.changes.note(update.id, update)
    return this.updateCache(update)
  }

  /** `success` gets the contact with its card. Without an id that of the user. */
  getRosterInfo({
    id = KWIMCache.chat.getUserID(),
    force,
    success,
  }: {
    id?: string
    force?: boolean
    success?: (roster: IMRoster) => void
  }): void {
    this.updateCache({ id, force, infoLoaded: success })
  }

  /** The contacts of a relation; without one all of them. It is the cache's own list, and follows it. */
  getRostersList(relation?: string): IMRoster[] {
    if (!relation) return this.getAll()
    return this.relations.get(relation.toLowerCase() as RosterType)?.getAll() ?? []
  }

  /** Puts a contact into the list of its relation. */
  updateRelationsCache(id: string): void {
    const roster = this.get(id)
    if (!roster || this.relations.get(roster.rosterType)?.get(id)) return
    for (const [relation, list] of this.relations) {
      if (relation === roster.rosterType) list.set(id, roster)
      else if (list.get(id)) list.remove(id)
      else continue
      KWIMCache.changedList(list)
    }
  }

  friendsLoaded(): void {
    this.areFriendsKnown = true
    for (const list of this.relations.values()) KWIMCache.changedList(list)
  }

  /** Takes over whom the user follows. */
  updateFollowCache(ids: string[]): void {
    if (!Array.isArray(ids)) return
    const followed = new Set(ids)
    for (const { id, isFollow } of this.follows.getAll()) {
      if (isFollow && !followed.has(id)) this.updateCache({ id, isFollow: false, strong: true })
    }
    this.follows.clear()
    for (const id of followed) {
      const known = this.get(id)
      const roster = known?.isFollow ? known : this.updateCache({ id, isFollow: true, strong: true })
      if (roster) this.follows.set(id, roster)
    }
    KWIMCache.changedList(this.follows)
  }

  updateTenantAiAssists(assistants?: TenantAssistant[]): void {
    this.aiAssist = assistants
  }

  /** Asks once more for the cards that do not come. */
  getLocal(): void {
    this.clearTimeout()
    this.getLocaler = KWIMCache.clock.after(PATIENCE, () => {
      this.getLocaler = undefined
      for (const roster of this.filter(({ querying }) => querying)) {
        roster.querying = false
        if (KWIMCache.isOnline()) this.getRosterInfo({ id: roster.id })
      }
    })
  }

  clearTimeout(): void {
    this.getLocaler?.()
    this.getLocaler = undefined
  }

  /** Every stored contact. The table is read once. */
  async getStoraged(done: (answer: { storaged: object }) => void): Promise<void> {
    this.storaged ??= KWIMCache.database.roster.getAllRoster()
    const rows = await this.storaged.catch((err: unknown) => {
      logger.warn({ message: '读取本地人员信息失败', extra: { err } })
      this.storaged = undefined
    })
    done({ storaged: rows ?? {} })
  }

  /**
   * Takes over what people are doing, as the service tells it, and keeps it for the next start. What it was asked for
   * comes `withLaterChanges`; what it says by itself is such a change.
   */
  takeWorkStatuses(statuses: unknown, withLaterChanges?: (given: RosterUpdate) => RosterUpdate): void {
    for (const status of recordsOf(statuses)) {
      const given = { id: textOf(status.memberId), workStatus: status as WorkStatus }
      const { id } = given
      if (!id) continue
      if (!withLaterChanges) this.changes.note(id, given)
      const workStatus = withLaterChanges?.(given).workStatus ?? given.workStatus
      this.updateCache({ id, workStatus })
      this.saveWorkStatus({ id, workStatus })
    }
  }

  saveWorkStatus(change?: { id: string; workStatus: WorkStatus }): void {
    if (change) void KWIMCache.database.roster.updateWorkStatus(change)
  }

  destory(): void {
    this.clear()
    this.follows.clear()
    for (const list of this.relations.values()) list.clear()
    this.areFriendsKnown = false
    this.unconfirmed.clear()
    this.storaged = this.aiAssist = undefined
    this.noCommonTenantRosterId = noIds()
  }
}
