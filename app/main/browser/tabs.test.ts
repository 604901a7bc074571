/*
 * Plays the life of tabs through the router's calls: made, shown, moved, crashed and closed, in a
 * whole shell over a played runtime. A test acts as a window's page with ask, and reads what that
 * page was sent with told. Answers to dialogs and the place of the mouse are laid down in
 * played.stage before the call that needs them. The shell and its two displays, side by side, are
 * new for each test.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import type { FakePage, MadeWindow } from '#main/testing/fakeRuntime'
import { wholeShell } from '#main/testing/wholeShell'
import type { Shell } from '#main/types'

const { TabBrowserWindow, TabView, TabNodeView, AutoScaleView } = BrowserType
/**
 * Moves the view down by the strip and takes the same 68 off its height, so that its lower edge
 * stays at the window's.
 */
const offset = { x: 0, y: 68, width: 0, height: -68 }
const display = (id: number, x: number) => {
  const bounds = { x, y: 0, width: 1920, height: 1080 }
  return { id, bounds, workArea: bounds, scale: 1, primary: id === 1 }
}

let played: ReturnType<typeof wholeShell>['played']
let shell: Shell
beforeEach(() => {
  // Each shell gets a folder of its own, so nothing that one test leaves on the disk reaches the
  // next.
  const userData = mkdtempSync(join(tmpdir(), 'korvane-tabs-'))
  const displays = [display(1, 0), display(2, 1920)]
  ;({ shell, played } = wholeShell(userData, displays[0]!.workArea))
  played.stage.setDisplays(displays)
  // WOW64 stands here twice because tabUserAgent takes out the first one alone; the last test
  // expects the empty brackets and the second one still in place.
  Object.assign(played.runtime, { userAgent: 'Mozilla/5.0 (WOW64) korvane/8.5.2 WOW64' })
})

async function openWindow() {
  const window = await shell.windowManager.create(TabBrowserWindow)
  // The shell's window and its played side are two objects with one page id, and the tests need
  // the played one to emit events and read calls.
  return played.made.find(({ page }) => page.id === window.webContents.id)!
}
/**
 * The call comes from the window's own page, so the handlers find this window as the one that
 * asks.
 */
const ask = (window: MadeWindow, channel: string, ...args: unknown[]) =>
  played.ipc.invoke(window.played, channel, ...args)
/**
 * The new view is looked up among those of the window, so make also relies on createView having
 * put it there, though still hidden.
 */
const make = async (window: MadeWindow, kind: number, options = {}) => {
  const id = await ask(window, 'browser.createView', kind, {}, options)
  return window.playedViews.find(view => view.id === id)!
}
const show = (window: MadeWindow, view: FakePage, place: object = { offset }) =>
  ask(window, 'browser.showView', view.id, place)
/**
 * The channel's name is cut off, so a message without arguments is left as an empty list, and [[],
 * []] means that it came twice.
 */
const told = (window: MadeWindow, channel: string) =>
  window.played.sent.filter(([name]) => name === channel).map(([, ...args]) => args)

it('shows one tab below the strip, with notices over it that leave it alone', async () => {
  const window = await openWindow()
  const [first, second] = [await make(window, TabView), await make(window, TabView)]
  expect([first.visible, second.visible]).toEqual([false, false])
  await show(window, first)
  expect(first.bounds).toEqual({ x: 0, y: 68, width: 1280, height: 700 })
  const notice = await make(window, AutoScaleView)
  // Centred across the window, the notice starts at (1280 - 300) / 2 = 490, while y is taken as it
  // is given.
  await show(window, notice, { offset: { y: 75, centerX: true }, size: [300, 100], focus: false })
  expect(notice.calls.map(({ name }) => name)).not.toContain('focus')
  expect(notice.bounds).toEqual({ x: 490, y: 75, width: 300, height: 100 })
  expect([first.visible, second.visible]).toEqual([true, false])

  // A page in full screen is placed by the browser.
  first.emit('fullScreen', true)
  // The calls are counted, not the bounds compared, because laying the tab anew in the same place
  // would leave its bounds equal.
  const before = first.calls.length
  await show(window, notice, { size: [300, 100] })
  window.emit('state', 'maximized', 'normal')
  expect(first.calls).toHaveLength(before)
  first.emit('fullScreen', false)
  // Leaving full screen lays the tab below the strip again by itself, without another showView.
  expect(first.bounds).toEqual({ x: 0, y: 68, width: 1280, height: 700 })

  await show(window, second)
  // A tab that is shown hides the other tabs only; the notice is no tab and stays.
  expect([first.visible, second.visible, notice.visible]).toEqual([false, true, true])
})

