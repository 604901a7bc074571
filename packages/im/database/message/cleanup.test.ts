/*
 * Checks that the two largest tables are trimmed from their old end and not before their limits
 * are passed. Rows are put in directly through the engine's connection, which is quick and starts
 * no cleanup; calls to `DBManager` then set it off. Cleanup runs on after those calls return, so
 * results are waited for.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openDatabase } from '../testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

/** Rows numbered from 1 upwards, the oldest first. */
function fill(table: string, columns: string, values: string, count: number) {
  const numbers = `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ${count})`
  database.engine.connection.exec(`INSERT INTO ${table} (${columns}) ${numbers} SELECT ${values} FROM n`)
}

const range = (table: string, column: string) =>
  database.rows(`SELECT count(*) count, min(${column}) oldest FROM ${table}`)[0]

test('from 520,000 messages on the oldest go, 3000 at a time', async () => {
  // Without the other indexes the table fills in a moment.
  for (const index of ['contentType', 'sessionVersion', 'oppositeId'])
    database.engine.connection.exec(`DROP INDEX ${index}`)
  fill('newMessage', 'id, ts', "'m' || i, i", 520_000)
  const { message, manager } = database.DBManager
  const deletions = () => database.calls.filter(({ channel }) => channel === 'db.delete')
  await message.deleteMessages()
  // This one deletion is the trimming of to-do items: at exactly 520,000 messages none goes yet.
  await vi.waitFor(() => expect(deletions()).toHaveLength(1))
  expect(range('newMessage', 'ts')).toEqual({ count: 520_000, oldest: 1 })

  fill('newMessage', 'id, ts', "'n' || i, i + 1e6", 4999)
  await message.insertMessage({ id: 'last', ts: 2e6 })
  // 520,000 + 4999 + 1 = 525,000. Two batches of 3000 leave 519,000, which is under the limit, and
  // the oldest time left is 6001.
  await vi.waitFor(() => expect(range('newMessage', 'ts')).toEqual({ count: 519_000, oldest: 6001 }), 20_000)
  await vi.waitFor(async () =>
    expect(await manager.readCache({ keyword: 'newMessageTotalCount' })).toBe('519000'),
  )
}, 30_000)

test('at a login the to-do items beyond the newest go', async () => {
  const { message } = database.DBManager
  fill('todoMessage', 'primaryId, createTsLong', "'t' || i, i", 10_001)
  database.engine.connection.exec("INSERT INTO todoMessage (primaryId) VALUES ('no time')")
  const trimmed = () => database.calls.filter(({ sql }) => sql.startsWith('DELETE FROM todoMessage')).length
  await message.deleteMessages()
  await vi.waitFor(() => expect(trimmed()).toBe(1))
  // The limit is the time at offset 10,000, here 1, and only smaller ones go. So 10,001 timed rows
  // stay, and the one without a time, as NULL is never smaller.
  expect(range('todoMessage', 'createTsLong')).toEqual({ count: 10_002, oldest: 1 })
  fill('todoMessage', 'primaryId, createTsLong', "'u' || i, i + 20000", 2)
  // Two newer rows move the limit to 3, so times 1 and 2 go. The call is repeated because it does
  // not wait for the trimming, and is passed over while one runs.
  await vi.waitFor(async () => {
    await message.deleteMessages()
    expect(range('todoMessage', 'createTsLong')).toEqual({ count: 10_002, oldest: 3 })
  })
})
