import { afterEach, beforeEach, expect, test } from 'vitest'
import { openDatabase } from './testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

test("a group's robots are replaced, changed and dropped, and their webhooks never stored", async () => {
  const { robot } = database.DBManager
  const secret = { accessToken: 'https://hook.example/?token=secret' }
  const of = (id: string, oppositeId: string) => ({ id, oppositeId, robotUserId: `u${id}`, ...secret })
  await robot.insertRobot([of('1', 'g1'), of('2', 'g2')])
  void robot.deleteAllRobot({ oppositeId: 'g1' })
  await robot.insertRobot([{ ...of('3', 'g1'), name: '助手', replyFlag: 1, robotType: 3 }, of('4', 'g1')])
  await robot.updateRobot([{ id: '3', logo: 'new.png', ...secret }])
  await robot.deleteRobot({ oppositeId: 'g1', robotUserId: 'u4' })
  await robot.deleteRobot({ oppositeId: 'g1', robotUserId: '' })
  const given = { name: '助手', logo: 'new.png', replyFlag: 1, robotType: 3 }
  const [stored, ...others] = (await robot.queryAllRobot({ oppositeId: 'g1' })) ?? []
  expect(others).toEqual([])
  expect(Object.fromEntries(Object.entries(stored!).filter(([, value]) => value !== null))).toEqual({
    ...given,
    id: '3',
    oppositeId: 'g1',
    robotUserId: 'u3',
    accessToken: '',
  })
  expect(await robot.queryAllRobot({ oppositeId: 'g2' })).toHaveLength(1)
  expect(await robot.queryAllRobot({ oppositeId: '' })).toBeUndefined()
})

test('conversation categories come in their order', async () => {
  const { messageGroupDBManager } = database.DBManager
  const data = [3, 1, 2].map(sort => ({ id: `c${sort}`, sort }))
  await database.dbClient.insert({ tableName: 'messageGroupCategory', data })
  expect(await messageGroupDBManager.getAll()).toMatchObject([{ id: 'c1' }, { id: 'c2' }, { id: 'c3' }])
  await messageGroupDBManager.deleteAll()
  expect(await messageGroupDBManager.getAll()).toEqual([])
})
