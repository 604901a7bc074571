/*
 * Checks the texts that message rows show, the wording for how long something was put off, how
 * recent messages are kept apart as read and unread, and how the list of put-off messages follows
 * events. Each test starts from a fresh world with its own cache and user info, and makes its
 * messages from that. The line functions are called directly, whereas the recent messages need a
 * mounted page, because they hang on activation and deactivation.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { KeepAlive, h, ref } from 'vue'
import { $eventbus } from '#common/eventbus'
import type { IMMessage } from '#im/cache/messages/message'
import { useUserStore } from '#web/base'
import { createTestList } from '../testing/createTestList'
import FsLater from './FsLater.vue'
import { followLine, getInHandTime, laterLine, mentionLine, urgentLine } from './messageLines'
import { useRecentMessages } from './recentMessages'

enableAutoUnmount(afterEach)

const getLaterMessageList = vi.fn()
let world: Awaited<ReturnType<typeof createTestList>>
beforeEach(async () => {
  world = await createTestList({ render: () => '' }, { chat: { getLaterMessageList } })
  // The ampersand tells escaped text from plain: markup has to carry it as an entity, while hints
  // and tags keep the bare character.
  world.cache.getRosterManager().updateCache({ id: '1004', name: '李&四', loadedInfo: true })
  const { userInfo } = useUserStore()
  useUserStore().update_userinfo({ userInfo: { ...userInfo, name: '张&三' } })
})

it('says in groups who speaks, and marks where the user is called', () => {
  const message = (content: string, data = {}, id = 'g1') =>
    world.message(id, 1, { content, ...data }, '1004')
  const mark = (text: string) => `<i class="highlight-text" style="color: #db1616">${text}</i>`
  // The user's name stands here three times, first inside an address. Just one highlight may come
  // of that, while the hint keeps the text as it was sent.
  const called = message('看 https://a.example/@张&三 @张&三 @张&三', { atuser: ['1001'] })
  const { markup, hint } = mentionLine(called)
  expect(hint).toBe('看 https://a.example/@张&三 @张&三 @张&三')
  expect(markup).toMatch(/^李&#38;四: 看 <a /)
  expect(markup.match(/highlight-text/g)).toHaveLength(1)
  expect(mentionLine(message('@所有人 @所有人', { atuser: ['im_atall'] })).markup).toBe(
    `李&#38;四: ${mark('@所有人')} @所有人`,
  )

  expect(followLine(message('早'))).toMatchObject({ tag: '李&四', isFollowed: true, markup: '早' })
  // The id 1004 does not begin with g, so this is a single chat: no speaker is named and the empty
  // tag becomes undefined.
  expect(followLine(message('早', {}, '1004'))).toMatchObject({ tag: undefined, markup: '早' })
  expect(followLine(message('@所有人', { atuser: ['im_atall'] })).tag).toBeUndefined()
  expect(urgentLine(message('早'))).toMatchObject({ tag: '加急', isUrgent: true })
  expect(laterLine(message('早')).hint).toBe('李&四: 早')
})

const hour = 3_600_000
// A span counts only when the time is strictly longer than it. Exactly 24 hours is therefore still
// told in hours, and one millisecond more makes a day; 360 days are twelve months of 30 days, and
// one millisecond more makes a year.
it.each([
  [undefined, '在手1h内'],
  [hour + 1, '在手1h'],
  [24 * hour, '在手24h'],
  [24 * hour + 1, '在手1天'],
  [360 * 24 * hour, '在手12个月'],
  [360 * 24 * hour + 1, '在手1年'],
])('tells for how long something was put off: %s', (time, text) => expect(getInHandTime(time)).toBe(text))

it('keeps the messages of an opened conversation among the new ones until the list is left', async () => {
  const one = (id: string, n: number) => world.message(id, n)
  const [first, second, other] = [one('g1', 1), one('g1', 2), one('1002', 3)]
  let answer = { unread: [other, second, first], read: [] as IMMessage[] }
  let list!: ReturnType<typeof useRecentMessages>
  const Page = { setup: () => ((list = useRecentMessages(async () => answer)), () => '') }
  const isShown = ref(true)
  // KeepAlive makes hiding the page deactivate it instead of unmounting it, which is what lets go
  // of the held messages.
  mount({ render: () => h(KeepAlive, () => (isShown.value ? h(Page) : undefined)) })
  await flushPromises()

  // the list was read anew between the click and its answer
  list.choose(one('g1', 2))
  // Both messages of g1 now come back as read. Since one of them was chosen, they are held by id,
  // left out of the read ones and sorted back among the unread by their dateline.
  answer = { unread: [other], read: [one('g1', 2), one('g1', 1)] }
  list.changed()
  await flushPromises()
  expect([list.unread.value, list.read.value]).toEqual([[other, second, first], []])
  isShown.value = false
  await flushPromises()
  expect([list.unread.value, list.read.value.length]).toEqual([[other], 2])
})

it('shows what was put off, follows the service, and asks again when that fails', async () => {
  const item = (id: string, time?: number) => ({
    id: `l${id}`,
    messageId: id,
    resourceType: 1,
    resourceId: '1002',
    timeDelta: time,
    messageContent: JSON.stringify({ contentType: 2, userId: '1002', message: '{"content":"待办"}', ts: 1 }),
  })
  const list = mount(FsLater, { global: { plugins: [world.router] } })
  // The service answers through callbacks in its options, so the test plays its part by calling
  // them on the latest request.
  getLaterMessageList.mock.lastCall![0].error('busy')
  await flushPromises()
  expect(list.get('[role="status"]').text()).toBe('暂时无法获取，正在重试')
  await vi.waitFor(() => expect(getLaterMessageList).toHaveBeenCalledTimes(2))
  const data = { groupPostMessageList: [item('a', 2 * hour), item('b')], total: 250 }
  getLaterMessageList.mock.lastCall![0].success({ data })
  await flushPromises()
  const rows = () => list.findAll('[data-message]').map(row => row.attributes('data-message'))
  expect([rows(), list.find('[role="status"]').exists()]).toEqual([['a', 'b'], false])
  expect(list.get('.pending').text()).toBe('在手2h')

  const message = world.cache.getMessageManager().getLaterMessageInfo(item('c') as never)
  // The same message is announced twice and must still give one row. What was processed is named
  // by the id of the put-off entry, la, and not by its message id, a; an id the list does not hold
  // changes nothing.
  for (const _ of [1, 2]) $eventbus.$emit('onLaterListChange', { type: 'add', obj: { message } })
  $eventbus.$emit('onLaterListChange', { type: 'processed', obj: { idList: ['la', 'unknown'] } })
  await flushPromises()
  expect(rows()).toEqual(['c', 'b'])
})
