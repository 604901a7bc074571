import { KWIMCache } from '../cache'
import type { IMRoster } from '../rosters/roster'
import type { MemberUpdate } from '../types'

/** One member of a group. Name and photo are those of the contact. */
export class IMGroupMember {
  id = ''
  /** "owner", "admin" or "member"; "none" for robots. */
  affiliation = 'member'
  hidden = false
  role?: string
  joinDate = 0
  messageVersionWhenJoin = 0
  nickname = ''
  nickInitial = ''
  nickIntegrated = ''
  /** When the member became administrator. */
  assignAdminTime = 0
  roster?: IMRoster

  build(update: MemberUpdate): void {
    Object.assign(this, update)
    this.syncInfo(update)
  }

  syncInfo(_update: MemberUpdate): void {
    this.roster = KWIMCache.getRosterManager().updateCache({ id: this.id })
  }

  getAffiliation(): string {
    return this.affiliation
  }
}
