import type { Database } from 'better-sqlite3'
import type { Entry } from './entries'

export const roles = { preview: 17, download: 18, change: 19, manage: 20 }

interface Right {
  id: number
  fid: string
  /** Empty: the whole group. */
  member: string
  roleId: number
}

/** A right as it holds for an entry: its own, or the one of the nearest folder above. */
interface Holding extends Right {
  /** The folder that it comes from. */
  from?: Entry
}

export interface RightsChange {
  authGroup?: { roleId?: number; operation?: number; id?: number }
  authMember?: {
    addAuthList?: { roleId: number; authObjectIdList: string[] }[]
    modifyAuthList?: { roleId: number; idList: number[] }[]
    delAuthList?: number[]
  }
}

/** Who may do what with the documents of a group. */
export class Rights {
  constructor(
    private readonly database: Database,
    private readonly above: (entry: Entry) => Entry[],
  ) {}

  defaultRole = (library: string): number =>
    this.database
      .prepare<[string], number>('SELECT roleId FROM libraryDefault WHERE library = ?')
      .pluck()
      .get(library) ?? roles.download

  setDefaultRole(library: string, roleId: number): void {
    this.database.prepare('INSERT OR REPLACE INTO libraryDefault VALUES (?, ?)').run(library, roleId)
  }

  grant(fid: string, member: string, roleId: number): void {
    this.database
      .prepare(
        `INSERT INTO libraryRight (fid, member, roleId) VALUES (?, ?, ?)
         ON CONFLICT (fid, member) DO UPDATE SET roleId = excluded.roleId`,
      )
      .run(fid, member, roleId)
  }

  /** The group's first, then those of members. */
  holding(entry: Entry): Holding[] {
    const found = new Map<string, Holding>()
    for (const place of [entry, ...this.above(entry)]) {
      for (const right of this.of(place.fid)) {
        if (!found.has(right.member))
          found.set(right.member, { ...right, ...(place !== entry && { from: place }) })
      }
    }
    return [...found.values()].toSorted(
      (one, other) => Number(Boolean(one.member)) - Number(Boolean(other.member)),
    )
  }

  /** What a member falls back to without a right of his own here. */
  fallBack = (entry: Entry, member: string): Holding | undefined => {
    const [folder] = this.above(entry)
    const right = folder && this.holding(folder).find(one => one.member === member)
    return right && { ...right, from: right.from ?? folder }
  }

  /** A member has the better of his own right and that of the group. */
  roleOf = (entry: Entry, member: string): number =>
    Math.max(
      0,
      ...this.holding(entry)
        .filter(right => !right.member || right.member === member)
        .map(({ roleId }) => roleId),
    )

  change(fid: string, { authGroup, authMember = {} }: RightsChange): void {
    const { addAuthList = [], modifyAuthList = [], delAuthList = [] } = authMember
    const modify = this.database.prepare('UPDATE libraryRight SET roleId = ? WHERE id = ? AND fid = ?')
    const remove = this.database.prepare('DELETE FROM libraryRight WHERE id = ? AND fid = ?')
    this.database.transaction(() => {
      if (authGroup?.roleId) this.grant(fid, '', authGroup.roleId)
      for (const { roleId, authObjectIdList } of addAuthList)
        for (const member of authObjectIdList) this.grant(fid, String(member), roleId)
      for (const { roleId, idList } of modifyAuthList) for (const id of idList) modify.run(roleId, id, fid)
      for (const id of delAuthList) remove.run(id, fid)
    })()
  }

  private of(fid: string): Right[] {
    return this.database
      .prepare<[string], Right>('SELECT * FROM libraryRight WHERE fid = ? ORDER BY id')
      .all(fid)
  }
}
