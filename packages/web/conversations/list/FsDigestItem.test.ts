/*
 * Draws single rows of the conversation list and checks their badges, preview, time and menu. Each
 * row gets its digest from the caches of a test world, and the tests then change these caches, the
 * stored drafts or the props and read the text again. Where an update is delayed, the test lets
 * time pass in that world first.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import type { Digest, DigestUpdate } from '#im/cache'
import { useMainStore } from '#web/base'
import FsDigestItem from './FsDigestItem.vue'
import { createTestList } from './testing/createTestList'

enableAutoUnmount(afterEach)

let world: Awaited<ReturnType<typeof createTestList>>
beforeEach(async () => {
  // The menu is looked up in the whole document and not in the row, so leftovers of an earlier
  // test would be found as well.
  document.body.innerHTML = ''
  world = await createTestList({ render: () => '' })
})
afterEach(() => vi.useRealTimers())

const draw = (digest: Digest, selected = false) =>
  mount(FsDigestItem, { props: { digest, selected }, global: { plugins: [world.router] } })

// The marks are the text of the badge, the muted sign and the dot. With nothing read, 9 shows as a
// number and 100 as three dots; a muted row has a dot instead of a number, and only while
// something is unread.
it.each<[DigestUpdate, muted: boolean, marks: (string | boolean)[]]>([
  [{ sessionVersion: 3, readedVersion: 3 }, false, ['', false, false]],
  [{ sessionVersion: 9 }, false, ['9', false, false]],
  [{ sessionVersion: 100 }, false, ['···', false, false]],
  [{ sessionVersion: 5 }, true, ['', true, true]],
  [{ sessionVersion: 5, readedVersion: 5 }, true, ['', true, false]],
])('marks what is unread: %j, muted: %s', (update, mute, marks) => {
  const digest = world.update('1002', update)
  world.cache.getRosterManager().updateCache({ id: '1002', mute })
  const row = draw(digest)
  const badge = row.find('.badge')
  expect([
    badge.exists() ? badge.text() : '',
    row.find('.muted').exists(),
    row.find('.dot').exists(),
  ]).toEqual(marks)
})

it('shows the draft until the conversation is open, and its time as long as it is there', async () => {
  // Only Date is faked, so promises and timers run on. It is noon on 14 May, as months count from
  // 0.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 14, 12) })
  const sent = new Date(2026, 4, 13, 9).getTime()
  const digest = world.update('1002', { message: world.message('1002', 1, {}), dateline: sent })
  const row = draw(digest)
  const texts = () => [row.get('.preview').text(), row.get('.time').text()]
  expect(texts()).toEqual(['第1条', '昨天'])
  useMainStore().update_drafts({ 1002: { content: '写到<一半', dateline: Date.now() } })
  await flushPromises()
  // The draft takes over the preview and the time, and its < has to appear as text and not as
  // markup.
  expect(texts()).toEqual(['[草稿]写到<一半', '12:00'])
  world.update('1002', { draft: { content: '写到<一半', dateline: Date.now() } })
  useMainStore().update_drafts({})
  await row.setProps({ selected: true })
  // The open row shows the message again, but the draft is still in the digest, so the time stays
  // that of the draft.
  expect(texts()).toEqual(['第1条', '12:00'])
  vi.setSystemTime(new Date(2026, 4, 15, 0, 1))
  // The passing of midnight changes nothing by itself; this event makes the row work out its time
  // again.
  $eventbus.$emit('onUpdateFormateTime')
  await flushPromises()
  expect(texts()).toEqual(['第1条', '昨天'])
})

it('says of a message that did not leave, once the user is elsewhere', async () => {
  const digest = world.update('1002', { message: world.message('1002', 1, {}) })
  const row = draw(digest, true)
  const messages = world.cache.getMessageManager()
  const data = { content: '没<发出', contentType: 2 }
  const own = {
    id: 'm1',
    type: 'chat',
    from: '1001',
    to: '1002',
    dateline: 1500,
    temped: true,
    data,
  } as const
  // The message is still on its way, so the row goes on showing the last one even when it is no
  // longer open.
  messages.updateCache({ ...own, sendState: 'sendStart' })
  await row.setProps({ selected: false })
  const text = () => row.get('.preview').text()
  expect(text()).toBe('第1条')
  // Only the changed fields are given. The cache merges them into the message with the same id,
  // whose text is shown next.
  messages.updateCache({ id: 'm1', sendState: 'sendError' })
  await world.pass(100)
  expect(text()).toBe('[未发送]没<发出')
  const newer = { message: world.message('1002', 2, {}), atVersion: 2 }
  world.update('1002', newer)
  await world.pass(100)
  // A newer message takes the preview, here with the mention in front, but the sign for the unsent
  // one stays.
  expect([text(), row.find('[title=未发送]').exists()]).toEqual(['[有人@我]第2条', true])
  // With the message sent after all, the sign has to go too.
  messages.updateCache({ id: 'm1', temped: false, sendState: 'unreaded', sessionVersion: 3 })
  await world.pass(100)
  expect(row.html()).not.toContain('未发送')
})

it('pins, mutes and removes from its menu, which needs a window in front', async () => {
  const heard = vi.fn()
  $eventbus.$on('updateDigestList', heard)
  const row = draw(world.update('1002'))
  const open = async () => {
    await row.trigger('contextmenu')
    await flushPromises()
    return [...document.querySelectorAll<HTMLElement>('[role="menuitem"]')]
  }
  const choose = async (label: string) => {
    const items = await open()
    // The row stays marked as long as its menu is open.
    expect(row.classes()).toContain('pointed')
    // The label is taken from textContent where innerText is missing or empty. An unknown label
    // makes the test throw.
    items.find(({ innerText, textContent }) => (innerText || textContent)?.trim() === label)!.click()
    await flushPromises()
  }
  await choose('置顶')
  // The list hears of the pin only when the service has answered, which is played here.
  world.askedFor('stick')[0]!.success!(undefined as never)
  expect(heard.mock.lastCall).toEqual([{ id: '1002', type: 'chat', stick: true, cache: false }])
  await world.pass(100)
  expect([row.find('.pin').exists(), row.classes('pointed')]).toEqual([true, false])
  await choose('免打扰')
  expect(world.askedFor('mute')).toMatchObject([{ to: '1002', type: 'chat' }])
  await choose('移除会话')
  // The row removes nothing itself but passes the wish on with id and type.
  expect(row.emitted('removeRecentDigest')).toEqual([['1002', 'chat']])

  world.window.isFocused = false
  expect(await open()).toEqual([])
  // The bus outlives the test, so the listener has to be taken off again.
  $eventbus.$off('updateDigestList', heard)
})
