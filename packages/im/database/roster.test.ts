import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openDatabase } from './testing/openDatabase'

const spelling = { getInitial: () => 'ZS', getIntegrated: () => 'ZhangSan' }
let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase({ spelling })))
afterEach(() => database.close())

test('friends are found by name or spelling, once both sides agreed', async () => {
  const { roster } = database.DBManager
  await roster.insertFriends([
    { id: '1', name: '张三', photo: 'p', subscription: 'both', ask: 1 },
    { id: '2', name: '张_三', subscription: 'to' },
    { id: '3', subscription: 'both' },
  ])
  expect(database.rows("SELECT * FROM friend WHERE id <> '2'")).toEqual([
    {
      id: '1',
      ask: 1,
      name: '张三',
      photo: 'p',
      recv: null,
      rosterRemark: null,
      subscription: 'both',
      initial: 'zs',
      integrated: 'zhangsan',
    },
    expect.objectContaining({ id: '3', initial: '', integrated: '' }),
  ])
  const success = vi.fn()
  for (const keyword of ['zs', '三', 'HANG', '_', '']) await roster.searchFrieds({ keyword, success })
  const found = [{ id: '1', name: '张三', photo: 'p' }]
  expect(success.mock.calls).toEqual([[found], [found], [found], [[]]])
})

test('contacts are kept whole, and change by their own columns', async () => {
  const { roster } = database.DBManager
  roster.insertRoster([
    { id: '7', name: '李四', workStatus: '{}', unknown: 1 } as { id: string },
    { id: '8', dateline: 5 },
  ])
  await vi.waitFor(() => expect(database.rows('SELECT id FROM roster')).toHaveLength(2))
  await roster.updateWorkStatus({ id: 7, workStatus: '{"icon":"leave"}' })
  await roster.updateWorkStatus([{ id: '8', workStatus: { icon: 'busy' } }])
  const [success, error] = [vi.fn(), vi.fn()]
  await roster.updateRosterInfo({ id: '8', name: '王五', success, error })
  await roster.updateRosterInfo({ id: '8', "name = '' --": 1, success, error } as { id: string })
  expect(success).toHaveBeenCalledOnce()
  expect(error).toHaveBeenCalledOnce()

  const others = ['spellName', 'initial', 'integrated', 'photo', 'nameColor', 'rosterType', 'rosterRemark']
  const row = Object.fromEntries([...others, 'isDigitalStaff', 'vltUserId'].map(column => [column, null]))
  const contacts = [
    { ...row, id: '7', name: '李四', workStatus: '{"icon":"leave"}', dateline: 0 },
    { ...row, id: '8', name: '王五', workStatus: '{"icon":"busy"}', dateline: 5 },
  ]
  expect(await roster.getAllRoster()).toEqual(contacts)
  expect(await roster.getRosterInfo('8')).toEqual(contacts[1])
  expect(await roster.getRosterInfo('9')).toBeUndefined()
})
