import type { Database } from 'better-sqlite3'
import { Refusal, badRequest } from '../http/reply'
import type { Chats } from './chats'

export type Affiliation = 'owner' | 'admin' | 'member' | 'none'

export interface GroupMember {
  member: string
  affiliation: Affiliation
  nickname: string
  joined: number
  joinVersion: number
}

export interface Announcement {
  announceId: string
  content: string
  creator: string
  ts: number
  showTop: boolean
}

/** An application's, which stands on top of the chat. */
export interface GroupCard {
  id: string
  title: string
  /** Of the icon package. */
  icon: string
  ranking: Record<string, number>
  created: number
}

/** A question to a group. Its members have one voice each. */
export interface Poll {
  id: string
  creator: string
  question: string
  options: { text: string; voters: string[] }[]
}

export interface GroupSettings {
  /** Nobody but owner, administrators and the white list may speak. */
  banned?: boolean
  whiteList?: string[]
  blackList?: string[]
  memberAtAll?: boolean
  safeModel?: boolean
  /** Members cannot see each other's information. */
  isPrivate?: boolean
  public?: boolean
  /** The company's label for it, by its id. */
  label?: string
  /** New members need an approval. */
  grade?: boolean
  /** A large group with an assistant of its own. */
  superFlag?: boolean
  /** Its assistant leaves the files alone. */
  hasNoSummaries?: boolean
  maxUsers?: number
  /** Somebody has asked the company for more places, under this id. */
  upgradeRequest?: string
  announcement?: Announcement
  /** Those that another one has followed, the latest first. */
  pastAnnouncements?: Announcement[]
  cards?: GroupCard[]
  /** Applications that its administrators have switched off. */
  hiddenApps?: string[]
  /** Codes of the services that companies have booked for it. */
  services?: string[]
  polls?: Poll[]
}

export interface Group {
  id: string
  /** The number that the portal knows the group by. */
  gid: number
  name: string
  photo: string
  description: string
  space: number | null
  owner: string
  created: number
  changed: number
  settings: GroupSettings
}

export interface NewGroup {
  id?: string
  name: string
  owner: string
  members: string[]
  space?: number
  /** For people of several companies. */
  isCooperation?: boolean
  photo?: string
  description?: string
  settings?: GroupSettings
  created?: number
}

/** A company's own, one of several companies, or a project's. Others have none. */
export const groupKinds = { own: 1, cooperation: 2, project: 3 } as const

export function kindOf({ id, space }: Group): number | undefined {
  if (!space) return
  if (id.startsWith('cooperation')) return groupKinds.cooperation
  return id.includes('_project_') ? groupKinds.project : groupKinds.own
}

type GroupRow = Omit<Group, 'settings'> & { settings: string }

const toGroup = (row: GroupRow): Group => ({ ...row, settings: JSON.parse(row.settings) as GroupSettings })

export class Groups {
  private readonly select
  private readonly selectMember
  private readonly selectMemberIds

  constructor(
    private readonly database: Database,
    private readonly chats: Chats,
    private readonly now: () => number,
  ) {
    this.select = database.prepare<[string], GroupRow>('SELECT * FROM chatGroup WHERE id = ?')
    this.selectMember = database.prepare<[string, string], GroupMember>(
      `SELECT member, affiliation, nickname, joined, joinVersion FROM groupMember
       WHERE groupId = ? AND member = ?`,
    )
    this.selectMemberIds = database
      .prepare<[string], string>(
        'SELECT member FROM groupMember WHERE groupId = ? ORDER BY joined, length(member), member',
      )
      .pluck()
  }

  get(id: string): Group | undefined {
    const row = this.select.get(id)
    return row && toGroup(row)
  }

  byGid(gid: number): Group | undefined {
    const row = this.database.prepare<[number], GroupRow>('SELECT * FROM chatGroup WHERE gid = ?').get(gid)
    return row && toGroup(row)
  }

  /** The group of a project: its id ends with the project's. */
  ofProject(project: string): Group | undefined {
    const row = this.database
      .prepare<[string], GroupRow>("SELECT * FROM chatGroup WHERE id GLOB '*_project_' || ?")
      .get(project)
    return row && toGroup(row)
  }

  /** The groups of a member that changed since a time. */
  of(member: string, since = 0): Group[] {
    return this.database
      .prepare<[string, number], GroupRow>(
        `SELECT chatGroup.* FROM chatGroup JOIN groupMember ON groupId = id
         WHERE member = ? AND changed >= ? ORDER BY created`,
      )
      .all(member, since)
      .map(toGroup)
  }

  search(keyword: string): Group[] {
    return this.database
      .prepare<[string], GroupRow>('SELECT * FROM chatGroup WHERE instr(name, ?) ORDER BY created')
      .all(keyword)
      .map(toGroup)
      .filter(group => group.settings.public)
  }

  leftSince(member: string, since: number): string[] {
    return this.database
      .prepare<[string, number], string>('SELECT groupId FROM leftGroup WHERE member = ? AND ts >= ?')
      .pluck()
      .all(member, since)
  }

