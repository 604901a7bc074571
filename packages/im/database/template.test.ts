/*
 * One test drives both template tables through a real database file, opened before it and closed
 * after it. It compares stored rows with what was inserted: texts have become JSON, and missing
 * fields of a notice template have become defaults.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openDatabase } from './testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

test('templates come back with their texts as JSON', async () => {
  const { template } = database.DBManager
  await template.insertNotifyTPL([
    { id: 'n1', template: { zh_CN: '通知' } },
    { id: 'n2', tabType: 'todo' },
  ])
  expect(await template.getNotifyTPLList()).toEqual([
    { id: 'n1', template: '{"zh_CN":"通知"}', tabType: '' },
    { id: 'n2', template: '{}', tabType: 'todo' },
  ])
  const sent = { category: 'c', ctime: 1, name: 'n', origin: 'o', type: 't', utime: 2, tabType: 'x' }
  await template.insertMsgTPL([
    { ...sent, id: 'm1', enable: true, template: { zh_CN: '消息' } },
    { id: 'm2' },
  ])
  expect(await template.getMsgTPLsByIds({ ids: ['m1', 'none'] })).toEqual([
    { ...sent, id: 'm1', enable: 1, template: '{"zh_CN":"消息"}' },
  ])
  expect(await template.getMsgTPLsByIds({ ids: [] })).toEqual([])
  // The record that brought only an id was stored too, so both rows count.
  expect(await template.getMsgTPLList()).toHaveLength(2)
})
