/*
 * Runs the manager's key-value store against a database opened anew for each test. One table of
 * cases covers the condition under which `saveTime` may move a stored time; the other test follows
 * values through saving, reading and deleting.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openDatabase } from './testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

// Columns: the stored time, the `since` of the pull, and what is read after saving 9. With `since`
// 0 the time is written unconditionally; otherwise it must equal the stored one, so 7 against "5"
// changes nothing and 5 against no row writes none.
test.each([
  ['the first pull', undefined, 0, '9'],
  ['a pull that goes on from the last one', '5', 5, '9'],
  ['a pull of everything', '5', 0, '9'],
  ['a pull after one that was not stored', '5', 7, '5'],
  ['a pull into a file that was begun anew', undefined, 5, undefined],
])('keeps how far the service has told: %s', async (_what, stored, since, expected) => {
  const { manager } = database.DBManager
  if (stored) await manager.saveCache({ keyword: 'groupTs', value: stored })
  await manager.saveTime({ keyword: 'groupTs', since, time: 9 })
  expect(await manager.readCache({ keyword: 'groupTs' })).toBe(expected)
})

test('the key-value store keeps text and forgets what it is told to', async () => {
  const { manager } = database.DBManager
  await manager.saveCache({ keyword: 'size', value: 5 })
  await manager.saveCache({ keyword: "it's", value: { a: [1] } })
  await manager.saveCache({ keyword: 'other', value: 'stays' })

  expect(await manager.readCache({ keyword: 'size' })).toBe('5')
  expect(await manager.readCache({ keyword: "it's" })).toBe('{"a":[1]}')
  expect(await manager.readCache({ keyword: 'never saved' })).toBeUndefined()
  expect([...(await manager.readCaches(['never saved', "it's", 'size']))].sort()).toEqual([
    ["it's", '{"a":[1]}'],
    ['size', '5'],
  ])

  await manager.deleteCache("it's")
  // An empty list returns before any statement is sent, so it deletes nothing.
  await manager.deleteCache([])
  await manager.deleteCache(['size', 'never saved'])
  expect(database.rows("SELECT * FROM cache WHERE keyword <> 'dbVersion'")).toEqual([
    { keyword: 'other', value: 'stays' },
  ])
})
