import type { Database } from 'better-sqlite3'

export const companyTables = `
CREATE TABLE IF NOT EXISTS companyRecord (
  tenant TEXT NOT NULL,
  kind TEXT NOT NULL,
  data TEXT NOT NULL,
  PRIMARY KEY (tenant, kind)
);
`

export interface Banner {
  id: number
  filePath: string
  url: string
  title: string
}

/** What a member tells his colleagues. */
export interface Post {
  id: number
  /** What the author's client calls it. */
  key?: string
  author: number
  text: string
  ts: number
  /** Ids of stored files. */
  pictures?: string[]
  likes: number[]
  /** Those of earlier times have no id yet. */
  comments: { id?: number; author: number; text: string }[]
}

/** An entry of the issue tracker. */
export type Issue = [
  key: string,
  summary: string,
  type: string,
  status: string,
  reporter: string,
  assignee?: string | null,
  description?: string,
  created?: number,
]

/** What a company decides for all its members, by kind. */
export interface CompanyRecords {
  /** The applications that a new member has at hand, and one that is recommended and not decided on. */
  firstApps: { codes: string[]; recommended?: string }
  banners: { list: Banner[]; lastId: number }
  /** The newest first. */
  posts: Post[]
  /** Those that members have made, the newest first. */
  issues: Issue[]
}

export function companyRecord<Kind extends keyof CompanyRecords>(
  database: Database,
  tenant: string,
  kind: Kind,
): CompanyRecords[Kind] | undefined {
  const stored = database
    .prepare<[string, string], string>('SELECT data FROM companyRecord WHERE tenant = ? AND kind = ?')
    .pluck()
    .get(tenant, kind)
  return stored === undefined ? undefined : (JSON.parse(stored) as CompanyRecords[Kind])
}

export const setCompanyRecord = <Kind extends keyof CompanyRecords>(
  database: Database,
  tenant: string,
  kind: Kind,
  data: CompanyRecords[Kind],
) =>
  void database
    .prepare('INSERT OR REPLACE INTO companyRecord (tenant, kind, data) VALUES (?, ?, ?)')
    .run(tenant, kind, JSON.stringify(data))
