/*
 * Checks the page-side modules without a shell: fakes take the place of the channels, and what the
 * modules send is gathered in arrays and compared. For the command and data tests `line` is both
 * ends of one connection, `receive` speaking as the shell and `sent` holding what the page said.
 * The hosted-page tests pass recording callbacks instead. Each `setup` builds a fresh connection,
 * but `errors` is shared by the whole file, so a test that compares it has to empty it first.
 */
import path from 'node:path'
import { describe, expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import type { PageRuntime } from '#constant/pageRuntime'
import type { PageLogger } from '#preload/bridge'
import { createDataSync } from '#preload/dataSync'
import { createHostCommands } from '#preload/hostCommands'
import { isOwnMessage, localeOf, versionOf } from '#preload/hostMessages'
import type { LocalActions } from '#preload/localActionTypes'
import { createMessaging } from '#preload/messaging'
import { createOpenedWindows } from '#preload/openedWindows'
import { toLogRecord } from '#constant/logRecord'
import { createPaths } from '#preload/paths'
import { createRenderer } from '#preload/renderer'

type Listener = (...args: unknown[]) => void

/** The page's end of the line, with a test at the other end. */
function line() {
  // A set for each channel: a listener registered twice is held, and called, once.
  const listeners = new Map<string, Set<Listener>>()
  const sent: unknown[][] = []
  return {
    sent,
    // `void` drops the new length that `push` returns, so the fake answers nothing.
    send: (...message: unknown[]) => void sent.push(message),
    on(channel: string, listener: Listener) {
      const known = listeners.get(channel) ?? new Set()
      listeners.set(channel, known.add(listener))
      return () => void known.delete(listener)
    },
    // Runs the listeners at once, so a test can look at the effect on the next line. On a channel
    // without listeners the message is lost.
    receive: (channel: string, ...args: unknown[]) =>
      listeners.get(channel)?.forEach(listener => listener(...args)),
  }
}
const errors: unknown[][] = []
const logger = { error: (...values: unknown[]) => void errors.push(values) } as unknown as PageLogger

describe('commands and events', () => {
  const setup = () => {
    const shell = line()
    const localActions = {
      'path-join': ({ paths }) => paths.join('/'),
      'fs-readFileSync': () => {
        // A local action that fails by throwing; `cmdAsync` has to turn this into a reply with a
        // code instead of letting it through.
        throw new Error('ENOENT')
      },
    } as Partial<LocalActions> as LocalActions
    // Only `send` and `on` matter to the renderer; the test keeps `shell` to read `sent` and to
    // answer with `receive`.
    return { shell, renderer: createRenderer({ ...shell, localActions, logger }) }
  }

  it('runs page-local actions at once and sends the others', () => {
    const { shell, renderer } = setup()
    const joined = { action: 'path-join', data: { paths: ['a', 'b'] }, code: 0, result: 'a/b' }
    const callback = vi.fn()
    // Without waiting: the reply is both the return value and what the callback gets.
    expect(renderer.cmdAsync('path-join', { paths: ['a', 'b'] }, callback)).toEqual(joined)
    expect(callback).toHaveBeenCalledWith(joined)
    expect(renderer.cmdAsync('fs-readFileSync', { path: 'x' })).toMatchObject({
      code: 10003,
      error: 'ENOENT',
    })
    // Neither the action that worked nor the one that threw may reach the shell.
    expect(shell.sent).toEqual([])

    const first = vi.fn()
    const second = vi.fn()
    expect(renderer.cmdAsync('win-isFocused', undefined, first)).toBeUndefined()
    renderer.cmdAsync('win-isMaximized', undefined, second)
    const ids = shell.sent.map(([, request]) => (request as { id: string }).id)
    // Only the second command is answered, and twice. The id finds the right callback, whatever
    // the order of the replies, and is forgotten with the first one, so the counts are 0 and 1.
    shell.receive('asynchronous-reply', { action: 'win-isMaximized', id: ids[1], code: 0, result: false })
    shell.receive('asynchronous-reply', { action: 'win-isMaximized', id: ids[1], code: 0, result: false })
    expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1])
  })

  it('calls each handler once, and the others when one throws', () => {
    const { shell, renderer } = setup()
    // Subscribed before `good`, so that its throw comes first in the round and would keep `good`
    // from being called if it were not caught.
    const bad = vi.fn(() => {
      throw new Error('bad')
    })
    const good = vi.fn()
    renderer.subscribeEvent('app-before-quit', bad)
    renderer.subscribeEvent('app-before-quit', good)
    // The same handler again: it must neither be called twice nor send a second `event-subscribe`.
    renderer.subscribeEvent('app-before-quit', good)
    const actions = () => shell.sent.map(([, request]) => (request as { action: string }).action)
    expect(actions()).toEqual(['event-subscribe'])

    const emit = () =>
      shell.receive('asynchronous-reply', { action: 'emit', data: { event: 'app-before-quit', data: 1 } })
    emit()
    // The shell's other channel for events has no `emit` envelope: here `action` is itself the
    // event's name.
    shell.receive('main-process-messages', { action: 'app-before-quit', data: 2 })
    expect(good.mock.calls).toEqual([
      ['app-before-quit', 1],
      ['app-before-quit', 2],
    ])
    // `good` is still there, so the shell is not told yet.
    renderer.unSubscribeEvent('app-before-quit', bad)
    expect(actions()).toHaveLength(1)
    // Without a handler the whole event is dropped, and the shell hears of it. The `emit` after
    // this finds nobody, so `good` stays at two calls.
    renderer.unSubscribeEvent('app-before-quit')
    emit()
    expect(good).toHaveBeenCalledTimes(2)
    expect(actions()).toEqual(['event-subscribe', 'event-unsubscribe'])
  })
})

