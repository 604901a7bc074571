/*
 * Runs useDownloads against a fake shell, fake timers and the page's localStorage. Each open()
 * stands for one browser window, in an effect scope of its own, so two calls give two windows over
 * one store. Tests push reports in with shell.message, read what was asked of the shell with
 * asked(), and compare the window's own list with what stored() finds under the member's key. The
 * variables known, missing and isOpened decide the shell's answers, and beforeEach sets them anew.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, nextTick } from 'vue'
import type { DownloadRecord } from '#common/browserDownloads'
import { fakeShell } from '#common/testing/fakeShell'
import type { DownloadItem } from '#constant/records'
import { connectStore, useUserStore } from '#web/base'
import { useDownloads } from './useDownloads'

/**
 * Must equal what ownKey() builds for the member whom beforeEach signs in.
 */
const key = 'korvane:browser:downloads:1001'
/**
 * Every view that the fake shell creates gets this id, so the panel and the notices share it.
 */
const panelId = 40

const item = (id: string, more: Partial<DownloadItem> = {}): DownloadItem => ({
  id,
  name: `${id}.pdf`,
  url: `https://a.example/${id}`,
  state: 'progressing',
  time: 1000,
  total: 100,
  received: 10,
  mime: 'application/pdf',
  savePath: `/downloads/${id}.pdf`,
  ...more,
})
/**
 * Reads localStorage directly, past the window's ref, so that a missing write shows.
 */
const stored = () => JSON.parse(localStorage.getItem(key) ?? '[]') as DownloadRecord[]
const idsOf = (list: readonly DownloadRecord[]) => list.map(({ id }) => id)

/**
 * ownKey() asks for the member on each call, so a window that is already open changes its key too.
 */
const signIn = (member_id: string) => useUserStore().update_userinfo({ userInfo: { member_id } })

let shell: ReturnType<typeof fakeShell>
let ends: (() => void)[]
/** What the shell knows. */
let known: DownloadItem[]
/**
 * Save paths of files that are gone: the check for existence denies them, and opening them fails
 * with `missing`.
 */
let missing: string[]
/** Whether a program opens files of their kind. */
let isOpened: boolean

/** A browser window's page, with the store that all of them share. */
function open() {
  // useDownloads registers clean-up with onScopeDispose, which needs an active scope. Stopping it
  // stands for the window closing.
  const scope = effectScope()
  const openBehind = vi.fn()
  // With no current tab, redownload goes by way of openBehind.
  const downloads = scope.run(() =>
    useDownloads({ currentTab: () => undefined, returnToTab() {}, openBehind }),
  )!
  ends.push(() => scope.stop())
  return { ...downloads, openBehind }
}
/**
 * The arguments of each call under that name, in order. Messages to a page are listed by their
 * channel, so an entry of browser.miniApp is [view, route, props].
 */
