/*
 * Checks on a database opened anew for each test that rows sent in a burst are written together,
 * yet behave as if written singly. Two tests go through `DBManager` and judge the recorded bridge
 * calls or the stored rows. The last hands its own `write` to `gathered`, to see which callers a
 * failure reaches.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { conversation } from './testing/messages'
import { openDatabase } from './testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

const batchesOf = (table: string) =>
  database.calls
    .filter(({ channel, sql }) => channel === 'db.batchInsert' && sql.includes(`INTO ${table}`))
    .map(({ args: [rows] }) => (rows as object[]).length)

test('a burst of messages is written in a few batches, and counted whole', async () => {
  const { message, digest, manager } = database.DBManager
  await message.insertMessage([])
  await Promise.all(
    conversation('g1', 400).flatMap(row => [
      message.insertMessage(row),
      digest.insertOrUpdateDigest({
        id: `c${row.sessionVersion % 2}`,
        sessionVersion: row.sessionVersion,
        readedVersion: row.sessionVersion,
      }),
    ]),
  )
  // The first row finds nothing under way and leaves alone. Behind it 200 gather and leave because
  // the batch is full; the last 199 leave once no batch is being written: 1 + 200 + 199 = 400.
  expect(batchesOf('newMessage')).toEqual([1, 200, 199])
  expect(await manager.readCache({ keyword: 'newMessageTotalCount' })).toBe('400')
  // as if they had been written one by one
  expect(database.rows('SELECT id, sessionVersion, readedVersion FROM digest ORDER BY id')).toEqual([
    { id: 'c0', sessionVersion: 400, readedVersion: 2 },
    { id: 'c1', sessionVersion: 399, readedVersion: 1 },
  ])
})

test('what is sent after a waiting row finds it', async () => {
  const { message } = database.DBManager
  for (const row of conversation('g1', 3)) void message.insertMessage(row)
  // Row 1 has left, rows 2 and 3 still wait. The update's own `invoke` makes them leave first, so
  // it finds `g1-3`.
  await message.updateMessageInfo({ id: 'g1-3', revoker: '1002' })
  expect(database.rows("SELECT id FROM newMessage WHERE revoker = '1002'")).toEqual([{ id: 'g1-3' }])
})

test('a failure reaches those whose rows it concerns, and the next ones are written', async () => {
  const written: number[][] = []
  const write = database.dbClient.gathered(async (rows: number[]) => {
    if (rows.includes(1)) throw new Error('full')
    written.push(rows)
  })
  // Row 1 leaves alone and fails; 2 and 3 wait behind it and leave together, since a rejected
  // batch also ends in `finally`.
  const outcomes = await Promise.allSettled([1, 2, 3].map(write))
  expect([outcomes.map(({ status }) => status), written]).toEqual([
    ['rejected', 'fulfilled', 'fulfilled'],
    [[2, 3]],
  ])
})