describe('data between pages', () => {
  // `kind` may join several browser types with `|`; `answers` holds the shell's reply for each
  // channel, and a channel without one answers undefined.
  const setup = (kind: number, answers: Record<string, (...args: never[]) => unknown> = {}) => {
    const shell = line()
    const sent: unknown[][] = []
    const invoke = async (channel: string, ...args: unknown[]) => answers[channel]?.(...(args as never[]))
    const sync = createDataSync(
      {
        // Page 1 is the main page, where `sendToMessager` is expected to deliver.
        browserInfo: () => ({ browserType: kind, mainWebContentsId: 1 }) as never,
        invoke: invoke as never,
        messaging: createMessaging(shell as unknown as PageRuntime),
        sendTo: (...message) => void sent.push(message),
      },
      logger,
    )
    return { shell, sent, sync }
  }

  it('keeps what comes before the first handler, and takes only what the kind accepts', () => {
    const { shell, sync } = setup(BrowserType.ImageWindow | BrowserType.BrelWindow)
    // Sixty messages come before there is a handler, and fifty are kept: 0 to 9 fall out, 10 to 59
    // are handed over in order. The handler throws at 10, the very first it gets, and must still
    // hear the others.
    for (let number = 0; number < 60; number++) shell.receive('dataSync.imageData', number)
    const heard: unknown[] = []
    sync.receive('dataSync.imageData', data => {
      heard.push(data)
      if (data === 10) throw new Error('bad')
    })
    expect(heard).toEqual(Array.from({ length: 50 }, (_, index) => index + 10))

    // Emptied in place, because `logger` pushes into this same array. What was logged before must
    // not count in the comparison below.
    errors.length = 0
    // These window kinds do not take this channel: the handler stays uncalled, `heard` keeps its
    // fifty entries, and a single error is logged.
    sync.receive('dataSync.todolistData', data => heard.push(data))
    shell.receive('dataSync.todolistData', { type: 'x' })
    expect(heard).toHaveLength(50)
    expect(errors).toEqual([['synchronizer 不接收该通道的数据', { channel: 'dataSync.todolistData' }]])
  })

  it('sends in order, also while the window is being made', async () => {
    // The first window takes 20 ms, the second none. If each message left as soon as its own
    // window was ready, 'second' would overtake 'first'.
    const waits = [20, 0]
    const { sent, sync } = setup(BrowserType.MessagerWindow, {
      'browser.createWindow': async () => {
        await new Promise(done => setTimeout(done, waits.shift()))
        return 9
      },
      'dataSync.getReceivers': () => [4, 5],
    })
    const pages = await Promise.all([
      sync.sendToPreview('dataSync.imageData', 'first'),
      sync.sendToPreview('dataSync.imageData', 'second'),
    ])
    await sync.send('dataSync.languages', { 你好: 'Hello' })
    sync.sendToMessager('dataSync.imageData', 'back')
    expect(pages).toEqual([9, 9])
    // The channel in the middle is skipped. 'first' and 'second' go to the created window 9, the
    // languages to both receivers 4 and 5, and 'back' to the main page 1.
    expect(sent.map(([page, , data]) => [page, data])).toEqual([
      [9, 'first'],
      [9, 'second'],
      [4, { 你好: 'Hello' }],
      [5, { 你好: 'Hello' }],
      [1, 'back'],
    ])
    // A channel that is not for data between pages is refused by a throw at once, not by a
    // rejected promise.
    expect(() => sync.sendTo(4, 'db.all' as never, 1 as never)).toThrow('参数错误')
  })
})

