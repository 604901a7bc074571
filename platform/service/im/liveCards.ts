/*
 * Keeps the answers to approvals and builds their cards on demand. A row exists only once an
 * approval has been answered; without one it counts as open. `process` stores the first answer and
 * then pushes a change notice, after which `get` returns the card in its new state.
 */
import type { Database } from 'better-sqlite3'
import { inAllLanguages } from '../pages/texts/index'
import type { Messenger } from './messenger'

export const liveCardTables = `
CREATE TABLE IF NOT EXISTS liveCard (id TEXT PRIMARY KEY, state TEXT NOT NULL) WITHOUT ROWID;
`

const buttons = [
  {
    id: 'COMPLETE',
    type: 'processable',
    name: inAllLanguages('同意'),
    style: { highlight: '1' },
    sortNum: 3,
  },
  { id: 'REJECT', type: 'processable', name: inAllLanguages('退回'), sortNum: 2 },
  {
    id: 'forward',
    type: 'unprocessable',
    name: inAllLanguages('转交他人'),
    reply: inAllLanguages('请在移动端转交'),
    sortNum: 1,
  },
]

/**
 * Also the list of states that `process` accepts: `forward` has no entry and is turned down.
 */
const answers: Record<string, string> = { COMPLETE: '已同意', REJECT: '已退回' }

/** Approvals whose cards follow what becomes of them. */
export class LiveCards {
  constructor(
    private readonly database: Database,
    private readonly messenger: Messenger,
    private readonly everybody: () => string[],
  ) {}

  /**
   * Without a row, `approval-7` has the state `CREATE` and its buttons; after `COMPLETE` it has
   * that state and no buttons.
   */
  get(id: string): object | undefined {
    if (!id.startsWith('approval-')) return
    const state = this.database
      .prepare<[string], string>('SELECT state FROM liveCard WHERE id = ?')
      .pluck()
      .get(id)
    return {
      id,
      source: '1082',
      state: '',
      stateDefault: state ?? 'CREATE',
      title: '王五提交的出差申请',
      content: '出差地点：杭州、宁波\n出差事由：星河二期客户现场联调',
      ...(!state && { buttons }),
    }
  }

  /** The first answer counts. All who have the card hear that it has changed. */
  process(id: string, state: string): string {
    const answer = answers[state]
    if (!answer || !this.get(id)) return '该审批不存在'
    // The primary key settles the race: a second answer inserts nothing, `changes` is 0, and the
    // first one stands.
    const { changes } = this.database
      .prepare('INSERT OR IGNORE INTO liveCard (id, state) VALUES (?, ?)')
      .run(id, state)
    if (!changes) return '该审批已处理'
    // The notice carries the id alone, not the new state.
    const push = { category: 'liveCardMessagesChange', from: 'approval', attributes: { id } }
    this.messenger.push(this.everybody(), push)
    return answer
  }
}
