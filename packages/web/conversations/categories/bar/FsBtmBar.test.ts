/*
 * Mounts the tab bar over a test world of conversations and checks the counts, the to-do card,
 * which tabs stand there and which one is marked. State reaches the bar through the world's cache,
 * through categories written to storage and through events on the bus. Where a test needs
 * categories of its own, it writes them before it opens the bar. Results are read from the texts
 * and classes of the tabs and from what the bar emits as onSwitchDigest.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { storage } from '#common/storage'
import { readCategories, shownCategories, writeCategories } from '#web/shared/categories/storedCategories'
import { createTestList } from '../../list/testing/createTestList'
import { handleResult } from '../categories'
import FsBtmBar from './FsBtmBar.vue'

// The bars listen to one shared bus, so a bar left mounted would also react to the events of the
// next test.
enableAutoUnmount(afterEach)

let world: Awaited<ReturnType<typeof createTestList>>
const later = vi.fn()
const member = (businessId: string) => ({ businessId, businessType: 'chat' })
/**
 * Here 100 goes with a group that has members of its own, and a word with a label that must first
 * be found. Conversation 1002 is a member unless another list is given.
 */
const group = (id: string, code: number | string, chatList = [member('1002')]) => ({
  id,
  code,
  name: id,
  show: 1,
  chatList,
})
const names: Record<string, string> = { 2: '单聊', 3: '未读' }
const preset = (id: string, show = 1) => ({ id, code: id, name: names[id]!, preset: 1, show })

beforeEach(async () => {
  storage.clear()
  Element.prototype.scrollIntoView = () => {}
  world = await createTestList({ render: () => '' }, { chat: { getLaterCount: later } })
  // As long as this is falsy the unread list counts as empty, and 单聊 would show no number.
  vi.spyOn(world.cache.getProfileManager(), 'getMuteInfo').mockReturnValue(true)
  const messages = world.cache.getMessageManager()
  vi.spyOn(messages, 'hasUnreadAtMe').mockResolvedValue(true)
  vi.spyOn(messages, 'hasUnreadFollow').mockResolvedValue(false)
  vi.spyOn(messages, 'getUrgentCount').mockResolvedValue(0)
})

async function open() {
  const bar = mount(FsBtmBar, { props: { current: '0' }, global: { plugins: [world.router] } })
  await flushPromises()
  // A function, as more is emitted later; it gives the arguments of the latest switch, or
  // undefined before the first.
  const chosen = () => bar.emitted('onSwitchDigest')?.at(-1)
  const marked = () => bar.findAll('.tab.active').map(tab => tab.text())
  return { bar, chosen, marked, texts: () => bar.findAll('.tab').map(tab => tab.text()) }
}

it('counts what is unread in each tab', async () => {
  later.mockImplementation(({ success }) => success({ code: 200, data: { total: 2 } }))
  // This conversation alone takes both 单聊 and 未读 past 99. Once it is read up to 120, the 3 of g1
  // are left, and they count for 未读 but not for 单聊.
  world.update('1002', { sessionVersion: 120 })
  world.update('g1', { sessionVersion: 3 })
  const { bar, texts } = await open()
  expect(texts()).toEqual([
    '全部',
    '@我',
    '单聊99+',
    '未读99+',
    '稍后处理2',
    '特别关注',
    '订阅号',
    '加急',
    '智能体',
  ])
  expect(bar.findAll('.tab .dot')).toHaveLength(1)

  world.update('1002', { readedVersion: 120 })
  // A number is taken as it is, without asking the service, whose mock would still answer 2.
  $eventbus.$emit('initLaterCount', 0)
  $eventbus.$emit('unreadNumChanged', { unreadTotalNum: 3, unreadAiTotalNum: 0 })
  await flushPromises()
  expect(texts().slice(2, 5)).toEqual(['单聊', '未读3', '稍后处理'])
})