it.each([true, false])('shows another tab for one that has gone, with the keyboard %s', async focused => {
  const window = await openWindow()
  const tab = await make(window, TabView)
  window.focused = focused
  // With 'kept' the tab gets the keyboard only if its window has it already, so a tab that closes
  // in the background does not pull the user over.
  await show(window, tab, { offset, focus: 'kept' })
  expect([tab.visible, tab.calls.some(({ name }) => name === 'focus')]).toEqual([true, focused])
})

it('keeps a tab within the display when the maximised window reaches beyond', async () => {
  const window = await openWindow()
  const tab = await make(window, TabView)
  await show(window, tab)
  window.state = 'maximized'
  window.emit('state', 'maximized', 'normal')
  // The bounds come later, and the tab's edges follow them.
  expect(tab.bounds).toEqual({ x: 0, y: 68, width: 1280, height: 700 })
  window.bounds = { x: -8, y: -8, width: 1936, height: 1096 }
  window.emit('resized', window.bounds)
  // The window reaches 8 beyond the display on each side, so 16 go from both lengths: 1936 - 16 =
  // 1920, and 1096 - 68 - 16 = 1012.
  expect(tab.bounds).toEqual({ x: 0, y: 68, width: 1920, height: 1012 })
})

it('closes the window with its last view, and tells the strip of each', async () => {
  const window = await openWindow()
  const [tab, notice] = [await make(window, TabView), await make(window, AutoScaleView)]
  await ask(window, 'browser.closeView', tab.id)
  expect(told(window, 'browser.onlyRemoveTab')).toEqual([[tab.id]])
  // The notice still lies over the window, so it is not empty yet and outlives its only tab.
  expect([tab.closed, window.closed]).toEqual([true, false])
  await ask(window, 'browser.closeView', notice.id)
  // Being hidden is all that is asked here, because the last browser window is kept for later and
  // not closed.
  await vi.waitFor(() => expect(window.visible).toBe(false))
})

it('lets the last window wait hidden and without tabs for the next page, but not for another user or space', async () => {
  await shell.windowManager.create(BrowserType.MessagerWindow)
  const [window, other] = [await openWindow(), await openWindow()]
  await make(other, TabView)
  // With a second browser window still there, this one is closed for good.
  await ask(other, 'win-close')
  await vi.waitFor(() => expect(other.closed).toBe(true))

  const tabs = [await make(window, TabView), await make(window, TabView)]
  await ask(window, 'win-close')
  await vi.waitFor(() => expect(window.visible).toBe(false))
  expect(tabs.map(({ closed }) => closed)).toEqual([true, true])
  // The strip has to hear of the tabs one by one, in their order, for its page lives on in the
  // hidden window and would go on showing them.
  expect(told(window, 'browser.onlyRemoveTab')).toEqual(tabs.map(({ id }) => [id]))
  // the strip's answer to its last tab's end
  await ask(window, 'win-close')

  // The hidden window still counts as the last focused one, and setting the focus on it brings it
  // back with the same page.
  const found = (await ask(window, 'browser.getLastFocusedWindow')) as number
  await ask(window, 'browser.setWindowFocus', found)
  expect([found, window.visible, window.closed]).toEqual([window.page.id, true, false])

  // a page opens another one and closes itself
  await ask(window, 'win-close')
  await vi.waitFor(() => expect(window.visible).toBe(false))
  // showView itself has to bring the window back here, as nothing else asks for it after the
  // window went with its last tab.
  await show(window, await make(window, TabView))
  expect(window.visible).toBe(true)

  // One crash leaves the window fit to be hidden and kept. The second, which comes while it is
  // hidden, closes it.
  window.played.emit('crashed', 'killed')
  await ask(window, 'win-close')
  await vi.waitFor(() => expect([window.visible, window.closed]).toEqual([false, false]))
  window.played.emit('crashed', 'killed')
  expect(window.closed).toBe(true)

  const last = await openWindow()
  // Another user is set while the window is open, so closing it must end it and not leave it
  // waiting.
  Object.assign(shell.ctx, { userInfo: {} })
  await ask(last, 'browser.closeWindow', { browserType: TabBrowserWindow })
  await vi.waitFor(() => expect(last.closed).toBe(true))
})

