/*
 * Drives the web dialog from its opening to its closing, with fake guests in place of real web
 * views. Each guest records what it is told to load or run, and a test speaks for the page through
 * `say`, `ready` and `show`. The set-up renews the document, the stores and the list of guests
 * before every test. Openings go through `open`, which lets pending promises settle so that
 * expectations can follow directly.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { beforeEach, expect, it, vi } from 'vitest'
import type { GuestEvents, GuestView } from '#constant/pageRuntime'
import type { HostedPage, MemberPickerResult, WebDialogOptions } from '#common/hostedPages'
import { appConfig } from '#common/appConfig'
import { fakeShell } from '#common/testing/fakeShell'
import { createTestCache } from '#im/cache/testing/testCache'
import { setLaunchApp } from '#web/base/launch'
import { openWebDialog, prepareWebDialog } from './openWebDialog'

/**
 * The page's side of a dialog: `loaded` keeps addresses in the order of loading, and `posted`
 * keeps the scripts given to `evaluate`, not messages.
 */
interface Guest {
  url: string
  loaded: string[]
  posted: string[]
  say: (record: object, channel?: string) => void
  ready: () => void
  focus: () => void
  /** Another page has come to it. */
  show: (url: string) => void
}
/**
 * In order of creation, so the first belongs to the dialog that is shown again and again.
 */
const guests: Guest[] = []

beforeEach(async () => {
  document.body.innerHTML = '<div class="KW-container"></div>'
  guests.length = 0
  setActivePinia(createPinia())
  createTestCache({ database: { digest: { getGroupList: async () => [] } } })
  // useWebDialog calls useRouter, so the app needs a router installed; the memory history leaves
  // the document's own address alone.
  setLaunchApp(
    createApp({}).use(
      createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] }),
    ),
  )
  const nothing = async () => {}
  const { korvane } = fakeShell({ 'sync-cookies-to-partition': nothing, 'listen-window-open': nothing })
  const createGuest = () => {
    // Holds one listener for an event; a later registration replaces the earlier one.
    const listeners: Partial<Record<keyof GuestEvents, (...values: unknown[]) => void>> = {}
    const guest: Guest = {
      url: 'https://a.example/',
      loaded: [],
      posted: [],
      say: (record, channel = 'ipc-message-from-webview') => listeners.message?.(channel, record),
      ready: () => listeners.domReady?.(),
      focus: vi.fn<() => void>(),
      // The address changes before the listener runs, so whoever reads it in answer to the event
      // sees the new page.
      show(url) {
        guest.url = url
        listeners.navigated?.({ url, inPage: false })
      },
    }
    guests.push(guest)
    return {
      element: document.createElement('div'),
      id: Promise.resolve(guests.length),
      // A getter, because `show` changes the address later; a plain property would keep the first
      // one and the checks of trust would never see a move.
      get url() {
        return guest.url
      },
      on: (event: keyof GuestEvents, listener: () => void) => void (listeners[event] = listener),
      // Loading is only noted. The guest's address stays as it was until a test calls `show`.
      load: (url: string) => void guest.loaded.push(url),
      evaluate: async (script: string) => void guest.posted.push(script),
      send() {},
      insertStyle: async () => {},
      focus: guest.focus,
    } as unknown as GuestView
  }
  Object.assign(globalThis, { korvane: { ...korvane, createGuest } })
  // Vitest runs a function returned from beforeEach after the test, so promises still pending
  // settle before the next set-up.
  return flushPromises
})

async function open(options: WebDialogOptions) {
  const dialog = await openWebDialog(options)
  await flushPromises()
  return dialog
}
/**
 * Lists the dialogs in document order: a hidden one stays in the list as 'hidden', while one taken
 * away is missing from it.
 */
const layers = () =>
  [...document.querySelectorAll<HTMLElement>('.common-dialog')].map(({ style }) =>
    style.display === 'none' ? 'hidden' : Number(style.zIndex),
  )

it('shows one dialog again and again, and further ones above it while it is open', async () => {
  const first = await open({ url: 'https://a.example/1' })
  const second = await open({ url: 'https://a.example/2' })
  expect(layers()).toEqual([10000, 10001])
  second.close()
  expect(layers()).toEqual([10000])
  const own = await open({ url: 'https://a.example/3', partition: 'persist:own' })
  first.close()
  await flushPromises()
  expect(layers()).toEqual(['hidden', 10001])
  // The shared dialog is free again and is reused, but has to stand above the one at 10001, hence
  // 10002. Its guest went to about:blank when it was hidden.
  await open({ url: 'https://a.example/4' })
  expect([layers(), guests[0]!.loaded]).toEqual([
    [10002, 10001],
    ['https://a.example/1', 'about:blank', 'https://a.example/4'],
  ])
  // Its opener is done with it; it belongs to somebody else now.
  first.close()
  // This one has a partition of its own and is taken away, not hidden. The shared one still
  // stands, which shows that the late close above did nothing.
  own.close()
  expect(layers()).toEqual([10002])
})

it('stands ready unseen before its first opening, and again after a sign-out', async () => {
  prepareWebDialog()
  // The second call must find the dialog of the first: one guest, not two.
  prepareWebDialog()
  await flushPromises()
  expect([layers(), guests.length]).toEqual([['hidden'], 1])
  await open({ url: 'https://a.example/' })
  expect([layers(), guests.length]).toEqual([[10000], 1])
})

