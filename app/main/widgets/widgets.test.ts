/*
 * Plays the widget messages through a whole shell that records its windows, pages and messages,
 * then looks at the windows made, the calls on their pages and the saved preference file. Each
 * test starts with a new folder, member 7 in spaces A and B, and a main window, so made[0] is the
 * main window and widgets follow. Some messages are answered before their work is done, so
 * expectations often wait with vi.waitFor.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { wholeShell } from '#main/testing/wholeShell'
import { stripTypeReloadParam, withRefreshCacheBust } from '#main/widgets/addresses'

/**
 * This address has the client's own scheme, which does not count as a page address in a refresh.
 * The next one carries a t mark and the schedule's path, which the reload test needs.
 */
const todo = { id: 'widget.todo.list', url: 'isolated-app://client/browser.html#/todolist' }
const day = { id: 'widget.schedule.day', url: 'https://a.example/widgets-day?t=1' }

let client: ReturnType<typeof wholeShell>
let userData: string
beforeEach(async () => {
  userData = mkdtempSync(join(tmpdir(), 'widgets-'))
  client = wholeShell(userData, { x: 0, y: 0, width: 1920, height: 1040 })
  Object.assign(client.shell.ctx, {
    userInfo: { member_id: '7' },
    tenantId: 'A',
    spaceList: { array: [{ tenantId: 'A' }, { tenantId: 'B' }] },
  })
  await client.shell.windowManager.create(BrowserType.MessagerWindow)
})

const main = () => client.played.made[0]!.played
const ask = (channel: string, data?: object) => client.played.ipc.invoke(main(), channel, data)
const open = () => client.shell.windowManager.get(BrowserType.WidgetWindow)
const windowOf = ({ id }: { id: string }) => {
  const native = open().find(({ bzid }) => bzid === id)!.nativeWindow
  return client.played.made.find(({ id: made }) => made === native.id)!
}
/**
 * A widget's page may lie in a view over its window; without one the window's own page is meant.
 */
const pageOf = (widget: { id: string }) => windowOf(widget).playedViews[0] ?? windowOf(widget).played
const loads = (widget: { id: string }) =>
  pageOf(widget)
    .calls.filter(({ name }) => name === 'load')
    .map(({ args }) => args[0])
const saved = () => JSON.parse(readFileSync(join(userData, 'Preferences_Widget'), 'utf8')) as object
/**
 * Answers for the main page at once; otherwise closing waits out its full second.
 */
const answerSync = () => {
  const send = main().send.bind(main())
  main().send = (channel, ...args) => {
    send(channel, ...args)
    if (channel === 'widget.syncState') void client.played.ipc.send(main(), 'widget.syncStateClose')
  }
}

it('opens what the user has put on his desktop, in whatever space, until he takes it off', async () => {
  answerSync()
  const pages = await ask('widget.create', todo)
  await ask('widget.create', { ...day, x: 5, y: 6, width: 300, height: 200 })
  expect(pages).toEqual({ [todo.url]: pageOf(todo).id })
  const list = [
    { ...todo, enabled: true },
    { ...day, x: 5, y: 6, width: 300, height: 200, enabled: true },
  ]
  expect(saved()).toEqual({ '7-A': list, '7-B': list })
  // No place was asked for, so the window stands 20 from the right and top edges: 1920 - 344 - 20
  // = 1556.
  expect(windowOf(todo)).toMatchObject({
    bounds: { x: 1920 - 344 - 20, y: 20, width: 344, height: 354 },
    options: { taskbar: false, resizable: false, maxSize: { width: 344, height: 354 } },
  })
  expect(windowOf(day).bounds).toEqual({ x: 5, y: 6, width: 300, height: 200 })

  // The next menu is answered with remove, so the right click takes the widget off in both spaces.
  windowOf(day).chosen = 'remove'
  pageOf(day).emit('contextMenu', { x: 1, y: 1 })
  await vi.waitFor(() => expect(saved()).toMatchObject({ '7-B': [{ enabled: true }, { enabled: false }] }))
  await vi.waitFor(() => expect(main().sent).toContainEqual(['widget.syncState', day.id]))

  for (const window of open()) window.close()
  Object.assign(client.shell.ctx, { tenantId: 'B' })
  expect(Object.keys((await ask('widget.create')) as object)).toEqual([todo.url])

  // gone from the desktop by another way, and still on in the lists
  for (const window of open()) window.close()
  await ask('widget.close', { id: todo.id })
  await vi.waitFor(() => expect(saved()).toMatchObject({ '7-A': [{ enabled: false }, {}] }))
  expect(await ask('widget.create')).toEqual({})
})