it('asks before it closes what the user has written in a page, by the tab or by the window', async () => {
  const window = await openWindow()
  const [form, other] = [await make(window, TabView), await make(window, TabView)]
  // An evaluate that gives true stands for a page with something written in it. The other tab has
  // none of this and may close without a dialog.
  Object.assign(form, { title: '报销单', evaluate: async () => true })
  expect(await ask(window, 'browser.mayCloseView', other.id)).toBe(true)
  // Answers wait in a queue for the next dialog: 1 stays on the page, 0 leaves it.
  played.stage.answer(1)
  expect(await ask(window, 'browser.mayCloseView', form.id)).toBe(false)
  expect(played.stage.dialogs).toMatchObject([{ options: { message: '确定离开此网站？\n报销单' } }])

  const close = () => void shell.windowManager.fromWebContentsId(window.page.id)!.close()
  played.stage.answer(1)
  expect(await ask(window, 'browser.mayCloseAll')).toBe(false)
  played.stage.answer(1)
  close()
  // One dialog each from mayCloseView, mayCloseAll and this close makes three; the refusal keeps
  // the window open.
  await vi.waitFor(() => expect(played.stage.dialogs).toHaveLength(3))
  expect(window.closed).toBe(false)
  played.stage.answer(0)
  close()
  await vi.waitFor(() => expect(window.visible).toBe(false))

  // whose session has ended leaves nothing to the next user
  const left = await openWindow()
  Object.assign(await make(left, TabView), { evaluate: async () => true })
  await ask(left, 'win-logout')
  // Still the four dialogs from above: the logout closed the window without asking, although its
  // page says that it holds something.
  expect([left.closed, played.stage.dialogs.length]).toEqual([true, 4])
})

// A page that never answers is taken to hold something, and the user is asked. One that answers no
// after 1.5 seconds is still waited for. A single frame that says yes is enough, and a page that
// is still loading may go without an answer.
it.each([
  ['a busy page', false, { evaluate: () => new Promise(() => {}) }],
  ['a slow page', true, { evaluate: () => new Promise(done => setTimeout(done, 1500, false)) }],
  ['a frame', false, { evaluateInFrames: async () => [false, true] }],
  ['a page that waits for the next site', true, { evaluate: () => new Promise(() => {}), loading: true }],
])('asks for what %s may hold, unless it may close: %s', async (_, mayClose, says) => {
  const window = await openWindow()
  const tab = Object.assign(await make(window, TabView), says)
  // The refusal is ready in every case, so a result of true means that no dialog came up to use
  // it.
  played.stage.answer(1)
  expect(await ask(window, 'browser.mayCloseView', tab.id)).toBe(mayClose)
})

// The top is the mouse's 400 less the 16 of the drag bar. The left edge depends on the half of the
// display: 0, then 1920 - 1280 = 640, then 1920, where the second display begins.
it.each([
  [
    { x: 100, y: 400 },
    { x: 0, y: 384 },
  ],
  [
    { x: 1500, y: 400 },
    { x: 640, y: 384 },
  ],
  [
    { x: 2000, y: 400 },
    { x: 1920, y: 384 },
  ],
])('pulls a tab out into a window of its own at the mouse, %j', async (cursor, place) => {
  const window = await openWindow()
  const [tab, stays] = [await make(window, TabView), await make(window, TabView)]
  played.stage.cursor = cursor
  const page = await ask(window, 'browser.moveTabToNewBrowserWindow', tab.id)
  const target = played.made.find(made => made.page.id === page)!
  expect(target.bounds).toEqual({ ...place, width: 1280, height: 768 })
  expect(target.playedViews).toEqual([tab])
  expect(window.playedViews).toEqual([stays])

  // The end of the same drag comes too late.
  expect(await ask(window, 'browser.moveTabToNewBrowserWindow', tab.id)).toBe(0)
  expect(target.playedViews).toEqual([tab])
})

