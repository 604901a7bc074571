/*
 * Stores to-do items, changes their state, and searches and lists them. Both searches share
 * `search` and both lists share `list`, which combine the condition of a view with the caller's
 * filters and bind the values by name. Lists return their rows, while searches hand them to the
 * `success` callback and resolve to nothing. Inserting first turns each item into a complete row,
 * with nested data as JSON text.
 */
import type { RunResult } from '#constant/channels/database'
import type { TodoRecord } from '#http/messageCenterRecords'
import type { DatabaseTools } from '../host'
import { type Outcome, report } from '../outcome'
import { type TimeRange, allOf, contains, isOneOf, columnInTimeRange } from '../statements'
import { updateRow } from '../updateRow'
import { type Pushed, jsonOf, listOf, rowOf } from '../values'
import type { StoredTodo, TodoView } from './records'
import { inView } from './views'

/**
 * Also serves as the list of permitted names: a column cannot be bound as a parameter, so `list`
 * writes only one of these into its SQL.
 */
const timeColumns = ['createTsLong', 'finishTsLong', 'updateTsLong', 'commitTsLong', 'readTs'] as const

interface TodoSearch extends Outcome<{ result: StoredTodo[] }> {
  matchText: string
  /** Only items from before. */
  ts?: number
}

interface DoneList {
  /** The categories' cids; 0 for all. */
  catid?: readonly string[] | 0
  size?: number
  offset?: number
  /** The time that filters and sorts. */
  timeMode?: (typeof timeColumns)[number]
  filterTime?: TimeRange
}

interface TodoList extends DoneList {
  status?: TodoView
  /** Where the page before ended. */
  ts?: number
}

export function items({ dbClient, manager }: DatabaseTools) {
  /** Looks through titles and contents, in which 1,234 reads 1234; latest first. */
  async function search({ matchText, ts = 0, ...outcome }: TodoSearch, view: string | false, size = 0) {
    // Without a text no callback is called either.
    if (!matchText) return
    // Commas are removed from the stored text, not from `matchText`: '1234' finds '1,234.50', but
    // '1,234' does not.
    const title = contains('regexp_replace(title)', 'matchText', matchText)
    const content = contains('regexp_replace(content)', 'matchText', matchText)
    // Title and content share the parameter `matchText`, so the values of one serve both.
    const { sql, values } = allOf([
      view,
      { sql: `(${title.sql} OR ${content.sql})`, values: title.values },
      ts > 0 && { sql: 'createTsLong < @ts', values: { ts } },
    ])
    // SQLite reads a negative LIMIT as no limit, hence -1 for a size of 0.
    const find = async () => ({
      result: await dbClient.all<StoredTodo>(
        `SELECT * FROM todoMessage WHERE ${sql} ORDER BY createTsLong DESC LIMIT @size`,
        { ...values, size: size > 0 ? size : -1 },
      ),
    })
    await report(find, outcome, { message: '搜索本地待办失败' })
  }

  function list(given: DoneList, view: string, before?: number) {
    const { catid, size = 10, offset = 0, timeMode, filterTime } = given
    // An unknown `timeMode` falls back to the creation time. The chosen column both filters and
    // sorts.
    const time = timeColumns.find(column => column === timeMode) ?? 'createTsLong'
    // With `catid` 0 or absent the condition drops out, but an empty list is truthy and finds
    // nothing.
    const { sql, values } = allOf([
      view,
      Boolean(catid) && isOneOf('catid', 'catid', listOf(catid as readonly string[])),
      columnInTimeRange(time, filterTime, before),
    ])
    return dbClient.all<StoredTodo>(
      `SELECT * FROM todoMessage WHERE ${sql} ORDER BY ${time} DESC LIMIT @size OFFSET @offset`,
      { ...values, size, offset },
    )
  }

  return {
    /** Replaces whole rows. Throws for an item without an id, and then stores none. */
    insertTodo(given: Pushed<TodoRecord> | readonly Pushed<TodoRecord>[]) {
      // Mapped before `report` is entered, so a missing id throws at the caller at once instead of
      // ending as a reported failure.
      const data = listOf(given).map(toTodoRow)
      return report(() => manager.insert({ tableName: 'todoMessage', data }))
    },

    /** Sets the given columns of one item. */
    updateTodoState: (item: Partial<Record<keyof StoredTodo, unknown>> & Outcome<RunResult>) =>
      updateRow(dbClient, 'todoMessage', item, { key: 'primaryId', failure: '更新待办到数据库失败' }),

    /** Ignores everything that is to do. */
    async updateAllTodoState({ finishTsLong, ...outcome }: { finishTsLong: number } & Outcome<RunResult>) {
      // 11 counts as done in `inView`. Rows with another status keep it, along with their finish
      // time.
      const sql = 'UPDATE todoMessage SET doneStatus = 11, finishTsLong = @finishTsLong WHERE doneStatus = 0'
      await report(() => dbClient.execUpdate(sql, { finishTsLong }), outcome)
    },

    deleteAll: () => report(() => dbClient.execDelete('DELETE FROM todoMessage')),

    /** Which applications the items came from. */
    getAppInfo: () =>
      dbClient.all<Pick<StoredTodo, 'appId' | 'serviceCode' | 'tenantId'>>(
        'SELECT DISTINCT appId, serviceCode, tenantId FROM todoMessage',
      ),

    /** `status` 1: among what is done, 2: what is to do, else: everything. Without a size all are found. */
    searchTodoNotify({ status = 0, size, ...given }: TodoSearch & { status?: number; size?: number }) {
      return search(given, status !== 0 && inView(status === 1 ? 1 : 0), size)
    },

    searchTodo({ status = 1, size = 10, ...given }: TodoSearch & { status?: TodoView; size?: number }) {
      return search(given, inView(status), size)
    },

    async getTodoList(given: TodoList) {
      // Without a status the list shows what is done.
      if (given) return list(given, inView(given.status ?? 1), given.ts)
    },

    async getDoneList(given: DoneList) {
      if (given) return list(given, inView(1))
    },
  }
}

function toTodoRow(todo: Pushed<TodoRecord>) {
  // Catches null and undefined only; a number such as 77 passes and is stored as '77'.
  if (todo.primaryId == null) throw new Error('a to-do item has no id')
  // `rowOf` has to come first, so that the prepared fields below replace the raw ones.
  return {
    ...rowOf('todoMessage', todo),
    primaryId: String(todo.primaryId),
    businessData: jsonOf(todo.businessData || {}),
    i18nData: jsonOf(todo.i18nData || {}),
    buttonConfig: jsonOf(todo.buttonConfig || {}),
    buttons: jsonOf(todo.buttons),
    commitUser: jsonOf(todo.commitUser),
    userId: todo.userId || '',
    webUrl: todo.webUrl || '',
  }
}