it('calls the to-dos none once the service has said so, however late', async () => {
  const digests = world.cache.getDigestManager()
  const { bar } = await open()
  const card = async () => {
    await world.pass(100)
    return bar.find('.todo_digest').text()
  }
  digests.setBehind(false)
  digests.getRemoteTodo({})
  world.askedFor('getTodoDigest')[0]!.error!('503')
  // A failed request is no answer either, so the dash stays instead of a 0.
  expect(await card()).toBe('待办任务-')
  // settings are no answer
  digests.updateCache({ id: 'todo_digest', type: 'todo', mute: true })
  expect(await card()).toBe('待办任务-')

  await world.pass(60_000)
  // A minute on, the request has been made again. An item without content is an answer, and so the
  // count becomes 0.
  world.askedFor('getTodoDigest')[1]!.success!({ abstractItem: {} })
  expect(await card()).toBe('待办任务0还没有待办任务～')
})

it('shows the tabs of this member that it knows, also when a label is found later', async () => {
  writeCategories([preset('3'), preset('2', 0), group('mine', 100), group('vip', 'vip'), group('new', 'x')])
  const { texts } = await open()
  // Left out are 2, which is hidden, and vip and new, whose codes match no label yet.
  expect(texts()).toEqual(['全部', '未读', 'mine'])
  const digests = world.cache.getDigestManager()
  Object.assign(digests, { groupLabels: { vip: { id: '31', categoryCode: 'vip' } } })
  digests.updateListCache()
  await world.pass(100)
  expect(texts()).toEqual(['全部', '未读', 'mine', 'vip'])

  const { data } = readCategories()!
  storage.set('BTM_LIST_DATA', { memberId: 'somebody else', data, codeIdMap: {} })
  // What is stored under another member's id is passed over. Eight is as many as the first test
  // shows besides 全部.
  expect(shownCategories()).toHaveLength(8)
})

it('leaves a list in which the conversation that opens cannot be seen', async () => {
  writeCategories([preset('2'), preset('3'), group('mine', 100)])
  const { marked } = await open()
  const after = async (tab: string, id: string, type?: string) => {
    $eventbus.$emit('switchBtmTab', tab)
    $eventbus.$emit('switchList', id, type)
    await flushPromises()
    return marked()
  }
  expect(await after('2', '1002', 'chat')).toEqual(['单聊'])
  expect(await after('2', 'g1', 'groupchat')).toEqual(['全部'])
  // The unread list never counts as holding the conversation, so even 1002 leads back to the first
  // tab.
  expect(await after('3', '1002', 'chat')).toEqual(['全部'])
  expect(await after('mine', '1002', 'chat')).toEqual(['mine'])
  expect(await after('mine', '1003', 'chat')).toEqual(['全部'])
})

it('follows what happens to groups, and opens hidden ones without a mark', async () => {
  const updated = vi.fn()
  $eventbus.$on('onUpdateConditions', updated)
  writeCategories([preset('3', 0), group('mine', 100), group('other', 100)])
  const { bar, chosen, marked, texts } = await open()
  await bar.findAll('.tab')[1]!.trigger('click')
  // At index 0 stands 全部, so the click above meets mine. A group comes with its members, name and
  // code, a preset with its id alone.
  expect(chosen()).toEqual(['mine', { 1002: 'chat' }, 'mine', 100])

  handleResult({ type: 'update', data: { ...group('other', 100, []), name: '客户' } })
  await flushPromises()
  expect([texts()[2], updated.mock.lastCall]).toEqual(['客户', [{ id: 'other', chatIdMap: {} }]])
  handleResult({ type: 'delete' }, 'other')
  await flushPromises()
  // The group deleted is other while mine is open, and still the bar goes back to 全部.
  expect([texts(), marked()]).toEqual([['全部', 'mine'], ['全部']])

  $eventbus.$emit('switchBtmTab', '3')
  await flushPromises()
  expect([chosen(), marked()]).toEqual([['3'], []])
  // The bus outlives the test, and so would this listener.
  $eventbus.$off('onUpdateConditions', updated)
})
