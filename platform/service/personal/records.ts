import type { Database } from 'better-sqlite3'
import type { CategoryPlace } from '../work/categories'

export const personalTables = `
CREATE TABLE IF NOT EXISTS personalRecord (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  member INTEGER NOT NULL REFERENCES member (id),
  kind TEXT NOT NULL,
  place INTEGER NOT NULL,
  data TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS recordsOfMember ON personalRecord (member, kind, place);
`

/** Out of a chat, with everything else that the client has sent. */
interface SavedMessage {
  favType: string
  content: string
  favName: string
  ts: number
  [field: string]: unknown
}

/** What a member keeps for himself, by kind. */
export interface PersonalRecords {
  category: { name: string; chatList: unknown[]; show: number; sort?: number }
  /** Order and visibility of the categories that everybody has. */
  presetCategory: { code: string; show: number; sort: number }
  status: {
    icon: string
    description: string
    autoReplies: unknown[]
    ustateInfo: { endTime: number | ''; immersion: boolean }
  }
  /** The status in force: one of the service's by its id, or one of his own. */
  currentStatus: { statusId: number; endTime: number | '' }
  statusSync: Record<string, boolean>
  laterMessage: {
    messageId: string
    resourceType: number
    resourceId: string
    messageContent: string
    ts: number
    done: boolean
  }
  follow: { memberId: number }
  /** The digital assistant: how it greeted him, and where he keeps it. */
  assistant: { plainContent: string; ctime: number; isTop: boolean; isNoDisturb: boolean }
  /** What he thinks of an answer. */
  robotFeedback: Record<string, unknown>
  navigation: { serviceCode: string }
  favorite: SavedMessage
  sticker: { stickerId: string }
  /** The AI agents that he keeps at hand, in his order. */
  commonAgents: { ids: string[] }
  /** The applications of a tenant that he keeps at hand, in his order. Without one he has the tenant's. */
  commonApps: { tenant: string; codes: string[] }
  /** How he answered an invitation: 1 accepted, 2 refused. */
  invitation: { sid: string; pending: 1 | 2 }
  /** Of which appointments he has been reminded. */
  reminder: { sid: string; startTime: number }
  /** What he has set himself to do. `lines` are the messages that it was made of. */
  task: {
    title: string
    lines: string[]
    from: string
    due: string
    isDone: boolean
    ts: number
    tenant: string
  }
  /** What he has written down in an application. */
  note: { application: string; tenant: string; texts: string[]; ts: number }
  /** The settings of his to-dos and notices, as JSON text. */
  centreSetting: { content: string }
  /** Order and visibility of the categories of one of his lists. */
  categoryPlaces: { kind: string; places: CategoryPlace[] }
  /** An application that was new to him, and that he has opened. */
  usedApp: { serviceCode: string }
  language: { code: string; spoken?: string }
  theme: { code: string }
}

type Kind = keyof PersonalRecords
type Stored<K extends Kind> = PersonalRecords[K] & { id: number }

interface Row {
  id: number
  data: string
}

/** Small ordered lists that belong to one member each. */
export class Records {
  constructor(private readonly database: Database) {}

  list<K extends Kind>(member: number, kind: K): Stored<K>[] {
    return this.database
      .prepare<[number, string], Row>(
        'SELECT id, data FROM personalRecord WHERE member = ? AND kind = ? ORDER BY place, id',
      )
      .all(member, kind)
      .map(({ id, data }) => ({ ...(JSON.parse(data) as PersonalRecords[K]), id }))
  }

  /** What he has chosen in his settings, or met the service in. */
  languageOf(member: number, systemLanguage: string): string {
    const [chosen] = this.list(member, 'language')
    return (chosen ?? this.add(member, 'language', { code: systemLanguage || 'zh_CN' })).code
  }

  add<K extends Kind>(member: number, kind: K, data: PersonalRecords[K]): Stored<K> {
    const { lastInsertRowid } = this.database
      .prepare(
        `INSERT INTO personalRecord (member, kind, place, data)
         SELECT ?, ?, coalesce(max(place), 0) + 1, ? FROM personalRecord WHERE member = ? AND kind = ?`,
      )
      .run(member, kind, JSON.stringify(data), member, kind)
    return { ...data, id: Number(lastInsertRowid) }
  }

  /** Nothing changes when the record is not that member's. */
  change<K extends Kind>(
    member: number,
    kind: K,
    id: number,
    changes: Partial<PersonalRecords[K]>,
  ): Stored<K> | undefined {
    const found = this.list(member, kind).find(record => record.id === id)
    if (!found) return
    const changed = { ...found, ...changes, id }
    const data = JSON.stringify({ ...changed, id: undefined })
    this.database.prepare('UPDATE personalRecord SET data = ? WHERE id = ?').run(data, id)
    return changed
  }

  remove(member: number, kind: Kind, id: number): void {
    this.database
      .prepare('DELETE FROM personalRecord WHERE id = ? AND member = ? AND kind = ?')
      .run(id, member, kind)
  }

  /** Puts a new list in the place of the present one. */
  replace<K extends Kind>(member: number, kind: K, list: PersonalRecords[K][]): void {
    this.database.transaction(() => {
      this.database.prepare('DELETE FROM personalRecord WHERE member = ? AND kind = ?').run(member, kind)
      for (const data of list) this.add(member, kind, data)
    })()
  }

  reorder(member: number, kind: Kind, ids: number[]): void {
    const update = this.database.prepare(
      'UPDATE personalRecord SET place = ? WHERE id = ? AND member = ? AND kind = ?',
    )
    ids.forEach((id, index) => update.run(index + 1, id, member, kind))
  }
}
