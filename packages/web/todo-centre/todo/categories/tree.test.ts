/*
 * Checks the category trees against a test database that is filled through insertTodoCate. The
 * same rows go into the table of the tabs and into that of what the user started, so both must
 * give the same tree. `told` reduces a node and its children to name, count and sorted ids, which
 * makes the order of the ids irrelevant.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { CenterCategory } from '#http/messageCenterRecords'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore } from '#web/base'
import type { CategoryNode } from '../../centre/types'
import { initiatedSource, isOffered, readCategories, readTree } from './tree'

let database: ReturnType<typeof openDatabase>
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  database = openDatabase()
  connectDatabase(database.host)
})
afterEach(() => database.close())

/**
 * A pcid of '0' puts a row on the first level. In the expected tree `b`, with the lower sortNum,
 * comes after the others.
 */
const row = (cid: string, pcid: string, totalCount: number, given: Partial<CenterCategory> = {}) => ({
  id: `id-${cid}`,
  cid,
  pcid,
  code: cid,
  source: 's',
  defName: cid,
  visible: 1,
  sortNum: cid === 'b' ? 1 : 2,
  totalCount,
  ...given,
})
const approval = { i18n: { zh_CN: '审批' } }
const rows = [
  row('a', '0', 1, approval),
  // another company's, which is the same entry
  row('aa', '0', 2, { ...approval, code: 'a' }),
  row('a1', 'a', 3),
  row('a2', 'aa', 4, { visible: 0 }),
  row('b', '0', 0),
]
const told = ({ name, count, cids, children = [] }: CategoryNode): unknown[] => [
  name,
  count,
  [...cids].sort().join(),
  ...children.map(child => [child.name, child.count, [...child.cids].sort().join()]),
]

test('a category counts all that lies below it, also what the user has hidden', async () => {
  await database.DBManager.todoMessage.insertTodoCate(rows)
  const [all, approvals, empty] = await readTree(0, { total: 10, priorityItems: [] })
  expect(told(all!)).toEqual(['全部', 0, '', ['全部', 10, '']])
  // 1 and 2 from the two rows of the entry, 3 and 4 from those below, make 10. The hidden a2 is no
  // child of its own, yet its 4 and its id are in the sum.
  expect(told(approvals!)).toEqual(['审批', 10, 'a,a1,a2,aa', ['全部', 10, 'a,a1,a2,aa'], ['a1', 3, 'a1']])
  // An empty category is left out in status 0, unless it is the chosen one; in status 1 it is
  // offered anyway.
  expect([isOffered(empty!, 0, ''), isOffered(empty!, 0, empty!.value), isOffered(empty!, 1, '')]).toEqual([
    false,
    true,
    true,
  ])
})

test('what is to be done first stands behind everything, and the risk check only while it has found something', async () => {
  const priorityItems = [
    { key: 'all', label: '全部' },
    { key: '2', label: '加急', count: 1 },
  ]
  // No categories are stored here, so only the special entries can appear.
  const values = async (count: number, status = 0) => {
    const riskCheckItem = { key: '-1', label: '风险检查', count }
    return (await readTree(status, { total: 0, priorityItems, riskCheckItem })).map(({ value }) => value)
  }
  expect([await values(1), await values(0), await values(1, 1)]).toEqual([
    ['all_first', 'ai_first', 'risk_check_first'],
    ['all_first', 'ai_first'],
    ['all_first'],
  ])
})

test('what the user started has categories of its own', async () => {
  await database.DBManager.todoMessage.insertTodoCate(rows, 'initiateCategory')
  const [, approvals] = await readCategories(initiatedSource)
  expect(told(approvals!)).toEqual(['审批', 10, 'a,a1,a2,aa', ['全部', 10, 'a,a1,a2,aa'], ['a1', 3, 'a1']])
})
