import { randomUUID } from 'node:crypto'
import type { Database } from 'better-sqlite3'
import { ownTenant } from '../company/tenantOf'
import type { Messenger } from '../im/messenger'
import { languageFor, translator } from '../pages/language'
import { inAllLanguages } from '../pages/texts/index'
import type { Records } from '../personal/records'
import { todoCategories } from './categories'
import { tagsOf } from './tags'
import { datesIn, titleIn } from './titles'

export const workItemTables = `
CREATE TABLE IF NOT EXISTS workItem (
  id TEXT PRIMARY KEY,
  starter TEXT NOT NULL,
  handler TEXT NOT NULL,
  category TEXT NOT NULL,
  title TEXT NOT NULL,
  content TEXT NOT NULL,
  state INTEGER NOT NULL,
  outcome TEXT NOT NULL,
  createdAt INTEGER NOT NULL,
  changedAt INTEGER NOT NULL,
  finishedAt INTEGER NOT NULL,
  readAt INTEGER NOT NULL,
  more TEXT NOT NULL
);
CREATE INDEX IF NOT EXISTS workOfHandler ON workItem (handler, state, createdAt);
CREATE INDEX IF NOT EXISTS workOfStarter ON workItem (starter, createdAt);
`

/** States of a to-do; nothing else is ever stored. */
export const open = 0
export const done = 1
export const ignored = 11

export type Decision = 'agree' | 'reject'

/** Something that one member started and another one has to finish. */
export interface WorkItem {
  id: string
  starter: string
  handler: string
  /** A category of the second level, or one without any below it. */
  category: string
  title: string
  content: string
  state: typeof open | typeof done | typeof ignored
  /** The decision, or that its maker took it back before. */
  outcome: Decision | 'withdrawn' | ''
  /** Epoch milliseconds; 0 while it has not happened, -1 while unread. */
  createdAt: number
  changedAt: number
  finishedAt: number
  readAt: number
  /** Fields of the to-do's record that only some kinds have, as JSON text. */
  more: string
}

export type NewWorkItem = Pick<WorkItem, 'starter' | 'handler' | 'category' | 'title' | 'content'> &
  Partial<Pick<WorkItem, 'id' | 'createdAt'>> & { more?: object }

/** The paper behind a to-do. */
export interface Document {
  fields?: [name: string, value: string][]
  /** What was said to the decision. */
  opinion?: string
  /** The application in which it was asked for. */
  form?: string
  /** What was attached, by the ids of the stored files. */
  files?: string[]
}

const names = (text: string) => ({ ...inAllLanguages(text), text })

const buttons = [
  { callBackExecType: 'agree', name: names('同意') },
  { callBackExecType: 'reject', name: names('退回') },
]

/** The application behind a category; approvals of no kind of their own have a common one. */
const services: Record<string, string> = {
  travel: 'travel',
  expense: 'expenses',
  sales: 'contracts',
  leave: 'leave',
}

const parentOf = (cid: string) => todoCategories.find(category => category.cid === cid)?.parent

/** Where members read the document behind a to-do. */
export const documentAddress = (url: string, id: string) =>
  `${url}/sorrel-ec-iform/sso/caslogin/BpmCenter/BpmCenter?todo=${id}`

/** What waits for members, and what became of it. Every change reaches all devices of whoever has it to do. */
export class WorkItems {
  constructor(
    private readonly database: Database,
    private readonly messenger: Messenger,
    private readonly url: string,
    private readonly now: () => number,
    private readonly records: Pick<Records, 'list'>,
  ) {}

  get = (id: string): WorkItem | undefined =>
    this.database.prepare<[string], WorkItem>('SELECT * FROM workItem WHERE id = ?').get(id)

  /** What only some kinds have. With a refusal, nobody can finish it. */
  moreOf(id: string): { refusal?: string; document?: Document } {
    return JSON.parse(this.get(id)?.more ?? '{}') as { refusal?: string; document?: Document }
  }

  /** The company in which it was asked for. */
  tenantOf = ({ more }: WorkItem): string => (JSON.parse(more) as { tenantId?: string }).tenantId ?? ownTenant

  /** The application in which it was asked for, or would be. */
  applicationOf = ({ id, category }: WorkItem): string =>
    this.moreOf(id).document?.form ?? services[category] ?? 'approval'

  /** All that a member had or has to do, the newest first. */
  of = (handler: string, tenant?: string): WorkItem[] =>
    this.database
      .prepare<[string], WorkItem>('SELECT * FROM workItem WHERE handler = ? ORDER BY createdAt DESC, id')
      .all(handler)
      .filter(item => !tenant || this.tenantOf(item) === tenant)

  startedBy = (starter: string, tenant?: string): WorkItem[] =>
    this.database
      .prepare<[string], WorkItem>('SELECT * FROM workItem WHERE starter = ? ORDER BY createdAt DESC, id')
      .all(starter)
      .filter(item => !tenant || this.tenantOf(item) === tenant)

  /** What anybody of a company has asked for in an application. */
  askedIn = (application: string, tenant: string): WorkItem[] =>
    this.database
      .prepare<[], WorkItem>('SELECT * FROM workItem ORDER BY createdAt DESC, id')
      .all()
      .filter(item => this.applicationOf(item) === application && this.tenantOf(item) === tenant)

