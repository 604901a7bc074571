/*
 * Mounts the web container over fake guest views and checks what it loads, shows and emits when
 * the guest reports events. The tests open a container, emit guest events by hand, then compare
 * the recorded loads, the cover's text, the emitted events and the calls that reached the fake
 * shell. The shell, the guests and the Pinia stores are made anew before each test, whereas the
 * app config and the HTTP setup are module state that outlives one. Waiting times are measured
 * with fake timers, which such a test turns on before it opens its container.
 */
import { runInNewContext } from 'node:vm'
import { type VueWrapper, enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { KeepAlive, h, ref } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { GuestEvents, GuestView } from '#constant/pageRuntime'
import { appConfig } from '#common/appConfig'
import type { HostedPage } from '#common/hostedPages'
import { pageActions } from '#common/pageActions'
import { fakeShell } from '#common/testing/fakeShell'
import { init } from '#http'
import { renewTokens } from '#http/admission'
import { useCommonStore, useUserStore } from '#web/base/store/index'
import { guestAgent } from './guestAgent'
import WebContainer from './WebContainer.vue'

enableAutoUnmount(afterEach)

const agent = {
  own: 'Mozilla korvane/8.5.2 Chrome/1',
  version: '8.5.2',
  locale: 'en_US',
  syncCookies: true,
  isPrivate: false,
}
// Each case overrides a few fields of the agent above. A specified text replaces the own one
// entirely, and the marks for cookies, locale and private cloud are appended after either. The
// third case has another client name before the version 8.5.2 and still comes out as
// korvane/8.5.2.
it.each([
  [{}, 'Mozilla korvane/8.5.2 Chrome/1 SyncJXCookie webviewLocale=en_US'],
  [{ specified: 'Phone', syncCookies: false }, 'Phone webviewLocale=en_US'],
  [
    { own: 'Mozilla Client/8.5.2 Chrome/1' },
    'Mozilla korvane/8.5.2 Chrome/1 SyncJXCookie webviewLocale=en_US',
  ],
  [{ specified: 'A', isPrivate: true }, 'A SyncJXCookie webviewLocale=en_US QuendalPrivateCloud'],
])('says to the hosted page what it runs in: %j', (given, text) =>
  expect(guestAgent({ ...agent, ...given })).toBe(text),
)

let stage: ReturnType<typeof fakeShell>
let guests: ReturnType<typeof fakeGuest>[]

/**
 * A guest without a browser behind it. It keeps one listener per event, so a second registration
 * for the same event replaces the first, and loading merely records the address: no event follows
 * and the view's url stays as it was unless the test changes them.
 */
function fakeGuest() {
  const listeners: Partial<Record<keyof GuestEvents, (...values: never[]) => void>> = {}
  const loaded: string[] = []
  // The id is taken before the guest is pushed, so the first one of a test gets 1 and the second
  // 2, which the shell calls below are compared with. Methods left out here, such as reload and
  // send, must be assigned by the test that needs them.
  const view = {
    element: document.createElement('div'),
    id: Promise.resolve(guests.length + 1),
    url: '',
    on: (event: keyof GuestEvents, listener: () => void) => void (listeners[event] = listener),
    load: (url: string) => void loaded.push(url),
    evaluate: async () => {},
    evaluateInFrames: async () => [],
    wake() {},
  } as unknown as GuestView
  // Runs the listener synchronously, and does nothing for an event nobody has registered for. What
  // the container does asynchronously afterwards still needs a flush or a wait.
  const emit = <Name extends keyof GuestEvents>(event: Name, ...values: GuestEvents[Name]) =>
    listeners[event]?.(...(values as never[]))
  return { view, loaded, emit }
}

beforeEach(() => {
  setActivePinia(createPinia())
  guests = []
  stage = fakeShell({
    'sync-cookies-to-partition': async () => {},
    'sync-cookies': () => {},
    'listen-window-open': () => {},
    'open-context-menu': async () => {},
  })
  // Must be on the global before a container is mounted, since this is where the guests that the
  // tests steer come from.
  const createGuest = () => {
    guests.push(fakeGuest())
    return guests.at(-1)!.view
  }
  Object.assign(globalThis, { korvane: { ...stage.korvane, createGuest } })
})

/**
 * Waits until the asynchronous steps before the first load are through. The guest returned is the
 * one created last, so two containers have to be opened one after the other, not in parallel.
 */
async function open(props = {}) {
  const host = mount(WebContainer, { props: { src: 'https://a.example/x', ...props } })
  await flushPromises()
  return { host, guest: guests.at(-1)! }
}
const asked = (name: string) => stage.calls.filter(call => call.name === name).map(({ args }) => args[0])
/**
 * A failure of the whole page. Tests spread it and change the one field they are about.
 */
const failure = { code: -105, description: '', url: '', mainFrame: true }

it('loads the page with the client’s cookies, and covers it when it fails, until the network is back', async () => {
  const { host, guest } = await open({ partition: 'persist:sso' })
  expect([asked('sync-cookies-to-partition'), guest.loaded]).toEqual([
    [{ partition: 'persist:sso' }],
    ['https://a.example/x'],
  ])
  // Neither the code -3 nor a failure in a mere frame counts as a failed page, so nothing is
  // emitted and no cover appears.
  guest.emit('failed', { ...failure, code: -3 })
  guest.emit('failed', { ...failure, mainFrame: false })
  expect(host.emitted('didFailedLoad')).toBeUndefined()
  guest.emit('failed', failure)
  // The loaded event also follows a failure. It must neither lift the cover nor be reported as a
  // finished load.
  guest.emit('loaded')
  await flushPromises()
  expect([host.text(), host.emitted('didFinishLoad')]).toEqual(['网络异常 重新加载', undefined])

  // The flush keeps the two states apart: written within one tick, a Vue watcher would see just
  // the last of them.
  useCommonStore().update_on_line(false)
  await flushPromises()
  useCommonStore().update_on_line(true)
  await vi.waitFor(() => expect(guest.loaded).toHaveLength(2))
  guest.emit('loaded')
  await flushPromises()
  expect([host.text(), host.emitted('didFinishLoad')]).toEqual(['', [[]]])
})

it('shows the service’s pages to a member once that has let him in, and says so when it does not answer', async () => {
  appConfig.dovHost = 'https://portal.example'
  // Every request for admission leaves its resolver here, and answer settles the oldest. The click
  // on the button below has to cause a new request, or there would be no second resolver to call.
  const answers: ((isLetIn: boolean) => void)[] = []
  const admission = () => new Promise<boolean>(done => answers.push(done))
  init({ onTokenExpired() {}, toast() {}, admission })
  const answer = async (isLetIn: boolean) => {
    answers.shift()!(isLetIn)
    await flushPromises()
  }
  const { host, guest } = await open({ src: 'https://portal.example/files?token=old-token' })
  expect([guest.loaded, host.text()]).toEqual([[], '加载中...'])
  await answer(false)
  expect([guest.loaded, host.text()]).toEqual([[], '网络异常 重新加载'])

  await host.get('.again').trigger('click')
  // The token is renewed while admission is still pending. The address is expected with the new
  // one, so the token has to be put in at the time of loading and not when the address was given.
  renewTokens({ token: 'old-token' }, { token: 'new-token' })
  await answer(true)
  expect(guest.loaded).toEqual(['https://portal.example/files?token=new-token'])
  // Takes the pending admission away again, for otherwise later tests would wait for an answer
  // that nobody gives.
  init({ onTokenExpired() {}, toast() {} })
})

it('asks again for a page that could not be had, also where the service lets another say so', async () => {
  vi.useFakeTimers()
  const { guest } = await open()
  let status = 503
  guest.view.evaluate = async () => ({ status, isPage: true })
  // Counts the loads within a span of time. The pairs below are awaited in order, so 0 within 4900
  // ms and 1 within the next 200 puts the retry between 4900 and 5100 ms.
  const asksAfter = async (time: number) => {
    const before = guest.loaded.length
    await vi.advanceTimersByTimeAsync(time)
    return guest.loaded.length - before
  }
  guest.emit('loaded')
  expect([await asksAfter(4900), await asksAfter(200)]).toEqual([0, 1])
  // The second attempt fails in another way, yet the count of attempts goes on: the next wait lies
  // between 9900 and 10100 ms, about twice the first.
  guest.emit('failed', failure)
  guest.emit('loaded')
  expect([await asksAfter(9900), await asksAfter(200)]).toEqual([0, 1])
  // One good answer ends the asking. The 503 that follows comes with a page of its own and causes
  // no load, even in 100 seconds.
  status = 200
  guest.emit('loaded')
  await flushPromises()
  // where the user goes from there is his
  status = 503
  guest.emit('loaded')
  expect(await asksAfter(100_000)).toBe(0)
  vi.useRealTimers()
})

it('shows nobody the bare answer of a service that fails, and asks again', async () => {
  vi.useFakeTimers()
  const { host, guest } = await open()
  // An answer that is no page gets covered at once, unlike the 503 with a page in the test before.
  // The evaluate function reads the variable at each call, so a later assignment changes the next
  // answer.
  let answer = { status: 500, isPage: false }
  guest.view.evaluate = async () => answer
  guest.emit('loaded')
  await flushPromises()
  expect(host.text()).toContain('网络异常')
  await vi.advanceTimersByTimeAsync(5000)
  expect(guest.loaded).toHaveLength(2)
  answer = { status: 200, isPage: true }
  guest.emit('loaded')
  await flushPromises()
  expect(host.text()).toBe('')

  // After a good page, a failing answer is covered and asked for again if it came from a reload
  // and brought no page. The total of loads goes from 2 to 3.
  Object.assign(answer, { status: 503, isPage: false, isReloaded: true })
  guest.emit('loaded')
  await flushPromises()
  expect(host.text()).toContain('网络异常')
  await vi.advanceTimersByTimeAsync(5000)
  expect(guest.loaded).toHaveLength(3)
  vi.useRealTimers()
})

it('sends no form again by itself for an answer that was not to be kept', async () => {
  vi.useFakeTimers()
  const { host, guest } = await open()
  guest.view.reload = vi.fn()
  // This code has a text of its own and starts no retry: after 100 seconds the first load is still
  // the only one.
  guest.emit('failed', { ...failure, code: -400 })
  await vi.advanceTimersByTimeAsync(100_000)
  expect([host.text(), guest.loaded.length]).toEqual(['需要重新提交表单才能显示此页面 重新加载', 1])
  // The button goes through the view's reload here. Loading the address, as other failures do,
  // would leave out the form.
  await host.get('.again').trigger('click')
  // which asks him first
  expect(guest.view.reload).toHaveBeenCalledOnce()

  // Moving to another page ends the special case, so a bare 500 there gets the ordinary text
  // again.
  guest.emit('navigated', { url: 'https://app.example/answer', inPage: false })
  guest.view.evaluate = async () => ({ status: 500, isPage: false })
  guest.emit('loaded')
  await flushPromises()
  expect(host.text()).toBe('网络异常 重新加载')
  vi.useRealTimers()
})

it('shows a page that comes after the failed one by itself, and lets it stay', async () => {
  vi.useFakeTimers()
  const { host, guest } = await open()
  guest.emit('failed', failure)
  guest.emit('loaded')
  // the user went back to it
  guest.emit('navigated', { url: 'https://a.example/x', inPage: false })
  guest.emit('loaded')
  // A retry left over from the failure would have come after about 5 seconds. The navigation must
  // cancel it, or the page the user has returned to would be loaded over.
  await vi.advanceTimersByTimeAsync(100_000)
  expect([host.text(), guest.loaded.length]).toEqual(['', 1])
  vi.useRealTimers()
})

it('leads back to the beginning from what was opened within, unless something is written there', async () => {
  const { host, guest } = await open()
  // Runs the real scripts against the test's own document. The context holds nothing else of the
  // browser, so a script that used window would throw here.
  guest.view.evaluate = async script => runInNewContext(script, { document }) as unknown
  document.body.innerHTML =
    '<input type="checkbox"><input type="search"><textarea readonly></textarea><textarea>x</textarea>'
  // The checkbox is not selected; the three others come in document order. Text in the search
  // field and the read-only one must not count as written, and the last field counts only while it
  // differs from its default, x.
  const [search, shown, written] =
    document.body.querySelectorAll<HTMLTextAreaElement>('[type=search], textarea')
  search!.value = shown!.value = 'a'
  // Sets the address and the last field, asks to go home and tells how many loads that caused: 1
  // if it went back, 0 if it stayed.
  const loadsAfter = async (url: string, text: string) => {
    guest.emit('navigated', { url, inPage: true })
    written!.value = text
    const before = guest.loaded.length
    await host.vm.goHome()
    await flushPromises()
    return guest.loaded.length - before
  }
  // The first page that arrives becomes the beginning, with the query that signing on has added,
  // and not the src. Being there already, the first call below loads nothing.
  guest.emit('navigated', { url: 'https://a.example/x?signed-on', inPage: false })
  guest.emit('loaded')
  expect(await loadsAfter('https://a.example/x?signed-on', 'x')).toBe(0)
  expect(await loadsAfter('https://a.example/x?signed-on#file', 'half a sentence')).toBe(0)
  const { evaluateInFrames } = guest.view
  // A single frame that answers true is enough to stay.
  guest.view.evaluateInFrames = async () => [false, true]
  expect(await loadsAfter('https://a.example/x?signed-on#file', 'x')).toBe(0)
  guest.view.evaluateInFrames = evaluateInFrames
  const editor = document.createElement('p')
  document.body.append(editor)
  Object.assign(editor, { contentEditable: 'true', tabIndex: 0 }).focus()
  editor.textContent = 'half a sentence'
  expect(await loadsAfter('https://a.example/x?signed-on#file', 'x')).toBe(0)
  // a press beside its page takes the focus from a frame, not the cursor
  document.getSelection()!.selectAllChildren(editor)
  editor.blur()
  expect(await loadsAfter('https://a.example/x?signed-on#file', 'x')).toBe(0)
  // A zero-width space is no text, although the cursor is still in the editor. With nothing
  // written anywhere, the way back is free and the one load happens.
  editor.textContent = '\u200b'
  expect(await loadsAfter('https://a.example/x?signed-on#file', 'x')).toBe(1)
  document.body.innerHTML = ''
})

it('comes back from the empty page behind its beginning, unless it was meant', async () => {
  vi.useFakeTimers()
  const { guest } = await open()
  const goTo = (url: string) => guest.emit('navigated', { url, inPage: false })
  goTo('about:blank#1')
  // The expected loads are running totals. An empty page 100 ms after the real one is left alone,
  // so the total stays 1; after a stay of 5 seconds it leads to a load, so it becomes 2.
  for (const [stay, loads] of [
    [100, 1],
    [5000, 2],
  ] as const) {
    goTo('https://a.example/x')
    await vi.advanceTimersByTimeAsync(stay)
    goTo('about:blank#1')
    await vi.advanceTimersByTimeAsync(100)
    expect(guest.loaded).toHaveLength(loads)
  }
  goTo('https://a.example/x')
  await vi.advanceTimersByTimeAsync(5000)
  // a dialog that closes empties its view
  goTo('about:blank')
  await vi.advanceTimersByTimeAsync(100)
  expect(guest.loaded).toHaveLength(2)
  vi.useRealTimers()
})

it('asks for the address when it loads again, where the screen around signs on', async () => {
  const { host, guest } = await open({ renew: async () => 'https://a.example/signed' })
  guest.emit('failed', failure)
  await flushPromises()
  await host.get('.again').trigger('click')
  await vi.waitFor(() => expect(guest.loaded).toEqual(['https://a.example/x', 'https://a.example/signed']))
})

it('brings a page back whose process ended, and leaves that to the user when it happens again', async () => {
  const { host, guest } = await open()
  guest.emit('loaded')
  guest.emit('crashed')
  // The first crash is mended without the user. The loaded event after it does not reset that, so
  // the second crash leaves the cover and its button, with the total still 2.
  await vi.waitFor(() => expect(guest.loaded).toHaveLength(2))
  guest.emit('loaded')
  guest.emit('crashed')
  await flushPromises()
  expect([host.text(), guest.loaded.length]).toEqual(['网络异常 重新加载', 2])
})

it('loads its page again when the screen around it comes back', async () => {
  const isShown = ref(true)
  const screen = () => (isShown.value ? h(WebContainer, { src: 'https://a.example/x' }) : undefined)
  // The host must be attached to the document, or isConnected would be false for every view and
  // prove nothing.
  mount({ render: () => h(KeepAlive, screen) }, { attachTo: document.body })
  const show = async (shown: boolean) => {
    isShown.value = shown
    await flushPromises()
    return guests.map(({ loaded, view }) => [loaded.length, view.element.isConnected])
  }
  const now = vi.spyOn(performance, 'now').mockReturnValue(0)
  const first = await show(true)
  guests[0]!.emit('navigated', { url: 'https://a.example/x', inPage: false })
  // A minute passes between the old view's page and the new view's empty one. That is the order
  // which elsewhere means a return to the empty page and causes a load, so the container has to
  // forget the old view's page when it begins anew.
  now.mockReturnValue(60_000)
  expect([first, await show(false), await show(true)]).toEqual([
    [[1, true]],
    [[1, false]],
    [
      [1, false],
      [1, true],
    ],
  ])
  // the new view begins with an empty page, as the first one did
  guests[1]!.emit('navigated', { url: 'about:blank#2', inPage: false })
  await flushPromises()
  expect(guests[1]!.loaded).toHaveLength(1)
  now.mockRestore()
})

it('stays covered until the page is there that it is to show', async () => {
  vi.useFakeTimers()
  const { host, guest } = await open({ src: '' })
  const isCovered = async (after: number) => {
    await vi.advanceTimersByTimeAsync(after)
    return host.find('.cover').exists()
  }
  // With no address yet, these events concern the empty view and must not uncover it.
  guest.emit('loaded')
  guest.emit('stopped')
  // its address is signed on, which may take long
  expect(await isCovered(30_000)).toBe(true)
  await host.setProps({ src: 'https://a.example/x' })
  await flushPromises()
  // This end belongs to the first address. If its delayed uncovering survived the change of src,
  // the cover would be gone within the 600 ms checked below.
  guest.emit('stopped')
  // another address is asked for just after the first one has ended
  await host.setProps({ src: 'https://a.example/y' })
  expect(await isCovered(600)).toBe(true)
  guest.emit('loaded')
  expect(await isCovered(0)).toBe(false)
  vi.useRealTimers()
})

it('uncovers what there is of a slow page, and not a view in which there is nothing yet', async () => {
  vi.useFakeTimers()
  const isCovered = async (host: VueWrapper, after: number) => {
    await vi.advanceTimersByTimeAsync(after)
    return host.find('.cover').exists()
  }
  const slow = await open()
  slow.guest.emit('navigated', { url: 'https://a.example/x', inPage: false })
  expect([await isCovered(slow.host, 4900), await isCovered(slow.host, 200)]).toEqual([true, false])

  // The time runs from the opening, but uncovering also needs a navigation: after 20 silent
  // seconds the view is still covered, and once a page has arrived 600 ms are enough.
  const silent = await open()
  expect(await isCovered(silent.host, 20_000)).toBe(true)
  silent.guest.emit('navigated', { url: 'https://a.example/x', inPage: false })
  expect(await isCovered(silent.host, 600)).toBe(false)
  vi.useRealTimers()
})

it('registers for the windows that the page opens, again after a switch of tenant', async () => {
  useUserStore().update_userinfo({ userInfo: { tenant_id: 'home' } })
  const { guest } = await open({ windowOpenArgs: { component: 'webSide' } })
  guest.emit('domReady')
  // The second domReady must not register again, as the comparison also checks the number of
  // calls: one for each tenant. The switch registers without a further domReady.
  guest.emit('domReady')
  await flushPromises()
  useUserStore().update_userinfo({ userInfo: { tenant_id: 'other' } })
  await flushPromises()
  expect(asked('listen-window-open')).toMatchObject([
    { id: 1, tenantId: 'home', component: 'webSide', partition: 'persist:webview' },
    { id: 1, tenantId: 'other' },
  ])
})

it('loads only that page anew whose menu was opened last', async () => {
  const [first, second] = [await open(), await open()]
  const menu = { x: 1, y: 2, mediaType: 'none', linkUrl: '', imageUrl: '', selection: 'a', editable: false }
  for (const { guest } of [first, second]) guest.emit('contextMenu', menu)
  await flushPromises()
  // The message names no view, so both containers could take it for theirs; the one whose menu
  // came last has to be the only one to act.
  stage.message('deep-clear-cache')
  await vi.waitFor(() => expect(second.guest.loaded).toHaveLength(2))
  expect(first.guest.loaded).toHaveLength(1)
  expect(asked('open-context-menu')[1]).toMatchObject({ id: 2, canCopy: true, canPaste: false })
})

it('hands the page’s own messages on', async () => {
  const { host, guest } = await open()
  appConfig.dovHost = 'https://work.firm.example'
  const say = (type: string, frame?: string) =>
    guest.emit('message', 'ipc-message-from-webview', { type }, { frame, click: 0 })
  // A frame is heard only if its origin is that of the service; an opaque origin arrives as the
  // string null. Messages without a frame come from the page itself and pass, and the click
  // channel is not handed on at all.
  say('OF_A_FOREIGN_FRAME', 'https://evil.example')
  say('OF_A_SANDBOXED_FRAME', 'null')
  say('OF_A_FRAME', 'https://work.firm.example')
  say('SSO_LOGIN')
  guest.emit('message', 'webview-click')
  expect(host.emitted('message')).toEqual([[{ type: 'OF_A_FRAME' }], [{ type: 'SSO_LOGIN' }]])
})

it('answers the site that has asked, and no page that has taken its place', async () => {
  const { host, guest } = await open()
  const send = vi.fn<GuestView['send']>()
  Object.assign(guest.view, { url: 'https://asks.example:81/page', send })
  guest.emit('message', 'call-host-module', { module: 'get-locale', messageId: 'client' })
  guest.emit('message', 'call-host-module', { module: 'cmd', messageId: 'screen' })
  // The view moves on before either answer is sent. Both must go to the origin that was there when
  // the question came, including its port 81, so it has to be remembered with the message id.
  Object.assign(guest.view, { url: 'https://evil.example/' })
  await flushPromises()
  const { callbackValue } = host.vm as unknown as HostedPage
  callbackValue('screen', { result: new Uint8Array(1) })
  expect(send.mock.calls).toEqual(
    ['client', 'screen'].map(messageId => [
      // not by the page's own code, which would hear it whomever it is for
      'host-message',
      expect.objectContaining({ type: 'HOST_CALLBACK', messageId }),
      'https://asks.example:81',
    ]),
  )
})

it.each([
  ['call-host-module', { module: 'open-url', messageId: 'm', url: 'x' }, 2],
  ['call-host-module', { module: 'open-meeting', messageId: 'm', data: { joinUrl: 'x' } }, 2],
  ['call-host-module', { module: 'cmd', event: 'open-url', messageId: 'm', data: { url: 'x' } }, 2],
  ['ipc-message-from-webview', { type: 'previewFile', previewUrl: 'https://evil.example/' }, 2],
  // a button for all files
  ['ipc-message-from-webview', { type: 'fileDownload', fileKey: 'https://evil.example/a' }, 3],
])('puts one thing before the user for each click on a foreign page: %s %o', async (channel, wish, count) => {
  const { host, guest } = await open()
  const done = vi.fn(() => Promise.resolve())
  for (const name of ['handleWebWindowOpen', 'dispatchCallParams', 'handleHostedPageRequest'] as const) {
    pageActions[name].ownedBy(async () => done)
  }
  // Click 0 stands for no click and never passes. Of 5, 5 and 9, a repeated number counts once,
  // which gives 2; the file download may use the same click again, which gives 3.
  for (const click of [0, 5, 5, 0, 9]) guest.emit('message', channel, wish, { click })
  await flushPromises()
  // A wish ends either in one of the page actions or in an emitted cmd, so the two are added up.
  expect(done.mock.calls.length + (host.emitted('cmd')?.length ?? 0)).toBe(count)
})