it('makes one log record of whatever it is given', () => {
  const loop: Record<string, unknown> = { name: 'loop' }
  loop.self = loop
  // Held twice but not in a circle: it has to be written out both times, where `loop` is cut off
  // with '[Circular]'.
  const shared = { id: 1 }
  const cases: [unknown[], object][] = [
    [['文本', 'more'], { message: '文本 more' }],
    [['文本', { a: 1 }], { message: '文本', extra: { a: 1 } }],
    [['文本', { a: 1 }, { b: 2 }], { message: '文本', extra: [{ a: 1 }, { b: 2 }] }],
    [[{ message: 'm', extra: new Error('why') }], { message: 'm', extra: { message: 'why' } }],
    [['loop', loop], { extra: { name: 'loop', self: '[Circular]' } }],
    [['twice', { one: shared, two: shared }], { extra: { one: { id: 1 }, two: { id: 1 } } }],
  ]
  // `toMatchObject` compares just the properties named in a case, so the last two cases say
  // nothing about `message`.
  for (const [[first, ...values], record] of cases) expect(toLogRecord(first, values)).toMatchObject(record)
  // An error among the values goes into the message with its stack, hence the line break after its
  // text.
  expect(toLogRecord('failed', [new Error('why')]).message).toMatch(/^failed Error: why\n/)
})

describe('paths', () => {
  // Relative and empty parts, climbing above the root, drives that change midway and a network
  // share. Each list runs under both systems, so Windows paths also meet the posix rules, where a
  // backslash is an ordinary character.
  const lists = [
    ['/a', 'b', '../c'],
    ['a', '', './b/', 'c.txt'],
    ['..', 'a', '..', '..', 'b'],
    ['/', '..', 'x'],
    ['a/b/../../..'],
    [''],
    ['/a/b/'],
    ['C:\\Users', 'me', '..\\you'],
    ['C:/Users/me', '/top'],
    ['D:\\x', 'C:\\y', 'z'],
    ['\\\\server\\share\\a', '..', '..', 'b'],
  ]
  it.each([
    ['linux', path.posix, '/home/me'],
    ['win32', path.win32, 'C:\\home\\me'],
  ] as const)('are worked out in the page as %s does it', (platform, system, folder) => {
    const paths = createPaths(platform, folder)
    for (const parts of lists) {
      // The parts stand on both sides so that a failure shows which list it was.
      expect([parts, paths.join(...parts)]).toEqual([parts, system.join(...parts)])
      // Node's `resolve` would start from the process's folder, so the page's folder goes in
      // front. On linux the third list climbs from '/home/me' to the root and ends as '/b'.
      expect([parts, paths.resolve(...parts)]).toEqual([parts, system.resolve(folder, ...parts)])
    }
  })
})

