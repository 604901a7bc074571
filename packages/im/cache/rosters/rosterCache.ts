import { BaseList, type Callbacks } from '#im/client'
import type { RosterEntry } from '#im/client/roster/index'
import { notBuilt } from '../notBuilt'
import type { RosterType, RosterUpdate, WorkStatus } from '../types'
import { IMRoster } from './roster'

type Answer = Callbacks<IMRoster>

/** The contacts, by user id. */
export class RosterCache extends BaseList<IMRoster> {
  /** One list for each relation, by its name. */
  readonly relations = new Map<RosterType, BaseList<IMRoster>>()
  readonly follows = new BaseList<IMRoster>()
  /** The tenant's AI assistants, as the service lists them. */
  aiAssist?: { memberId: string }[]
  /** Users who share no tenant with the user and are no friends. */
  noCommonTenantRosterId: Record<string, true> = {}
  storaged?: object[]

  updateCache(update: RosterUpdate): IMRoster | undefined {
    if (!update.id) return
    const roster = this.get(update.id) ?? this.set(update.id, new IMRoster())
    roster?.build(update)
    return roster
  }

  updateCommonTenant(_answer: { id: string; hasCommonTenant: boolean }): void {
    notBuilt('RosterCache.updateCommonTenant')
  }

  updateCommonTenantByBatch(_ignored: unknown, _answers: Record<string, boolean>): void {
    notBuilt('RosterCache.updateCommonTenantByBatch')
  }

  updateFollowCache(_ids: string[]): void {
    notBuilt('RosterCache.updateFollowCache')
  }

  getRosterInfo(_options: { id?: string; force?: boolean; success?: (roster: IMRoster) => void }): void {
    notBuilt('RosterCache.getRosterInfo')
  }

  getRosters(_options: { success?: (rosters: IMRoster[]) => void }): void {
    notBuilt('RosterCache.getRosters')
  }

  getFavoriteRosterList(_options: Callbacks<IMRoster[]>): void {
    notBuilt('RosterCache.getFavoriteRosterList')
  }

  getFavoriteRosters(): IMRoster[] {
    return notBuilt('RosterCache.getFavoriteRosters')
  }

  favoriteRoster(_options: { id: string } & Answer): void {
    notBuilt('RosterCache.favoriteRoster')
  }

  cancelFavoriteRoster(_options: { id: string } & Answer): void {
    notBuilt('RosterCache.cancelFavoriteRoster')
  }

  updateFavoriteRoster(_options: { id: string; name: string } & Answer): void {
    notBuilt('RosterCache.updateFavoriteRoster')
  }

  addRoster(_options: { id: string; rosterRemark?: string } & Answer): void {
    notBuilt('RosterCache.addRoster')
  }

  deleteRoster(_options: { id: string } & Answer): void {
    notBuilt('RosterCache.deleteRoster')
  }

  approveRoster(_options: { id: string } & Answer): void {
    notBuilt('RosterCache.approveRoster')
  }

  setRemark(_options: { id: string; name: string } & Answer): void {
    notBuilt('RosterCache.setRemark')
  }

  /** The contacts of a relation; without one all of them. */
  getRostersList(_relation?: string): IMRoster[] {
    return notBuilt('RosterCache.getRostersList')
  }

  updateRelationsCache(_id: string): void {
    notBuilt('RosterCache.updateRelationsCache')
  }

  getOnlineRosterList(): IMRoster[] {
    return notBuilt('RosterCache.getOnlineRosterList')
  }

  getRostersPresence(_options: { ids?: string[] } & Callbacks<IMRoster[]>): void {
    notBuilt('RosterCache.getRostersPresence')
  }

  getLocal(): void {
    notBuilt('RosterCache.getLocal')
  }

  getStoraged(_done: (answer: { storaged: object }) => void): void {
    notBuilt('RosterCache.getStoraged')
  }

  saveWorkStatus(_change: { id: string; workStatus: WorkStatus }): void {
    notBuilt('RosterCache.saveWorkStatus')
  }

  updateTenantAiAssists(_assistants?: { memberId: string }[]): void {
    notBuilt('RosterCache.updateTenantAiAssists')
  }

  clearTimeout(): void {}

  destory(): void {
    this.clear()
    this.relations.clear()
    this.follows.clear()
  }
}

export type { RosterEntry }