const asked = (name: string) => shell.calls.filter(call => call.name === name).map(({ args }) => args)

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  connectStore()
  localStorage.clear()
  ends = []
  known = []
  signIn('1001')
  missing = []
  isOpened = true
  // The answers read the variables when they are called, so a test may assign known, missing or
  // isOpened later on.
  shell = fakeShell({
    'browser.createView': () => panelId,
    'browser.closeView': () => {},
    'browser.getDownloads': ids => known.filter(({ id }) => ids.includes(id)),
    'browser.checkDownloadFilesExist': (paths = []) =>
      Object.fromEntries(paths.map(path => [path, !missing.includes(path)])),
    'browser.openDownloadedFile': path =>
      missing.includes(path) ? { ok: false, missing: true } : { ok: isOpened },
    'browser.markRedownload': () => {},
    'browser.copyText': () => {},
  })
  vi.stubGlobal('korvane', shell.korvane)
  vi.stubGlobal('renderer', shell.renderer)
})
afterEach(() => {
  // Comes before the globals are unstubbed: a scope that ends with its panel open still asks the
  // shell to close the view.
  ends.forEach(end => end())
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('lists the newest first, and keeps what has ended at once', async () => {
  const window = open()
  shell.message('browser.download.updated', item('a'))
  shell.message('browser.download.updated', item('b'))
  shell.message('browser.download.updated', item('a', { received: 50 }))
  shell.message('browser.download.done', item('c', { state: 'completed', received: 99 }))
  expect(idsOf(window.downloads.value)).toEqual(['c', 'b', 'a'])
  expect(window.hasUnseenDownload.value).toBe(true)
  // No timer has run, so the end of a download was written directly. Its 99 of 100 received bytes
  // became 100, and `exists` is not among the stored fields.
  expect(stored()[0]).toEqual(item('c', { state: 'completed', received: 100 }))
  expect(stored()[2]).toMatchObject({ id: 'a', received: 50 })

  // The list holds 200, so 200 new records at the front push out c, b and a.
  for (let number = 0; number < 200; number++) {
    shell.message('browser.download.done', item(`n${number}`, { state: 'completed' }))
  }
  expect(window.downloads.value).toHaveLength(200)
  expect(idsOf(stored())).not.toContain('c')
})

it('never shows a running download again that the user took from the list', async () => {
  const window = open()
  shell.message('browser.download.updated', item('a'))
  shell.message('browser.download.updated', item('b'))
  shell.message('browser.download.action', { type: 'remove', id: 'a' })
  shell.message('browser.download.action', { type: 'clear' })
  for (const id of ['a', 'b']) {
    // Removing a record does not stop its download, so reports keep coming. Both kinds must be
    // dropped by their id.
    shell.message('browser.download.updated', item(id, { received: 20 }))
    shell.message('browser.download.done', item(id, { state: 'completed' }))
  }
  // Longer than the pause between writes, so that a write still waiting from the first reports
  // would show here.
  await vi.advanceTimersByTimeAsync(1000)
  expect([window.downloads.value, stored(), window.hasUnseenDownload.value]).toEqual([[], [], false])
})

it('learns of the shell how downloads went on whose window has closed', async () => {
  localStorage.setItem(key, JSON.stringify([item('runs'), item('ended'), item('of an earlier run')]))
  // The third id is unknown to the shell, which makes it interrupted. The first still runs and
  // stays as it was.
  known = [item('runs'), item('ended', { state: 'completed', savePath: '/elsewhere/ended.pdf' })]
  const window = open()
  await vi.advanceTimersByTimeAsync(0)
  const states = (list: DownloadRecord[]) => list.map(({ state }) => state)
  expect(states(window.downloads.value)).toEqual(['progressing', 'completed', 'interrupted'])
  expect(stored()[1]).toMatchObject({ state: 'completed', received: 100, savePath: '/elsewhere/ended.pdf' })
  // Valid JSON that is no array must read as an empty list and not throw.
  localStorage.setItem(key, '{"not":"a list"}')
  expect(open().downloads.value).toEqual([])
})

it('shows nobody what another member has downloaded', () => {
  const list = () => idsOf(open().downloads.value)
  const shared = (id: string) => localStorage.setItem('korvane:browser:downloads', JSON.stringify([item(id)]))
  shared('of the only member')
  expect(list()).toEqual(['of the only member'])
  signIn('2001')
  expect(list()).toEqual([])
  // With two members known, nobody can tell whose the shared list is, so it is dropped and not
  // adopted.
  localStorage.setItem('SYSTEM_SETTINGS', '{"1001":{},"2001":{}}')
  shared('of one of them')
  expect(list()).toEqual([])
  signIn('1001')
  expect(list()).toEqual(['of the only member'])
  // The shared list goes in either case, adopted or not.
  expect(localStorage.getItem('korvane:browser:downloads')).toBeNull()
})

it('keeps the downloads of two windows in one list', async () => {
  // Each hears what the shell tells it, not the other.
  const [first, second] = [open(), open()]
  first.recordDownloadDone(item('a', { state: 'completed', time: 1 }))
  second.recordDownloadDone(item('b', { state: 'completed', time: 2 }))
  first.recordDownloadDone(item('c', { state: 'completed', time: 3 }))
  // The first window never heard of b. It took it from the store while writing c, and the merged
  // list is sorted by time: 3, 2, 1.
  expect(idsOf(stored())).toEqual(['c', 'b', 'a'])

  const before = localStorage.getItem(key)
  second.onPanelAction({ type: 'remove', id: 'a' })
  // Browsers send the storage event only to other documents, and here both windows live in one, so
  // it is made by hand with the three fields that the listener reads.
  const event = { key, oldValue: before, newValue: localStorage.getItem(key) }
  dispatchEvent(Object.assign(new Event('storage'), event))
  first.recordDownloadProgress(item('d', { time: 4 }))
  await vi.advanceTimersByTimeAsync(500)
  // a was the first window's own record. Had it missed the event, this write would have put a
  // back.
  expect(idsOf(stored())).toEqual(['d', 'c', 'b'])
  expect(idsOf(first.downloads.value)).toEqual(['d', 'c', 'b'])
})

it('tells the panel when its page has loaded, and gives up one that does not', async () => {
  missing = ['/downloads/a.pdf']
  const window = open()
  shell.message('browser.download.done', item('a', { state: 'completed' }))
  window.toggleDownloadPanel()
  await vi.advanceTimersByTimeAsync(500)
  // A second press while the panel is still opening must neither close it nor create another view.
  window.toggleDownloadPanel()
  expect(asked('browser.miniApp')).toEqual([])
  shell.message('did-finish-load', { webContentsId: panelId, url: '' })
  await vi.advanceTimersByTimeAsync(0)
  // The props are read after the load, so they already hold the answer that a's file is missing.
  const [, route, props] = asked('browser.miniApp')[0]!
  expect([route, props]).toMatchObject([
    'DownloadPanel',
    { host: 1, downloads: [{ id: 'a', exists: false }] },
  ])
  expect([window.downloadPanelOpen.value, window.hasUnseenDownload.value]).toEqual([true, false])

  // Lets any throttled message go out first, so that the count below starts from rest.
  await vi.advanceTimersByTimeAsync(1000)
  const told = asked('browser.miniApp').length
  for (let received = 1; received < 9; received++) {
    shell.message('browser.download.updated', item('b', { received }))
    // Vue gathers changes within a tick. Waiting for each makes the watcher run eight times, so
    // that it is the throttle that is tested.
    await nextTick()
  }
  await vi.advanceTimersByTimeAsync(1000)
  expect(asked('browser.miniApp').length - told).toBeLessThan(4)
  // Throttling may skip states in between, but the last one, 8, has to arrive.
  expect(asked('browser.miniApp').at(-1)![2]).toMatchObject({
    downloads: [{ id: 'b', received: 8 }, { id: 'a' }],
  })

  // The press on the button closes the panel, and its click must not open it again.
  window.maybeCloseDownloadPanel({ target: document.body })
  window.toggleDownloadPanel()
  expect([window.downloadPanelOpen.value, asked('browser.closeView')]).toEqual([false, [[panelId]]])
  // whatever becomes of the computer's clock
  vi.setSystemTime(Date.now() - 3_600_000)
  // Exactly the pause after which a press opens the panel again; the bound itself counts.
  await vi.advanceTimersByTimeAsync(250)
  window.toggleDownloadPanel()
  // No load is reported this time, so openOverlay gives up after ten seconds and closes the view
  // it had created.
  await vi.advanceTimersByTimeAsync(10_000)
  expect([window.downloadPanelOpen.value, asked('browser.closeView')]).toEqual([
    false,
    [[panelId], [panelId]],
  ])
  // One view for each real opening; the click right after the closing created none.
  expect(asked('browser.createView')).toHaveLength(2)
})

it('says that a file does not open or is gone, and loads it again to its place', async () => {
  const window = open()
  shell.message('browser.download.done', item('a', { state: 'completed' }))
  const noticeAfter = async (type: string) => {
    shell.message('browser.download.action', { type, id: 'a' })
    await vi.advanceTimersByTimeAsync(0)
    // The notice is an overlay too, and gets its text only once its page has loaded.
    shell.message('did-finish-load', { webContentsId: panelId, url: '' })
    await vi.advanceTimersByTimeAsync(0)
    return asked('browser.miniApp').at(-1)
  }
  const failure = (message: string) => [panelId, 'toast', { type: 'fail', message }]
  isOpened = false
  expect(await noticeAfter('open')).toEqual(failure('文件无法打开，可能没有安装对应的程序'))
  expect(window.downloads.value[0]?.exists).toBe(true)
  // Holds only while no earlier test here shows a notice: the last one is remembered in the
  // module, beyond a single test.
  expect(asked('browser.closeView')).toEqual([])
  missing = ['/downloads/a.pdf']
  expect(await noticeAfter('open')).toEqual(failure('文件已被移除或损坏'))
  expect(window.downloads.value[0]?.exists).toBe(false)
  expect(await noticeAfter('copy')).toEqual([panelId, 'toast', { message: '链接已复制' }])
  // Two would lie over each other.
  expect(asked('browser.closeView')).toEqual([[panelId], [panelId]])

  shell.message('browser.download.action', { type: 'redownload', id: 'a' })
  await vi.advanceTimersByTimeAsync(0)
  const { url, savePath } = item('a')
  expect(asked('browser.markRedownload')).toEqual([[{ url, savePath }]])
  expect(window.openBehind).toHaveBeenCalledWith(url)
})
