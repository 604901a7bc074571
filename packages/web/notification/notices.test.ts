/*
 * Checks how a user in another window learns of something new: by the flashing taskbar, by
 * notices, by the number on the dock and by the blinking tray. The tests for notices let messages
 * arrive in a simulated page and read the shell calls and growls it has recorded. The badge and
 * the tray are built directly with replacements for shell, clock or list, so their timing and
 * counting can be checked step by step.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { fakeShell } from '#common/testing/fakeShell'
import type { UserSetting } from '#common/userSetting'
import { useCommonStore, useUserStore } from '#web/base'
import { useSessionStore } from '#web/base/store/session'
import { createBadge } from './dockBadge'
import { createTestPage } from '#web/app/events/testing/testPage'
import { createTrayFlash } from './trayFlash'

let world: ReturnType<typeof createTestPage>
// Settings, mutes and recorded calls belong to one page, so each test gets its own.
beforeEach(() => void (world = createTestPage()))
afterEach(() => void vi.restoreAllMocks())

const flashes = () => world.shellCalls.filter(({ name }) => name === 'win-flashFrame').length
const set = (change: UserSetting) => {
  const store = useUserStore()
  // Merged into the present settings, so that a row of the table changes one of them and leaves
  // the others as they were.
  store.update_user_setting({ ...store.userSetting, ...change })
}
const mute = () => world.push('setMute', { bareJID: { id: '1002', type: 'chat' } })
const muteNotices = () => world.push('setMute', { bareJID: { id: 'notify_app', type: 'pubaccount' } })
const fromNotices = { type: 'pubaccount', from: 'notify_app' } as const
/**
 * The id has to come first in atuser, because mentionsUser looks for it only there.
 */
const everybody = { data: { atuser: ['im_atall'] } }
const general = '您有一条新消息'

// Each row gives a name, a preparation, the message, the expected flashes and the expected text.
// Flash and notice are separate: with notices off or the screen cast the taskbar still flashes
// once, though no text is shown. A mute stops both, unless the message speaks to the user.
it.each<[string, () => unknown, Parameters<typeof world.arrive>[0], number, string | undefined]>([
  ['a message', () => {}, {}, 1, '你好'],
  ['one that the user sees', () => (world.page.isFocused = true), {}, 0, undefined],
  ['one without its text', () => set({ isShowMsgDetails: false }), {}, 1, general],
  ['one while notices are off', () => set({ newMsgReminder: false }), {}, 1, undefined],
  ['one while the screen is cast', () => (useSessionStore().casting = true), {}, 1, undefined],
  ['a muted one', mute, {}, 0, undefined],
  ['a muted one to everybody', mute, everybody, 1, '你好'],
  ['a notice', () => {}, fromNotices, 1, '你好'],
  ['a muted notice', muteNotices, fromNotices, 0, undefined],
  ['one that comes again', () => {}, { repeated: true }, 0, undefined],
  ['one from another device of the user', () => {}, { from: '1001', to: '1002' }, 0, undefined],
])('tells in the background of %s as the user wants it', async (_, prepare, message, flashed, text) => {
  await prepare()
  await world.arrive(message)
  expect([flashes(), world.growls.map(growl => growl.message)]).toEqual([flashed, text ? [text] : []])
})

it('says who wrote in a group, in the language of the client', async () => {
  useCommonStore().update_language({ id: 'en', alias: 'en_US', 图片: 'Photo' })
  world.cache.getGroupManager().updateCache({ id: 'g1', name: '项目组', loadedInfo: true })
  // The sender is put before the text only if his entry is loaded and his name differs from his
  // id, so both are set here.
  world.cache.getRosterManager().updateCache({ id: '1002', name: '李四', loadedInfo: true })
  const from = { room: 'g1', roster: '1002' }
  await world.arrive({ type: 'groupchat', from, data: { content: '[图片]' } })
  expect(world.growls).toMatchObject([
    { title: '项目组', message: '李四 ：[Photo]', tag: 'g1', silent: false },
  ])
})

it('tells of a flood with the last message of each conversation', async () => {
  // The arrivals are counted beforehand so that the messages below already meet a flood. Of the
  // six in two conversations, only the third of each may then be told.
  for (let count = 0; count < 50; count++) world.cache.countArrival()
  for (const content of ['一', '二', '三']) {
    for (const from of ['1002', '1003']) await world.arrive({ id: from + content, from, data: { content } })
  }
  world.clock.advance(250)
  const told = () => world.growls.map(({ tag, message }) => `${tag} ${message}`)
  // A notice is shown only after the page has answered whether it has the focus, so the growls may
  // come a little later than the clock moves.
  await vi.waitFor(() => expect(told()).toEqual(['1002 三', '1003 三']))
})

it('opens the conversation of a notice that is clicked', async () => {
  await world.arrive()
  world.heard()
  const [{ onclick, data }] = world.growls as [(typeof world.growls)[number]]
  onclick?.({ currentTarget: { data } })
  // The tab is switched before the conversation opens, and the status is empty because the message
  // carries none.
  expect(world.heard()).toEqual([
    ['switchBtmTab', '0', 0],
    ['goToMessage', { id: '1002', type: 'chat', stick: true, status: '' }],
  ])
})

it('shows the last number of a burst', async () => {
  const clock = new FakeClock()
  const { korvane, calls } = fakeShell({ 'app-dock-setBadge': () => {}, 'tray-setTitle': () => {} })
  const { setUnreadNum } = createBadge(korvane.invoke, clock)
  for (const unreadTotalNum of [0, 5, 99, 100, 250]) {
    setUnreadNum({ unreadTotalNum: 1 })
    // One millisecond short of the pause, so the 1 is still waiting when the next call cancels it
    // and never reaches the shell.
    clock.advance(999)
    setUnreadNum({ unreadTotalNum })
    clock.advance(1000)
  }
  // Zero becomes an empty text, 99 is still written out and 100 is the first to be cut to 99+.
  // Each text goes out twice, to the dock and then to the tray.
  const texts = ['', '5', '99', '99+', '99+']
  expect(calls.map(({ args }) => args[0])).toEqual(texts.flatMap(text => [{ text }, { title: text }]))
})

it('lets the tray blink for what is unread since the window lost the focus', async () => {
  const entry = (id: string, unreadNum: number, mute = false) => ({
    id,
    type: 'chat',
    unreadNum,
    from: { mute },
  })
  let entries: object[] = []
  const flags: unknown[] = []
  const { snapshotUnreadForFlash, updateTrayFlash, clearTrayFlash } = createTrayFlash({
    entries: () => entries as never,
    flash: async count => void flags.push(count),
  })
  const update = async (...next: object[]) => {
    // The tray reads the list through a function, so the new entries must be in place before the
    // update runs.
    entries = next
    await updateTrayFlash()
  }
  await update(entry('a', 3))
  await snapshotUnreadForFlash()
  await update(entry('a', 3), entry('muted', 4, true), { ...entry('fold', 9), type: 'fold' })
  await update(entry('a', 0), entry('new', 1))
  await update(entry('a', 1), entry('new', 1), entry('empty', 0))
  await clearTrayFlash()
  await update(entry('a', 9))
  // After the snapshot the 3 of a are nothing new, and the muted and the folded entry do not
  // count, hence 0. The new conversation makes 1. Since a had gone down to 0, its next message
  // counts as well and makes 2. Clearing passes false, and the 9 that follow report nothing until
  // another snapshot is taken.
  expect(flags).toEqual([0, 1, 2, false])
})
