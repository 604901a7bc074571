import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { createManager } from './manager'
import { Op, rowBatcher } from './rowBatcher'
import { openDatabase } from './testing/openDatabase'

let clock: FakeClock
let database: ReturnType<typeof openDatabase>
let batcher: ReturnType<typeof rowBatcher>
beforeEach(() => {
  clock = new FakeClock()
  database = openDatabase({ clock })
  const { host, dbClient } = database
  batcher = rowBatcher('roster', { ...host, dbClient, manager: createManager(dbClient) })
})
afterEach(() => database.close())

const select = (id: string | number) =>
  new Promise((resolve, reject) =>
    batcher.emit({ seq: batcher.getSeq(), op: Op.Select, data: id, resolve, reject }),
  )
const insert = (record: object) =>
  new Promise((resolve, reject) =>
    batcher.emit({ seq: batcher.getSeq(), op: Op.Insert, data: record, resolve, reject }),
  )
/** How many requests each statement so far carried. */
const sent = () => database.calls.map(({ args: [given] }) => Object.keys(given as object).length)

test('lookups go out together: at once, when 50 wait, and 20 ms after the last time', async () => {
  await database.dbClient.insert({ tableName: 'roster', data: [{ id: 7, name: 'seven' }] })
  database.calls.length = 0
  clock.advance(20)
  const found = Promise.all(Array.from({ length: 60 }, (_, id) => select(id)))
  expect(sent()).toEqual([1, 50])
  clock.advance(19)
  expect(sent()).toEqual([1, 50])
  clock.advance(1)
  expect(sent()).toEqual([1, 50, 9])
  const rows = await found
  expect(rows[7]).toMatchObject({ id: '7', name: 'seven' })
  expect(rows.filter(Boolean)).toHaveLength(1)
})

test('nothing waits for the time that the clock was set back', async () => {
  clock.advance(-3_600_000)
  await Promise.all([insert({ id: 'a', name: 'A' }), select('b')])
  expect(database.rows('SELECT id FROM roster')).toEqual([{ id: 'a' }])
})

test('every caller who asks for the same row gets it, with one lookup', async () => {
  await database.dbClient.insert({ tableName: 'roster', data: { id: 'a', name: 'A' } })
  const waiting = [select('a'), select('a')]
  clock.advance(20)
  const all = await Promise.all([...waiting, select('a')])
  expect(all).toEqual([1, 2, 3].map(() => expect.objectContaining({ name: 'A' })))
  expect(database.calls.filter(call => call.channel === 'db.all')).toHaveLength(1)
})

test('writes have their own pace, and a failed one is told and not repeated', async () => {
  const stored = insert({ id: 'a', name: 'A' })
  clock.advance(10)
  const lookup = select('a')
  clock.advance(10)
  await Promise.all([stored, lookup])
  expect(database.calls.map(call => call.channel)).toEqual(['db.batchInsert', 'db.all'])

  const failed = [insert({ id: 'b', name: 'B' }), insert({ id: 'c' })]
  clock.advance(20)
  expect(await Promise.allSettled(failed)).toMatchObject([{ status: 'rejected' }, { status: 'rejected' }])
  clock.advance(100)
  expect(database.calls).toHaveLength(3)
  const after = insert({ id: 'd', name: 'D' })
  await after
  expect(database.rows('SELECT id FROM roster')).toEqual([{ id: 'a' }, { id: 'd' }])
})

test('a lookup that cannot be delivered finds nothing', async () => {
  const { host, dbClient } = database
  const invoke = vi.fn().mockRejectedValue(new Error('worker is not running'))
  const broken = rowBatcher('roster', {
    ...host,
    dbClient: { ...dbClient, all: invoke },
    manager: createManager(dbClient),
  })
  clock.advance(20)
  const row = new Promise(resolve => broken.emit({ seq: broken.getSeq(), op: Op.Select, data: 'a', resolve }))
  expect(await row).toBeUndefined()
})
