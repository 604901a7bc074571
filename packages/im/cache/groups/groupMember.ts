import { flagIn, numberIn } from '#common/json'
import { KWIMCache } from '../cache'
import type { IMRoster } from '../rosters/roster'
import { spellUtil } from '../spelling'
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
  /** The name in this group. */
  nickname = ''
  nickInitial = ''
  nickIntegrated = ''
  /** When the member became administrator. */
  assignAdminTime = 0
  roster?: IMRoster

  constructor(update?: MemberUpdate) {
    if (update) this.build(update)
  }

  build(update: MemberUpdate): void {
    this.id ||= update.id || ''
    this.affiliation = update.affiliation || this.affiliation
    this.hidden = flagIn(update.hidden) ?? this.hidden
    this.messageVersionWhenJoin = update.messageVersionWhenJoin || this.messageVersionWhenJoin
    this.joinDate = update.joinDate || this.joinDate
    this.role = update.role || this.role
    this.assignAdminTime = numberIn(update.assignAdminTime) ?? this.assignAdminTime
    const nickname = update.isEmptyNick ? '' : update.nickname || this.nickname
    if (nickname !== this.nickname) {
      this.nickname = nickname
      this.nickInitial = spellUtil.getInitial(nickname)
      this.nickIntegrated = spellUtil.getIntegrated(nickname)
    }
    this.syncInfo(update)
  }

  /** Finds the contact. What the service says of a member is as good as their card, and saves asking for it. */
  syncInfo({ id, name, photo }: MemberUpdate): void {
    const rosters = KWIMCache.getRosterManager()
    const known = rosters.get(this.id)
    if (id && ((name && name !== id) || photo)) {
      const card = { id, name, photo, loadedInfo: true, dateline: KWIMCache.clock.now(), strong: true }
      this.roster = known?.hasCard ? known : rosters.updateCache(card)
    } else if (this.id) {
      this.roster = known?.name ? known : rosters.updateCache({ id: this.id })
    }
  }

  getAffiliation(): string {
    return this.affiliation
  }
}
