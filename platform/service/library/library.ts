import type { Database } from 'better-sqlite3'
import type { Files } from '../im/files'
import type { Groups } from '../im/groups'
import { type Entry, Entries } from './entries'
import { Rights, roles } from './rights'

/** The document libraries: each group of a space has one, and so has each member. */
export class Library {
  readonly entries: Entries
  readonly rights: Rights

  constructor(
    database: Database,
    files: Files,
    private readonly groups: Groups,
    now: () => number,
  ) {
    this.entries = new Entries(database, files, now, ({ fid, library }) =>
      this.rights.grant(fid, '', this.rights.defaultRole(library)),
    )
    this.rights = new Rights(database, entry => this.entries.above(entry))
  }

  /** A library has its group's number, or that of the group's project. */
  groupOf = (library: string) =>
    /^\d+$/.test(library) ? (this.groups.byGid(Number(library)) ?? this.groups.ofProject(library)) : undefined

  /** 0: nothing. Owner and administrators of the group manage everything, creators what is theirs while they belong to it. */
  roleOf(entry: Entry, member: string): number {
    const group = this.groupOf(entry.library)
    const affiliation = group && this.groups.memberOf(group.id, member)?.affiliation
    if (group && !affiliation) return 0
    if (entry.creator === member || affiliation === 'owner' || affiliation === 'admin') return roles.manage
    return affiliation ? this.rights.roleOf(entry, member) : 0
  }

  /** Owner, administrators and creator. */
  managersOf(entry: Entry) {
    const group = this.groupOf(entry.library)
    const managers = (group ? this.groups.members(group.id) : []).filter(({ affiliation }) =>
      ['owner', 'admin'].includes(affiliation),
    )
    return [
      ...managers.map(({ member, affiliation }) => ({ member, affiliation: String(affiliation) })),
      { member: entry.creator, affiliation: 'creator' },
    ]
  }
}