it('shows the whole of a window that a page opens, wherever the mouse is', async () => {
  const window = await openWindow()
  const tab = await make(window, TabView)
  played.stage.cursor = { x: 100, y: 1000 }
  const page = await ask(window, 'browser.moveTabToNewBrowserWindow', tab.id, { isWhole: true })
  const target = played.made.find(made => made.page.id === page)!
  // At the mouse the top would be 1000 - 16 = 984 and most of the window below the display, so it
  // is moved up to 1080 - 768 = 312.
  expect(target.bounds).toEqual({ x: 0, y: 312, width: 1280, height: 768 })
})

it('takes the only tab of another window, which closes', async () => {
  const [source, target] = [await openWindow(), await openWindow()]
  const [tab, shown] = [await make(source, TabView), await make(target, TabView)]
  await show(target, shown)
  played.stage.cursor = { x: 500, y: 300 }
  const moved = await ask(target, 'browser.moveTabToExistBrowserWindow', tab.id, { offset })
  expect(moved).toBe(target.page.id)
  expect(target.bounds.y).toBe(266)
  // The source lost its only view and closes; in the target the tab that came is shown and the one
  // shown before is hidden.
  expect([source.closed, tab.visible, shown.visible]).toEqual([true, true, false])
  expect(await ask(target, 'browser.moveTabToExistBrowserWindow', 99, { offset })).toBe(0)
})

it('says so in the tab when its page has crashed twice, and brings it back when the user wants it', async () => {
  const tab = await make(await openWindow(), TabView)
  let press = () => {}
  // The promise stays open until press is called, which plays a user who has not yet answered the
  // notice in the tab.
  Object.assign(tab, { url: 'https://a.example/', evaluate: () => new Promise<void>(done => (press = done)) })
  const loads = () => tab.calls.filter(({ name }) => name === 'load').map(({ args }) => args[0])
  tab.emit('crashed', 'killed')
  // After the first crash no address is loaded; only the second puts the blank page with the
  // notice there.
  expect(loads()).toEqual([])
  tab.emit('crashed', 'killed')
  await vi.waitFor(() => expect(loads()).toEqual(['about:blank']))
  press()
  await vi.waitFor(() => expect(loads()).toEqual(['about:blank', 'https://a.example/']))
})

it('works with tabs by keys, whoever has the keyboard', async () => {
  const window = await openWindow()
  const tab = await make(window, TabView)
  for (const page of [window.played, tab]) {
    // Ctrl+F5 is among them to prove that its 5 is not taken for the number of a tab.
    for (const key of ['Ctrl+W', 'Ctrl+5', 'Ctrl+F5']) page.emit('key', key)
  }
  expect(told(window, 'browser.removeTab')).toEqual([[], []])
  expect(told(window, 'browser.switchTab')).toEqual([['5'], ['5']])
  expect(window.closed).toBe(false)
})

it('tells web pages the client’s version and language, unless their opener says what they hear', async () => {
  const window = await openWindow()
  shell.setLang({ alias: 'en_US' })
  const agents: unknown[] = []
  // Notes the user agent that each view is made with and then passes the call on unchanged, so the
  // views are still made.
  window.addView = new Proxy(window.addView, {
    apply(add, self, [options]: [{ userAgent?: string }]) {
      agents.push(options.userAgent)
      return Reflect.apply(add, self, [options])
    },
  })
  await make(window, TabView)
  await make(window, TabView, { userAgent: 'WOW64' })
  await make(window, TabNodeView)
  // In turn: the client's own string for a web page, the opener's string untouched, and none for a
  // page of the client itself.
  expect(agents).toEqual([
    'Mozilla/5.0 () korvane/8.5.2 WOW64 BrelBrowser/8.5.2-11 locale=en_US',
    'WOW64',
    undefined,
  ])
})