  /** The same request, before each of those who have yet to answer it. */
  sharing = (businessKey: string): WorkItem[] =>
    this.database
      .prepare<[number, string], WorkItem>(
        "SELECT * FROM workItem WHERE state <> ? AND json_extract(more, '$.businessKey') = ?",
      )
      .all(done, businessKey)

  counts(handler: string): { todoCount: number; unReadCount: number } {
    return this.database
      .prepare<[string], { todoCount: number; unReadCount: number }>(
        'SELECT count(*) AS todoCount, coalesce(sum(readAt < 0), 0) AS unReadCount FROM workItem WHERE handler = ? AND state = 0',
      )
      .get(handler)!
  }

  /** Stores one without telling anybody: the sample company begins with some. */
  store(item: NewWorkItem): WorkItem {
    const { id = randomUUID(), createdAt = this.now(), more = {}, ...rest } = item
    const stored: WorkItem = {
      ...rest,
      id,
      createdAt,
      state: open,
      outcome: '',
      changedAt: createdAt,
      finishedAt: 0,
      readAt: -1,
      more: JSON.stringify(more),
    }
    const columns = Object.keys(stored)
    this.database
      .prepare(
        `INSERT INTO workItem (${columns.join(', ')}) VALUES (${columns.map(name => `@${name}`).join(', ')})`,
      )
      .run(stored)
    return stored
  }

  add(item: NewWorkItem): WorkItem {
    const stored = this.store(item)
    this.tell(stored, 'TODO_ADD')
    return stored
  }

  /** The first decision counts. What was decided in the list has been read there, too. */
  decide(id: string, handler: string, outcome: Decision, opinion = ''): boolean {
    const now = this.now()
    const { document, ...rest } = this.moreOf(id)
    const more = opinion && { more: JSON.stringify({ ...rest, document: { ...document, opinion } }) }
    const reading = this.get(id)?.readAt === -1 && { readAt: now }
    return this.change(
      id,
      handler,
      [open],
      { state: done, outcome, finishedAt: now, ...reading, ...more },
      'TODO_DONE',
    )
  }

  /** Whoever has asked may think better of it, until it is decided. */
  withdraw(id: string, starter: string): boolean {
    const item = this.get(id)
    if (item?.starter !== starter) return false
    const changes = { state: done, outcome: 'withdrawn', finishedAt: this.now() } as const
    return this.change(id, item.handler, [open, ignored], changes, 'TODO_DONE')
  }

  ignore = (id: string, handler: string): boolean =>
    this.change(id, handler, [open], { state: ignored, finishedAt: this.now() }, 'TODO_DONE')

  ignoreAll(handler: string): void {
    const now = this.now()
    this.database
      .prepare('UPDATE workItem SET state = ?, finishedAt = ?, changedAt = ? WHERE handler = ? AND state = 0')
      .run(ignored, now, now, handler)
    this.push(handler, 'TODO_IGNORE_ALL', {})
  }

  restore = (id: string, handler: string): boolean =>
    this.change(id, handler, [ignored], { state: open, finishedAt: 0 }, 'TODO_IGNORE_CANCEL')

  read = (id: string, handler: string): boolean =>
    this.get(id)?.readAt === -1 &&
    this.change(id, handler, [open, done, ignored], { readAt: this.now() }, 'TODO_READ')

  /** The record that the client of whoever has it to do knows. */
  record(item: WorkItem): Record<string, unknown> {
    const { id, category, title, content, handler, starter, state } = item
    const parent = parentOf(category)
    const language = languageFor(this.records, Number(handler))
    const t = translator(language)
    const more = JSON.parse(item.more) as { tagIds?: string[] }
    return {
      primaryId: id,
      title: titleIn(title, t),
      content: datesIn(content, language),
      appId: 'approval',
      serviceCode: services[category] ?? 'approval',
      tenantId: ownTenant,
      userId: handler,
      commitUserId: starter,
      businessKey: `approval_${id}`,
      catid: category,
      catid1st: parent ?? category,
      catid2nd: parent ? category : '',
      createTsLong: item.createdAt,
      commitTsLong: item.createdAt,
      updateTsLong: item.changedAt,
      finishTsLong: item.finishedAt,
      readTs: item.readAt,
      doneStatus: state,
      buttons,
      // whoever has asked wants to know why not
      buttonConfig: { reject: { msgRequired: true } },
      webUrl: documentAddress(this.url, id),
      ...more,
      document: undefined,
      tags: tagsOf(more.tagIds, t),
    }
  }

  private change(
    id: string,
    handler: string,
    from: number[],
    changes: Partial<WorkItem>,
    type: string,
  ): boolean {
    const item = this.get(id)
    if (!item || item.handler !== handler || !from.includes(item.state)) return false
    const changed = { ...item, changedAt: this.now(), ...changes }
    this.database
      .prepare(
        `UPDATE workItem SET state = @state, outcome = @outcome, changedAt = @changedAt,
         finishedAt = @finishedAt, readAt = @readAt, more = @more WHERE id = @id`,
      )
      .run(changed)
    this.tell(changed, type)
    return true
  }

  private tell(item: WorkItem, type: string) {
    this.push(item.handler, type, { detailData: this.record(item) })
  }

  private push(handler: string, category: string, attributes: object) {
    this.messenger.push([handler], {
      category,
      from: 'todo',
      attributes: { type: category, ...this.counts(handler), ...attributes },
    })
  }
}
