import { afterEach, beforeEach, expect, test } from 'vitest'
import { openDatabase } from './testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

test('the key-value store keeps text and forgets what it is told to', async () => {
  const { manager } = database.DBManager
  await manager.saveCache({ keyword: 'size', value: 5 })
  await manager.saveCache({ keyword: "it's", value: { a: [1] } })
  await manager.saveCache({ keyword: 'other', value: 'stays' })

  expect(await manager.readCache({ keyword: 'size' })).toBe('5')
  expect(await manager.readCache({ keyword: "it's" })).toBe('{"a":[1]}')
  expect(await manager.readCache({ keyword: 'never saved' })).toBeUndefined()

  await manager.deleteCache("it's")
  await manager.deleteCache([])
  await manager.deleteCache(['size', 'never saved'])
  expect(database.rows("SELECT * FROM cache WHERE keyword <> 'dbVersion'")).toEqual([
    { keyword: 'other', value: 'stays' },
  ])
})