  members(id: string): GroupMember[] {
    return this.database
      .prepare<[string], GroupMember>(
        `SELECT member, affiliation, nickname, joined, joinVersion FROM groupMember
         WHERE groupId = ? ORDER BY joined, length(member), member`,
      )
      .all(id)
  }

  memberIds = (id: string): string[] => this.selectMemberIds.all(id)

  memberOf(id: string, member: string): GroupMember | undefined {
    return this.selectMember.get(id, member)
  }

  create(group: NewGroup): Group {
    const created = group.created ?? this.now()
    const gid =
      (this.database.prepare<[], number | null>('SELECT max(gid) FROM chatGroup').pluck().get() ?? 5000) + 1
    const ownId = group.isCooperation ? `cooperation~${group.space}~${gid}` : `group_${group.space}_${gid}`
    const id = group.id ?? (group.space ? ownId : `g${gid}`)
    this.database
      .prepare(
        `INSERT INTO chatGroup (id, gid, name, photo, description, space, owner, created, changed, settings)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(
        id,
        gid,
        group.name,
        group.photo ?? '',
        group.description ?? '',
        group.space ?? null,
        group.owner,
        created,
        created,
        JSON.stringify(group.settings ?? {}),
      )
    this.add(id, [...new Set([group.owner, ...group.members])], created)
    this.setAffiliation(id, group.owner, 'owner')
    return this.existing(id)
  }

  /** Answers those who were not in the group before. */
  add(id: string, members: string[], joined = this.now()): string[] {
    const chat = this.chats.open('groupchat', id, '')
    const insert = this.database.prepare(
      'INSERT OR IGNORE INTO groupMember (groupId, member, joined, joinVersion) VALUES (?, ?, ?, ?)',
    )
    const added = members.filter(member => insert.run(id, member, joined, chat.version).changes > 0)
    for (const member of added) {
      this.chats.addReader(chat.id, member, chat.version)
      this.database.prepare('DELETE FROM leftGroup WHERE member = ? AND groupId = ?').run(member, id)
    }
    this.touch(id)
    return added
  }

  remove(id: string, member: string): void {
    this.database.prepare('DELETE FROM groupMember WHERE groupId = ? AND member = ?').run(id, member)
    this.database
      .prepare('INSERT OR REPLACE INTO leftGroup (member, groupId, ts) VALUES (?, ?, ?)')
      .run(member, id, this.now())
    this.chats.removeReader(this.chats.open('groupchat', id, '').id, member)
    this.touch(id)
  }

  dissolve(id: string): void {
    for (const member of this.memberIds(id)) this.remove(id, member)
  }

  setAffiliation(id: string, member: string, affiliation: Affiliation): void {
    this.database
      .prepare('UPDATE groupMember SET affiliation = ? WHERE groupId = ? AND member = ?')
      .run(affiliation, id, member)
    this.touch(id)
  }

  setNickname(id: string, member: string, nickname: string): void {
    this.database
      .prepare('UPDATE groupMember SET nickname = ? WHERE groupId = ? AND member = ?')
      .run(nickname, id, member)
    this.touch(id)
  }

  transfer(id: string, owner: string): void {
    const { owner: former } = this.existing(id)
    if (!this.memberOf(id, owner)) throw new Refusal(400, '该成员已不在群中')
    this.setAffiliation(id, former, 'member')
    this.setAffiliation(id, owner, 'owner')
    this.database.prepare('UPDATE chatGroup SET owner = ? WHERE id = ?').run(owner, id)
  }

  describe(id: string, changes: Partial<Pick<Group, 'name' | 'photo' | 'description'>>): Group {
    const { name, photo, description } = { ...this.existing(id), ...changes }
    this.database
      .prepare('UPDATE chatGroup SET name = ?, photo = ?, description = ? WHERE id = ?')
      .run(name, photo, description, id)
    this.touch(id)
    return this.existing(id)
  }

  changeSettings(id: string, changes: GroupSettings): Group {
    const settings = { ...this.existing(id).settings, ...changes }
    this.database.prepare('UPDATE chatGroup SET settings = ? WHERE id = ?').run(JSON.stringify(settings), id)
    this.touch(id)
    return this.existing(id)
  }

  /** Whether a member may write in the group. */
  maySpeak(id: string, member: string): boolean {
    const entry = this.memberOf(id, member)
    const group = entry && this.get(id)
    if (!entry || !group) return false
    if (entry.affiliation === 'owner' || entry.affiliation === 'admin') return true
    const { banned, whiteList = [], blackList = [] } = group.settings
    return banned ? whiteList.includes(member) : !blackList.includes(member)
  }

  private existing(id: string): Group {
    const group = this.get(id)
    if (!group) throw badRequest('群不存在')
    return group
  }

  private touch(id: string) {
    this.database.prepare('UPDATE chatGroup SET changed = ? WHERE id = ?').run(this.now(), id)
  }
}
