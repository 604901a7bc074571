import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServiceError } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import type { ParsedMessage } from '#im/client'
import { conversation } from '#im/database/testing/messages'
import { openDatabase } from '#im/database/testing/openDatabase'
import { recordChanged } from '#web/base'
import { type MessageWindow, paging, useMessageWindow } from './messageWindow'

let world: ReturnType<typeof createTestCache>
let local: ReturnType<typeof openDatabase>
let scope: ReturnType<typeof effectScope>
const beforeShown = vi.fn()

beforeEach(() => {
  local = openDatabase()
  const page = { changed: recordChanged, changedList: recordChanged }
  world = createTestCache({ DBManager: local.DBManager, surroundings: { page } })
  scope = effectScope()
  paging.size = 20
  beforeShown.mockClear()
})
afterEach(() => {
  scope.stop()
  local.close()
})

/** A group whose messages of these versions lie on this computer. */
async function groupWith(sessionVersion: number, from = 1, to = sessionVersion) {
  await local.DBManager.message.insertMessage(conversation('g1', to).slice(from - 1))
  grow(sessionVersion)
}
const grow = (sessionVersion: number) =>
  world.cache.getDigestManager().updateCache({ id: 'g1', type: 'groupchat', sessionVersion })

const open = (isAway = true) =>
  scope.run(() =>
    useMessageWindow({ id: 'g1', type: 'groupchat' }, { beforeShown, loaded() {}, isAway: () => isAway }),
  )!

const arrived = (sessionVersion: number, given: Partial<ParsedMessage> = {}): ParsedMessage => ({
  id: `g1-${sessionVersion}`,
  type: 'groupchat',
  from: { room: 'g1', roster: '1002' },
  to: '1001',
  dateline: sessionVersion * 1000,
  sessionVersion,
  data: { content: `${sessionVersion}`, contentType: 2, dateline: sessionVersion * 1000 },
  deleteMsg: false,
  ...given,
})

/** Not sent yet. */
const ownAt = (dateline: number) =>
  arrived(0, {
    id: `own-${dateline}`,
    from: { room: 'g1', roster: '1001' },
    dateline,
  })

/** What the list shows: "16-35" without a gap between them. */
async function shown({ list }: MessageWindow) {
  await world.pass(20)
  const versions = list.value.map(({ sessionVersion }) => sessionVersion)
  const runs: number[][] = []
  for (const version of versions) {
    const run = runs.at(-1)
    if (run?.at(-1) === version - 1) run.push(version)
    else runs.push([version])
  }
  return runs.map(run => (run.length > 1 ? `${run[0]}-${run.at(-1)}` : `${run[0]}`)).join(' ')
}

const askedRanges = () =>
  world.askedFor('getHistoryMessage').map(({ startVersion, endVersion }) => [startVersion, endVersion])

it('loads page after page, up to the first message', async () => {
  await groupWith(35)
  const messages = open()
  await messages.requestPreData()
  expect([await shown(messages), messages.topEnd.value, messages.bottomEnd.value]).toEqual([
    '16-35',
    false,
    true,
  ])
  await messages.requestPreData()
  expect([await shown(messages), messages.topEnd.value]).toEqual(['1-35', true])
  expect([await messages.requestPreData(), beforeShown.mock.calls.length, askedRanges()]).toEqual([
    false,
    2,
    [],
  ])
})

it('shows what was not sent where its time belongs, once the page around it is there', async () => {
  await groupWith(100)
  for (const time of [50_500, 100_500]) world.cache.getMessageManager().updateCache(ownAt(time))
  const messages = open()
  const pages = []
  for (let page = 0; page < 3; page++) {
    await messages.requestPreData()
    pages.push(await shown(messages))
  }
  expect(pages).toEqual(['81-100 0', '61-100 0', '41-50 0 51-100 0'])
  await messages.getHistoryMessage({ start: 9, end: 29 })
  expect(await shown(messages)).toBe('10-29')
})

it('goes on below a part that the service no longer has, in longer steps', async () => {
  await groupWith(300, 281)
  world.answers.chat.getHistoryMessage = ({ success }) => success?.({ list: [] }, [])
  const messages = open()
  for (let page = 0; page < 5; page++) await messages.requestPreData()
  expect(askedRanges()).toEqual([
    [260, 280],
    [160, 260],
    [60, 160],
    [0, 60],
  ])
  expect([messages.topEnd.value, paging.size]).toEqual([true, 100])
})

it('keeps what it shows when a jump leads to messages that the service no longer has', async () => {
  await groupWith(300, 281)
  world.answers.chat.getHistoryMessage = ({ success }) => success?.({ list: [] }, [])
  const messages = open()
  await messages.requestPreData()
  const before = await shown(messages)
  expect(await messages.getHistoryMessage({ start: 100, end: 120 })).toBe(false)
  expect([await shown(messages), before, messages.bottomEnd.value]).toEqual(['281-300', '281-300', true])
  expect([101, 121].map(messages.isForgotten)).toEqual([true, false])
})

