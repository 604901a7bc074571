/*
 * Checks how inserts reach the database: which columns are sent, how long lists are cut, who hears
 * of success or failure, and that keys of a record do not become SQL. Each test gets its own
 * database, whose recorded calls show what was sent, while plain queries show what was stored.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { TableName } from '#constant/dbSchema'
import { openDatabase } from './testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

const friends = (from: number, count: number, name = 'x') =>
  Array.from({ length: count }, (_, index) => ({ id: from + index, name }))
/**
 * Each call as its channel and the length of its list; a clear sends no rows and shows undefined.
 */
const sentRows = () =>
  database.calls.map(({ channel, args: [rows] }) => [channel, Array.isArray(rows) ? rows.length : rows])

test('an insert keeps the known columns, and replaces the row or only the named columns', async () => {
  const { dbClient, rows } = database
  const record = {
    id: 'd1',
    type: 'chat',
    lastMessage: 'old',
    state: 'exists',
    unknown: 1,
    callback: () => {},
  }
  await dbClient.insert({ tableName: 'digest', data: record })
  const digest = () => rows('SELECT id, type, lastMessage, state FROM digest')
  expect(digest()).toEqual([{ id: 'd1', type: 'chat', lastMessage: 'old', state: 'exists' }])

  // The undefined state goes out as null, but only lastMessage is named for the conflict, so
  // 'exists' has to survive.
  const next = { id: 'd1', lastMessage: 'new', state: undefined }
  await dbClient.insert({ tableName: 'digest', data: next, updateColumn: ['lastMessage'] })
  expect(digest()).toEqual([{ id: 'd1', type: 'chat', lastMessage: 'new', state: 'exists' }])

  // Without `updateColumn` the whole row is replaced: type, which the record lacks, and state both
  // end as null.
  await dbClient.insert({ tableName: 'digest', data: [next] })
  expect(digest()).toEqual([{ id: 'd1', type: null, lastMessage: 'new', state: null }])
})

test('a long list goes out in slices of 1000, and two replacements at once leave one whole list', async () => {
  const { dbClient, rows } = database
  // The clear is not awaited; the insert relies on calls being carried out in the order in which
  // they were sent.
  const replace = (list: object[]) => {
    void dbClient.clearTable({ tableName: 'friend' })
    return dbClient.insert({ tableName: 'friend', data: list })
  }
  // Also left running, so that the second replacement starts while the first is under way. Ids
  // 2000 to 2499 are in both lists; had the two mixed, rows named 'first' would remain.
  const first = replace(friends(0, 2500, 'first'))
  await replace(friends(2000, 1000, 'second'))
  expect(await first).toHaveLength(3)
  expect(sentRows()).toEqual([
    ['db.delete', undefined],
    ['db.batchInsert', 1000],
    ['db.batchInsert', 1000],
    ['db.batchInsert', 500],
    ['db.delete', undefined],
    ['db.batchInsert', 1000],
  ])
  expect(rows('SELECT name, count(*) n FROM friend GROUP BY 1')).toEqual([{ name: 'second', n: 1000 }])
})

test('success is told after the write, a failure goes to its handler or rejects', async () => {
  const { dbClient, rows } = database
  // Reads the table from within the callback, which proves that the rows were there before success
  // was told.
  const stored = vi.fn(() => expect(rows('SELECT id FROM friend')).toHaveLength(2))
  const error = vi.fn()
  const data = friends(1, 2)
  await dbClient.insert({ tableName: 'friend', data, success: stored, error })
  expect(stored).toHaveBeenCalledExactlyOnceWith(data[0])
  expect(error).not.toHaveBeenCalled()

  const success = vi.fn()
  // The columns are those of the first record, so 'b' without a name makes the statement fail. 'a'
  // must not stay behind either: the count at the end is still 2.
  const incomplete = [{ id: 'a', name: 'x' }, { id: 'b' }]
  await dbClient.insert({ tableName: 'friend', data: incomplete, success, error })
  expect(error).toHaveBeenCalledOnce()
  await expect(dbClient.insert({ tableName: 'friend', data: incomplete, success })).rejects.toThrow('name')
  await expect(dbClient.insert({ tableName: 'none' as TableName, data })).rejects.toThrow('no such table')
  // An empty list is no failure, yet success is not called, as there is no first record to hand
  // over.
  expect(await dbClient.insert({ tableName: 'friend', data: [], success })).toBeUndefined()
  expect(success).not.toHaveBeenCalled()
  expect(rows('SELECT id FROM friend')).toHaveLength(2)
})

test('a record cannot smuggle SQL in with its keys', async () => {
  const { dbClient, rows, DBManager } = database
  await dbClient.insert({
    tableName: 'digest',
    data: [
      { id: 'a', state: 'exists' },
      { id: 'b', state: 'exists' },
    ],
  })
  // Pasted into an update as a column name, this key would set the state and turn the rest,
  // condition included, into a comment, changing all rows.
  const injected = { id: 'a', "state='remove' --": 1 }
  const update = DBManager.manager.update({ tableName: 'digest', primaryId: 'id', data: [injected] })
  await expect(update).rejects.toThrow('no column')
  // The same text as a column to overwrite, which is refused because the insert has no such
  // column.
  const upsert = {
    tableName: 'digest',
    data: { id: 'a', state: 'x' },
    updateColumn: ["state='remove' --"],
  } as const
  await expect(dbClient.insert(upsert)).rejects.toThrow('not among')
  expect(rows("SELECT id FROM digest WHERE state = 'exists'")).toHaveLength(2)
})