it('leaves nothing on the desktop of somebody who signs out meanwhile', async () => {
  const { windows } = client.played.runtime
  const create = windows.create.bind(windows)
  // The sign-out falls between the check before opening and the one after it, so only the later
  // check can close the window.
  windows.create = async (...request) => {
    Object.assign(client.shell.ctx, { userInfo: null })
    return create(...request)
  }
  expect(await ask('widget.create', todo)).toEqual({})
  expect(open()).toEqual([])
})

it('loads a widget anew with the log-ins of the main window, and leads a lost one back', async () => {
  await ask('widget.create', day)
  const page = pageOf(day)
  expect(loads(day)).toEqual([day.url])
  client.played.session('').jar = [{ name: 'token', value: '2', domain: 'a.example' }]
  const refresh = (ids?: object) => client.played.ipc.send(main(), 'widget.refresh', ids)
  page.url = day.url
  // This request names no open widget and the next, being empty, means all, so exactly one reload
  // is expected.
  await refresh({ ids: ['other'] })
  await refresh([])
  await vi.waitFor(() =>
    expect(page.calls.filter(({ name }) => name === 'reload')).toEqual([
      { name: 'reload', args: [{ ignoreCache: true }] },
    ]),
  )
  expect(page.session.jar).toMatchObject([{ name: 'token', value: '2' }])

  // An error address is not reloaded but left for the known one, with t=1 renewed to 13 digits of
  // milliseconds.
  page.url = 'https://a.example/commonErrorPage?errorCode=3'
  await refresh()
  await vi.waitFor(() => expect(loads(day).at(-1)).toMatch(/^https:\/\/a\.example\/widgets-day\?t=\d{13}$/))

  const url = 'https://a.example/widgets-day?type=reload&x=1'
  page.emit('navigated', { url, inPage: true })
  page.emit('navigated', { url, inPage: true })
  // The first two loads were the opening and the way back. Two navigations add only one, as the
  // second comes while the first is being handled.
  await vi.waitFor(() => expect(loads(day).slice(2)).toEqual(['https://a.example/widgets-day?x=1']))

  const addresses = [{ id: day.id, url: 'https://a.example/en' }]
  await client.played.ipc.send(main(), 'widget.changeLanguages', addresses)
  await vi.waitFor(() => expect(saved()).toMatchObject({ '7-A': [{ url: 'https://a.example/en' }] }))
  expect(loads(day).at(-1)).toBe('https://a.example/en')
})

it('is not loaded anew while it is being made', async () => {
  const opening = ask('widget.create', day)
  await vi.waitFor(() => expect(open()).toHaveLength(1))
  // The window is there but its opening still holds the turn, so the refresh runs after it and
  // must not touch the window's own page.
  await client.played.ipc.send(main(), 'widget.refresh')
  await opening
  const own = client.played.made[1]!.played.calls.map(({ name }) => name)
  expect(own.filter(name => ['load', 'reload'].includes(name))).toEqual([])
})

it('moves with the pointer and keeps its size; other windows do not', async () => {
  await ask('widget.create', day)
  const before = { ...windowOf(day).bounds }
  // Rounding makes -10.4 a move of 10 to the left; the text in the next message is dropped.
  await client.played.ipc.send(pageOf(day), 'widget.dragMove', { moveX: -10.4, moveY: 3 })
  await client.played.ipc.send(pageOf(day), 'widget.dragMove', { moveX: 'x' })
  expect(windowOf(day).bounds).toEqual({ ...before, x: before.x - 10, y: before.y + 3 })
  const place = { ...client.played.made[0]!.bounds }
  // The main page belongs to no widget window, so the message finds nothing to move.
  await client.played.ipc.send(main(), 'widget.dragMove', { moveX: 5, moveY: 5 })
  expect(client.played.made[0]!.bounds).toEqual(place)
})

// The wish stands first, in the middle, alone before a hash and inside the hash; the neighbours
// keep their ? and &.
it.each([
  ['https://a/widgets-day?type=reload&x=1', 'https://a/widgets-day?x=1'],
  ['https://a/widgets-day?x=1&type=reload&y=2', 'https://a/widgets-day?x=1&y=2'],
  ['https://a/widgets-day?type=reload#day', 'https://a/widgets-day#day'],
  ['https://a/#/widgets-day?type=reload', 'https://a/#/widgets-day'],
])('takes the wish for a reload out of %s', (given, expected) => {
  expect(stripTypeReloadParam(given)).toBe(expected)
})

it('renews the marks of an address that has them', () => {
  expect(withRefreshCacheBust('https://a/?t=1&x=2', 9)).toBe('https://a/?t=9&x=2')
  expect(withRefreshCacheBust('no address', 9)).toBe('no address')
})