it('asks again after a failure, and shows meanwhile what lies on this computer', async () => {
  await groupWith(100, 91)
  world.answers.chat.getHistoryMessage = ({ error }) => error?.('offline')
  const messages = open()
  expect([await messages.requestPreData(), await shown(messages)]).toEqual([false, '91-100'])
  expect([messages.topEnd.value, messages.loading.value]).toEqual([false, false])
  await messages.requestPreData()
  await messages.requestPreData()
  expect(askedRanges()).toEqual([
    [80, 100],
    [70, 90],
    [70, 90],
  ])
})

it('fills a list that nobody can scroll, as soon as the service is there', async () => {
  await groupWith(100, 98)
  world.answers.chat.getHistoryMessage = ({ error }) => error?.('busy')
  const messages = open()
  messages.fillUp()
  expect(await shown(messages)).toBe('98-100')
  messages.fillUp()
  await world.pass(600)
  expect([await shown(messages), askedRanges().length]).toEqual(['98-100', 2])
  await local.DBManager.message.insertMessage(conversation('g1', 97))
  await world.pass(2000)
  expect(await shown(messages)).toBe('78-100')
  await world.pass(120_000)
  expect([await shown(messages), askedRanges().length]).toEqual(['78-100', 2])
})

it('shows a part in the middle without what comes after it, until that joins', async () => {
  await groupWith(100)
  const messages = open()
  await messages.requestPreData()
  await messages.getHistoryMessage({ start: 49, end: 69 })
  world.cache.getMessageManager().updateCache(arrived(101))
  expect([await shown(messages), messages.bottomEnd.value]).toEqual(['50-69', false])
  await messages.requestNextData()
  expect(await shown(messages)).toBe('50-89')
  await local.DBManager.message.insertMessage(conversation('g1', 101).slice(100))
  await messages.requestNextData()
  expect([await shown(messages), messages.bottomEnd.value]).toEqual(['50-101', true])
  world.cache.getMessageManager().updateCache(arrived(102))
  expect(await shown(messages)).toBe('50-102')
})

it('takes the later of two loads, and none for a conversation that is closed', async () => {
  await groupWith(100)
  const messages = open()
  const loads = [
    messages.getHistoryMessage({ start: 9, end: 29 }),
    messages.getHistoryMessage({ start: 49, end: 69 }),
  ]
  expect([await Promise.all(loads), await shown(messages)]).toEqual([[false, true], '50-69'])
  const late = messages.getHistoryMessage({ start: 9, end: 29 })
  scope.stop()
  expect([await late, beforeShown.mock.calls.length]).toEqual([false, 1])
})

it.each([
  ['fills in what it has missed', 130, true, '81-130'],
  ['begins anew at the end after a long time', 400, false, '381-400'],
  ['leaves what the user reads after a long time', 400, true, '81-100'],
])('%s', async (_, newest, isReading, versions) => {
  await groupWith(100)
  const messages = open(isReading)
  await messages.requestPreData()
  world.answers.chat.getHistoryMessage = ({ error }) => error?.('busy')
  world.cache.getMessageManager().updateCache(arrived(newest))
  messages.catchUp()
  expect(await shown(messages)).toBe(newest > 200 && isReading ? versions : `81-100 ${newest}`)
  // once the service is there
  await local.DBManager.message.insertMessage(conversation('g1', newest).slice(100))
  await world.pass(600)
  expect(await shown(messages)).toBe(versions)
})

it.each([
  ['a page is drawn', 120, true, '81-120'],
  ['of more the user at the end gets the last ones', 200, false, '191-200'],
  ['more waits below the user who reads further up', 200, true, '81-100'],
])('of messages that arrive at once, %s', async (_, newest, isAway, versions) => {
  await groupWith(100)
  const messages = open(isAway)
  await messages.requestPreData()
  for (let version = 101; version <= newest; version++) {
    world.cache.getMessageManager().updateCache(arrived(version))
  }
  expect(await shown(messages)).toBe(versions)
})

it('scrolls back from the end of a flood, also when a message before it never came', async () => {
  await groupWith(100)
  const messages = open(false)
  await messages.requestPreData()
  await local.DBManager.message.insertMessage(conversation('g1', 200).slice(100))
  for (let version = 102; version <= 200; version++) {
    world.cache.getMessageManager().updateCache(arrived(version))
  }
  expect(await shown(messages)).toBe('191-200')
  await messages.requestPreData(async () => {})
  expect([await shown(messages), messages.bottomEnd.value]).toEqual(['171-200', true])
})