it('gives the focus to the picker once it is there, unless a message for the members was begun', async () => {
  await open({ url: 'https://a.example/', resourceType: 'selectMembers', showMessage: true })
  guests[0]!.ready()
  // The field is focused but still empty, so it is the focus alone that keeps the second `ready`
  // from taking it away.
  document.querySelector<HTMLElement>('.message')!.focus()
  guests[0]!.ready()
  expect(guests[0]!.focus).toHaveBeenCalledOnce()
})

it('names the site of a page that is none of the service’s', async () => {
  appConfig.dovHost = 'https://work.firm.example'
  await open({ url: 'https://evil.example/', title: '重新登录' })
  const head = async (url: string) => {
    guests[0]!.show(url)
    await flushPromises()
    return document.querySelector<HTMLElement>('.common-dialog .head')?.textContent.trim()
  }
  // A page of the service gets no header here, as the options do not ask for one.
  expect(await head('https://work.firm.example/form')).toBeUndefined()
  // The host merely begins like the service's own. It is named in full, with its port.
  expect(await head('https://work.firm.example.evil.example:81/')).toBe(
    '重新登录来自外部网站 work.firm.example.evil.example:81',
  )
  // A data address has an empty host, so its protocol is named instead.
  expect(await head('data:text/html,form')).toContain('来自外部网站 data:')
})

it('hands what the page says to the opener, and closes when it is done', async () => {
  const callback = vi.fn<NonNullable<WebDialogOptions['callback']>>()
  const onClose = vi.fn<() => void>()
  const postMessage = vi.fn<HostedPage['postMessage']>()
  const options = {
    url: 'https://a.example/',
    callback,
    onClose,
    fromWebview: { postMessage } as unknown as HostedPage,
  }
  await open(options)
  // The type is trimmed before it is looked up, so this one reaches the callback.
  guests[0]!.say({ type: ' onLoad ' })
  // Every object inherits toString, but only the handlers' own keys count, so the callback stays
  // at one call.
  guests[0]!.say({ type: 'toString' })
  expect([callback.mock.calls.length, onClose.mock.calls.length]).toEqual([1, 0])
  // Goes to the callback with its data and closes the dialog. Nothing is posted to the opening
  // page, which the count of one further down confirms.
  guests[0]!.say({ type: 'confirm', data: 5 })
  expect(callback).toHaveBeenLastCalledWith({ type: 'confirm', data: 5 }, expect.anything())
  expect(onClose).toHaveBeenCalledOnce()

  await open(options)
  guests[0]!.say({ type: 'close', data: { picked: 1 } })
  expect(postMessage).toHaveBeenCalledExactlyOnceWith({ picked: 1 })
  await open({ ...options, maskClose: false })
  // With maskClose false the click closes nothing: onClose stays at two calls, one from 'confirm'
  // and one from 'close'.
  document.querySelector<HTMLElement>('.common-dialog .backdrop')!.click()
  expect(onClose).toHaveBeenCalledTimes(2)
})

it('lets nobody but the picker that is shown choose in the user’s name', async () => {
  appConfig.dovHost = 'https://work.firm.example'
  const onConfirm = vi.fn<(result: MemberPickerResult) => void>()
  const onSearch = vi.fn<() => void>()
  const domainUrl = 'https://evil.example'
  const call = (callbackKey: string) => {
    const data = { callbackKey, args: [{ members: [{ id: '1002' }] }] }
    guests[0]!.say({ type: 'selectMembersInvokeHostCallback', data })
  }
  // onConfirm comes last because it closes the dialog, and a dialog that is not visible ignores
  // messages.
  const callAll = () => ['onSearch', 'onConfirm'].forEach(call)
  // The order matters: the page must stand on the service's host before it reports that it has
  // loaded, or the picker is not started and the callbacks stay unconnected.
  const openPicker = async () => {
    const dialog = await open({ resourceType: 'selectMembers', meta: { onConfirm, onSearch, domainUrl } })
    guests[0]!.show('https://work.firm.example/picker')
    guests[0]!.say({ module: 'web-loaded' }, 'call-host-module')
    await flushPromises()
    return dialog
  }

  const cancelled = await openPicker()
  // The picker was started properly, but its guest has moved elsewhere since, so both calls are
  // refused.
  guests[0]!.show('https://evil.example/')
  callAll()
  cancelled.close()
  // With '' the dialog is no picker, whatever page it shows. With 'selectMembers' the page becomes
  // the right one but never reports loading, so the callbacks of the opening before must not
  // answer.
  for (const resourceType of ['', 'selectMembers'] as const) {
    const foreign = await open({ url: 'https://evil.example/', resourceType })
    callAll()
    guests[0]!.show('https://work.firm.example/picker')
    callAll()
    foreign.close()
  }
  expect([onSearch, onConfirm].flatMap(({ mock }) => mock.calls)).toEqual([])

  await openPicker()
  // it sends the session where it asks for people
  expect(guests[0]!.posted.at(-1)).not.toContain(domainUrl)
  // Now the type, the page and the start all agree, so both calls get through. The result gains
  // the text of the message field, which is empty here.
  callAll()
  expect(onSearch).toHaveBeenCalledOnce()
  expect(onConfirm).toHaveBeenCalledExactlyOnceWith({ members: [{ id: '1002' }], messageText: '' })
})
