import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { conversation } from '#im/database/testing/messages'
import { startSearch } from '../testing/searching'
import type { MessageHit, MessageHitGroup } from '../types'

let search: ReturnType<typeof startSearch>
let emitted: unknown[][]
beforeEach(() => {
  search = startSearch({ selectedTab: 'message' })
  for (const id of ['g1', 'g2']) KWIMCache.getGroupManager().updateCache({ id, name: id })
  emitted = []
  vi.spyOn($eventbus, '$emit').mockImplementation((...event) => {
    emitted.push(event)
    return $eventbus
  })
})
afterEach(() => search.close())

const store = (...rows: Parameters<typeof DBManager.message.insertMessage>) =>
  search.database.DBManager.message.insertMessage(...rows)
const record = () => search.engine.resultData.value.message
const groups = () => record().totalData as MessageHitGroup[]
const keys = () => groups().map(({ key }) => key)
const open = async (index: number) => {
  record().onclick(record().totalData[index]!, 'keyboard')
  await flushPromises()
}

it('finds the other conversations behind a busy one', async () => {
  const quiet = Array.from({ length: 14 }, (_, number) => conversation(`q${number}`, 1, { ts: 100 - number }))
  await store([...conversation('busy', 450), ...quiet.flat()])
  await search.look('第')
  await vi.waitFor(() => expect(groups()[0]!.total).toBe(450))
  expect(keys().slice(0, 3)).toEqual(['busy', 'q0', 'q1'])
  expect([record().allData.length, record().allNoMore]).toEqual([10, false])
  await search.engine.nextPage('message')
  expect([record().allData.length, record().allNoMore]).toEqual([15, true])
})

it('opens one hit at its place, and several as a list with a way back', async () => {
  await store([...conversation('g1', 1, { ts: 9e6 }), ...conversation('g2', 130)])
  await search.look('第')
  await vi.waitFor(() => expect(groups().every(({ isCounted }) => isCounted)).toBe(true))
  await open(0)
  const opt = { sessionVersion: 1, messageId: 'g1-1' }
  expect(emitted).toContainEqual(['goToMessage', { id: 'g1', type: 'groupchat', stick: true, opt }])
  expect(emitted).toContainEqual(['onSaveSearchRecord', '第'])

  await open(1)
  await vi.waitFor(() => expect(record().isExpandedByOppositeId).toBe(true))
  expect(emitted.at(-1)).toEqual(['onViewAggregateMsg', { text: '共130条相关记录' }])
  for (let page = 0; page < 12; page++) await search.engine.nextPage('message')
  expect([record().allData.length, record().allNoMore]).toEqual([130, true])
  await open(129)
  expect(emitted.at(-1)).toMatchObject(['goToMessage', { id: 'g2', opt: { messageId: 'g2-1' } }])

  await search.engine.init()
  expect([record().isExpandedByOppositeId, record().totalData.length]).toEqual([true, 130])
  search.engine.restoreGlobalMessageAggregate()
  expect([record().isExpandedByOppositeId, keys()]).toEqual([false, ['g1', 'g2']])
})

it('keeps hits reachable that could not be counted', async () => {
  vi.spyOn(DBManager.message, 'globalSearchMessageTotals').mockImplementation(async ({ err }) =>
    err?.('busy'),
  )
  await store(conversation('g1', 3))
  await search.look('第')
  expect(groups()[0]).toMatchObject({ total: 3, isCounted: false })
  await open(0)
  await vi.waitFor(() => expect(record().totalData).toHaveLength(3))
})

it('opens no hit that was still being counted when the user went on', async () => {
  await store([...conversation('g1', 1, { ts: 9e6 }), ...conversation('g2', 1)])
  const answers: (() => void)[] = []
  vi.spyOn(DBManager.message, 'globalSearchMessageTotals').mockImplementation(async ({ success }) => {
    answers.push(() => success?.({ g1: 1, g2: 1 }))
  })
  const opened = () => emitted.flatMap(([name, place]) => (name === 'goToMessage' ? [place] : []))
  await search.look('第')
  await open(0)
  await open(1)
  for (const answer of answers.splice(0)) answer()
  await flushPromises()
  expect(opened()).toMatchObject([{ id: 'g2' }])

  await search.look('第')
  await open(0)
  search.engine.reset()
  for (const answer of answers) answer()
  await flushPromises()
  expect(opened()).toHaveLength(1)
})

it('searches a changed condition at once, and drops what comes late for the one before', async () => {
  await store([...conversation('g1', 2), ...conversation('g2', 2, { sender: '1003', contentType: 8 })])
  let answer = () => {}
  vi.spyOn(DBManager.message, 'globalSearchMessage').mockImplementationOnce(async options => {
    await new Promise<void>(resolve => (answer = resolve))
    return search.database.DBManager.message.globalSearchMessage(options)
  })
  search.host.pickMsgCondition = { digests: [{ id: 'g1' }] }
  void search.engine.getMessage()
  search.host.pickMsgCondition = { members: [{ id: '1003' }] }
  await search.engine.getMessage()
  answer()
  await flushPromises()
  // without a keyword, pictures are found, too
  expect(keys()).toEqual(['g2'])
  search.host.pickMsgCondition = undefined
  await search.engine.getMessage()
  expect([keys(), record().isLoading]).toEqual([[], false])
})

it('shows of a message for others only that it is there', async () => {
  search.cache.getRosterManager().updateCache({ id: '1003', name: '王五' })
  const rows = conversation('g1', 4)
  const readers = ['["1003"]', '["1003","1002"]', '["1003","1001"]', '']
  await store(rows.map((row, index) => ({ ...row, oppositeId: `g${index}`, visibles: readers[index] })))
  await store({ ...rows[0]!, id: 'x', type: 'pubaccount', oppositeId: 'ipa_1' })
  search.database.engine.connection.exec("UPDATE newMessage SET isVisible = ''")
  await search.look('第')
  const hits = groups().map(({ items }) => items[0] as MessageHit)
  expect(hits.map(({ showContent, content }) => [showContent, Boolean(content)])).toEqual([
    ['g1 第4条', true],
    ['g1 第3条', true],
    ['不可见消息', false],
    ['该消息仅对王五可见', false],
  ])
})