it('does not wait for messages that the service refuses', async () => {
  await groupWith(100, 98)
  const refusal = new ServiceError({ code: 403, message: '无权限', response: { status: 403 } })
  world.answers.chat.getHistoryMessage = ({ error }) => error?.(refusal)
  const messages = open()
  messages.fillUp()
  await world.pass(120_000)
  expect([await shown(messages), messages.isMissing.value, askedRanges().length]).toEqual([
    '98-100',
    false,
    1,
  ])
})

it('asks for a message that does not come, unless a later one has only overtaken it', async () => {
  await groupWith(100)
  const messages = open()
  await messages.requestPreData()
  const send = (version: number) => world.cache.getMessageManager().updateCache(arrived(version))
  send(102)
  await shown(messages)
  send(101)
  await world.pass(4000)
  expect([await shown(messages), askedRanges()]).toEqual(['81-102', []])
  send(104)
  expect(await shown(messages)).toBe('81-102 104')
  await local.DBManager.message.insertMessage(conversation('g1', 104).slice(100))
  await world.pass(4000)
  expect(await shown(messages)).toBe('81-104')
})

it('fills in what it has missed once the page is whole that it was drawing', async () => {
  await groupWith(100)
  const messages = open()
  await messages.requestPreData()
  let frame: (() => void) | undefined
  void messages.requestPreData(async () => frame ?? new Promise<void>(done => (frame = done)))
  await groupWith(105, 101)
  expect(await shown(messages)).toBe('80-100')
  messages.catchUp()
  frame!()
  expect(await shown(messages)).toBe('61-105')
})

it('lets go of what lies far from the user, and finds it again', async () => {
  await groupWith(1000)
  const messages = open()
  for (let page = 0; page < 9; page++) await messages.requestPreData()
  expect([await shown(messages), messages.bottomEnd.value]).toEqual(['821-980', false])
  await messages.requestNextData()
  expect([await shown(messages), messages.bottomEnd.value]).toEqual(['841-1000', true])
})

it('draws a page that the user has scrolled to by a few rows, folds whole, until he goes elsewhere', async () => {
  await groupWith(100)
  await local.DBManager.message.insertMessage(
    conversation('g1', 40, { content: '{"content":"好"}' }).slice(32),
  )
  const messages = open()
  await messages.getHistoryMessage({ start: 45, end: 50 })
  const steps: string[] = []
  const pace = async () => steps.push(await shown(messages))
  await messages.requestPreData(pace)
  expect([...steps.splice(0), await shown(messages)]).toEqual(['45-50', '42-50', '32-50', '29-50', '26-50'])

  const jump = async () => (await pace()) === 2 && messages.getHistoryMessage({ start: 80, end: 90 })
  expect(await messages.requestNextData(jump)).toBe(false)
  expect([...steps, await shown(messages)]).toEqual(['26-51', '26-54', '81-90'])
})

it('draws cards one after the other', async () => {
  await groupWith(100)
  const extend = JSON.stringify({ extend_type: 'robotMessage' })
  const cards = conversation('g1', 40, { content: JSON.stringify({ content: '卡', extend }) }).slice(37)
  await local.DBManager.message.insertMessage(cards)
  const messages = open()
  await messages.getHistoryMessage({ start: 40, end: 50 })
  const steps: string[] = []
  await messages.requestPreData(async () => steps.push(await shown(messages)))
  expect(steps.slice(0, 5)).toEqual(['40-50', '39-50', '38-50', '35-50', '32-50'])
})

it('goes back to the end, where the last message stands however slow the service is', async () => {
  await groupWith(100, 1, 90)
  const messages = open()
  await messages.getHistoryMessage({ start: 9, end: 29 })
  void messages.showNewest()
  world.cache.getMessageManager().updateCache(ownAt(101_000))
  expect(await shown(messages)).toBe('10-29')
  await vi.waitFor(async () => expect(await shown(messages)).toBe('0'))
})

it('finds the beginning of a conversation that is not in the list', async () => {
  const answer = [arrived(7), arrived(8)]
  world.answers.chat.getDigestVersion = ({ ids, success }) =>
    success?.({ [ids[0]!]: { sessionVersion: 8, readVersion: 8 } })
  world.answers.chat.getHistoryMessage = ({ success }) =>
    success?.({ list: answer }, answer.map(({ id }) => ({ id, sessionVersion: 8 })) as never)
  const messages = open()
  await messages.requestPreData()
  expect([await shown(messages), messages.topEnd.value]).toEqual(['7-8', false])

  world.answers.chat.getHistoryMessage = ({ success }) => success?.({ list: [] }, [])
  await messages.requestPreData()
  expect(messages.topEnd.value).toBe(true)
})