describe('hosted pages', () => {
  it('get each answer for their own command, once', async () => {
    const records: { module: string; messageId: string }[] = []
    const { members, settle } = createHostCommands((_channel, record) => void records.push(record as never))
    const exists = members.fs.existsSync('/a')
    const members_ = members.selectMember({ ids: [1], done: () => {}, deep: { go: () => {}, kept: 1 } })
    expect(records).toMatchObject([
      { module: 'fs-existsSync', path: '/a' },
      { module: 'select-member', data: { ids: [1], deep: { kept: 1 } } },
    ])
    // `toMatchObject` lets further keys pass, so the names are compared by themselves: the
    // function `done` must be gone from the record.
    expect(JSON.stringify(Object.keys((records[1] as never as { data: object }).data))).toBe('["ids","deep"]')
    // Answered in reverse order: `messageId` decides which promise is settled, and `isError` makes
    // it reject with the bare value.
    settle({ messageId: records[1]!.messageId, value: 'refused', isError: true })
    settle({ messageId: records[0]!.messageId, value: true })
    // A second answer to the same command changes nothing; `exists` stays true.
    settle({ messageId: records[0]!.messageId, value: false })
    expect(await exists).toBe(true)
    await expect(members_).rejects.toBe('refused')
  })

  it('read version and language from the user agent', () => {
    const agent = 'Mozilla/5.0 korvane/8.5.2 Safari/537.36 webviewLocale=en_US x'
    expect([versionOf(agent), localeOf(agent, 'webviewLocale')]).toEqual(['8.5.2', 'en_US'])
    expect([versionOf('none'), localeOf('none', 'locale')]).toEqual(['7.6.21', 'zh_CN'])
    expect([{ messageSource: 'korvanePreload' }, { type: 'x' }, null, 'text'].map(isOwnMessage)).toEqual([
      true,
      false,
      false,
      false,
    ])
  })

  it('work with a window that they opened before it is there', () => {
    // One list for all callbacks, so that the order between them can be compared too.
    const done: unknown[][] = []
    // Read through `lastClick` at each call, so the test can let a click happen later.
    let click = 0
    const windows = createOpenedWindows({
      ownId: 3,
      open: (url, target, features) => void done.push(['open', url, target, features]),
      snapshot: () => ({ token: 'x' }),
      post: (...message) => void done.push(['post', ...message]),
      ask: async (...request) => void done.push(request),
      lead: (...request) => void done.push(['lead', ...request]),
      disown: () => {},
      lastClick: () => click,
      leaveStorage: (...left) => void done.push(['storage', ...left]),
    })
    const opened = windows.open('/next', '_blank', 'width=300')
    opened.postMessage('early', 'https://a.example/page')
    opened.load('https://a.example/2')
    const features = done[0]?.[3] as string
    // The proxy id travels in the feature text; the test reads it from there to report the window
    // as the shell would.
    expect(features).toMatch(/^width=300,__korvaneProxyId=\d+_[a-z0-9]{9}$/)

    // Now the window has its id, 8, and what waited goes out in order: the message, with its
    // target cut down to the origin, then the load, then the storage.
    windows.opened({ url: '', proxyId: features.split('__korvaneProxyId=')[1], webContentsId: 8 })
    opened.postMessage('late')
    // No click yet, so this asks for nothing; the same call after `click = 1` gives the single
    // `browser.focusView`.
    opened.focus()
    click = 1
    opened.focus()
    opened.close()
    // Without a proxy id the source decides: 3 is this page, so window 9 gets the storage, while
    // window 10 came from page 4 and gets none.
    windows.opened({ url: '', webContentsId: 9, sourceWebContentsId: 3 })
    windows.opened({ url: '', webContentsId: 10, sourceWebContentsId: 4 })
    expect(done.slice(1)).toEqual([
      ['post', 8, 'early', 'https://a.example'],
      ['lead', 8, 'https://a.example/2'],
      ['storage', 8, { token: 'x' }],
      ['post', 8, 'late', '*'],
      ['browser.focusView', 8],
      ['browser.closeView', 8],
      ['storage', 9, { token: 'x' }],
    ])
  })
})
