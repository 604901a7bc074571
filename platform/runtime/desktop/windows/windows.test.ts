/*
 * Checks the Windows side of the desktop without touching the real system: pure functions are
 * compared with worked values, and everything that needs the host runs against a `PlayedHost`,
 * whose handlers record requests or throw in place of Windows. The tests that open a whole desktop
 * or a `Host` close it at their end. One test does start real Node processes, to follow a link
 * through the written start script, and the last ones cover the case where PowerShell cannot
 * serve.
 */
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, it, test, vi } from 'vitest'
import { Host } from '#runtime/desktop/host/host'
import { parseKeys } from '#runtime/desktop/keys'
import { openWindowsDesktop } from '#runtime/desktop/windows'
import { commandLine } from '#runtime/desktop/windows/application'
import { createDialogs, filterOf } from '#runtime/desktop/windows/dialogs'
import { layoutOf, type PixelDisplay } from '#runtime/desktop/windows/displays'
import { fromHtmlFormat, toHtmlFormat } from '#runtime/desktop/windows/htmlFormat'
import { decodeAnswer, parseValues } from '#runtime/desktop/windows/registryTool'
import { toHotKey } from '#runtime/desktop/windows/shortcuts'
import { signatureIn } from '#runtime/desktop/windows/signature'
import { createWindows } from '#runtime/desktop/windows/windows'
import { PlayedHost } from '#runtime/testing/playedHost'

// The last test has no PowerShell to ask for displays and gets this one instead: 2560 × 1600
// pixels at scale 2, which it expects as 1280 × 800.
vi.mock('node-screenshots', () => {
  const values = { x: 0, y: 0, width: 2560, height: 1600, scaleFactor: 2, isPrimary: true }
  const monitor = Object.fromEntries(Object.entries(values).map(([name, value]) => [name, () => value]))
  return { default: { Monitor: { all: () => [monitor] } } }
})

/**
 * Bounds are in pixels, as the host gives them. The bar at the bottom is 40 points high, hence 80
 * pixels at scale 2.
 */
const display = (x: number, y: number, width: number, height: number, scale: number): PixelDisplay => ({
  bounds: { x, y, width, height },
  workArea: { x, y, width, height: height - 40 * scale },
  scale,
  primary: x === 0 && y === 0,
})

describe('displays of different scales', () => {
  const { displays, toPoint, originOf } = layoutOf([
    display(-1920, 100, 1920, 1080, 1),
    display(0, 0, 3840, 2160, 2),
    display(3840, 1000, 2880, 1800, 1.5),
  ])

  // Each size is divided by the display's own scale, so 2880 × 1800 at 1.5 becomes 1920 × 1200.
  // The places follow the neighbour at scale 2: y 100 becomes 50, and 1000 becomes 500. The
  // primary display comes first, though it was given second.
  it('lie side by side as the browser puts them', () => {
    expect(displays.map(({ bounds }) => bounds)).toEqual([
      { x: 0, y: 0, width: 1920, height: 1080 },
      { x: -1920, y: 50, width: 1920, height: 1080 },
      { x: 1920, y: 500, width: 1920, height: 1200 },
    ])
    expect(displays.map(({ primary }) => primary)).toEqual([true, false, false])
    // The bar takes 60 of 1800 pixels here, and 1740 / 1.5 = 1160.
    expect(displays[2]!.workArea).toEqual({ x: 1920, y: 500, width: 1920, height: 1160 })
    expect(originOf(displays[2]!)).toEqual({ x: 3840, y: 1000 })
  })

  // A place is measured from the corner of its own display and divided by that display's scale.
  // For the last pair, (3990 − 3840) / 1.5 = 100, added to 1920, gives 2020.
  it.each([
    [
      { x: 100, y: 100 },
      { x: 50, y: 50 },
    ],
    [
      { x: -1920, y: 100 },
      { x: -1920, y: 50 },
    ],
    [
      { x: 3990, y: 1150 },
      { x: 2020, y: 600 },
    ],
  ])('take the place %j as %j', (pixel, point) => expect(toPoint(pixel)).toEqual(point))
})

// Doubled quotes within a quoted name stand for one. A `CN=` inside the quoted name of another
// field must not count, so the third case yields `Other`. With any status but `Valid`, the subject
// is ignored even where it names a publisher.
it.each([
  [['Valid', 'CN=Nimbo GmbH, O=Nimbo GmbH, C=DE', '8.6.0'], 'Nimbo GmbH', '8.6.0'],
  [['Valid', 'CN="Nimbo, ""Inc""", O="CN=Other"'], 'Nimbo, "Inc"', ''],
  [['Valid', 'O="x, CN=Nimbo", CN=Other'], 'Other', ''],
  [['HashMismatch', 'CN=Nimbo GmbH'], undefined],
  [['NotTrusted', 'CN=Nimbo GmbH'], undefined],
  [['UnknownError', 'CN=Nimbo GmbH'], undefined],
  [['NotSigned'], undefined],
])('reads the signature %j as that of %s', (lines, publisher, release = '') => {
  expect(signatureIn(`${lines.join('\r\n')}\r\n`)).toEqual(publisher && { publisher, release })
})

// A backslash matters only before a quote: the one in `x\"` is doubled and the quote gets its own,
// and the one ending `D:\` is doubled so that it does not swallow the closing quote.
it('writes words that programs read back as they were', () => {
  expect(commandLine(['C:\\a b\\run.exe', 'say "x\\"', 'D:\\'])).toBe(
    '"C:\\a b\\run.exe" "say \\"x\\\\\\"" "D:\\\\"',
  )
})

// The two Chinese letters take three bytes each in UTF-8, so counting characters would put the end
// four places too early.
it('wraps copied markup in a head that counts bytes', () => {
  const copied = toHtmlFormat('<b>你好</b>')
  const [, start, end] = /StartHTML:(\d+)\r\nEndHTML:(\d+)/.exec(copied)!
  const bytes = Buffer.from(copied)
  expect(Number(end)).toBe(bytes.length)
  expect(bytes.subarray(Number(start)).toString()).toMatch(/^<html>/)
  expect(fromHtmlFormat(copied)).toBe('<b>你好</b>')
  // Without a head both places are NaN, whose comparison is false, so the text comes back whole.
  expect(fromHtmlFormat('<i>no head</i>')).toBe('<i>no head</i>')
})

// The name in brackets becomes '', the single space in `Program Files` does not split the value,
// and 0x10 is read as 16.
it('reads the values of a registry key, whatever the system calls the default one', () => {
  const output = [
    'HKEY_CURRENT_USER\\Software\\Example',
    '    (默认)    REG_SZ    C:\\Program Files\\Example',
    '    Count    REG_DWORD    0x10',
    '    Empty    REG_SZ',
    '',
  ].join('\r\n')
  expect(parseValues(output)).toEqual({
    '': { value: 'C:\\Program Files\\Example', type: 'REG_SZ' },
    Count: { value: 16, type: 'REG_DWORD' },
    Empty: { value: '', type: 'REG_SZ' },
  })
})

// Both rows hold the same two letters, in GBK and in Big5.
it.each([
  ['936', [0xb9, 0xa4, 0xbe, 0xdf]],
  ['950', [0xa4, 0x75, 0xa8, 0xe3]],
])('reads the letters of code page %s', (codePage, bytes) => {
  expect(decodeAnswer(Uint8Array.from(bytes), codePage)).toBe('工具')
})

// Alt counts 1, Ctrl 2, Shift 4 and the Windows key 8, added to 0x4000: Ctrl+Alt gives 0x4003.
// `Win` is no accepted name for that key, whereas `Super` is. In `Ctrl++` the second plus is the
// key itself.
it.each([
  ['Ctrl+Alt+A', { modifiers: 0x4003, code: 65 }],
  ['Win+F12', undefined],
  ['Super+Shift+F12', { modifiers: 0x400c, code: 0x7b }],
  ['Ctrl++', { modifiers: 0x4002, code: 0xbb }],
  ['Ctrl+ß', undefined],
])('knows the keys %s', (text, hotKey) => {
  const keys = parseKeys(text)
  expect(keys && toHotKey(keys)).toEqual(hotKey)
})

// A pipe parts the entries of the filter, so one within a name has to be replaced.
it('offers kinds of files', () => {
  const kinds = [
    { name: 'a|b', extensions: ['png', 'jpg'] },
    { name: '全部', extensions: ['*'] },
  ]
  expect(filterOf(kinds)).toBe('a/b|*.png;*.jpg|全部|*.*')
})

test('opens its dialogs within a folder, and beside a file', async () => {
  const begun: unknown[] = []
  // `push` returns the new length, which is never 0 here, so the handler records the request and
  // answers with an empty list.
  const host = new Host(
    new PlayedHost({ openFiles: ({ folder, name }) => begun.push({ folder, name }) && [] }).start,
  )
  const { open } = createDialogs(host)
  // The first path is an existing folder and is opened itself; the second does not exist, so its
  // last part becomes the suggested name.
  for (const defaultPath of [tmpdir(), join(tmpdir(), 'gone.txt')]) await open({ defaultPath })
  expect(begun).toEqual([{ folder: tmpdir() }, { folder: tmpdir(), name: 'gone.txt' }])
  host.close()
})

test('opens addresses alone as addresses, registers its scheme, and knows the user’s folders', async () => {
  const started: unknown[] = []
  const played = new PlayedHost({
    displays: () => [display(0, 0, 1280, 800, 1)],
    start: request => {
      if (request.target.startsWith('unknown:')) throw new Error('No application is associated')
      started.push(request)
    },
  })
  const desktop = await openWindowsDesktop('C:\\profile', { start: played.start })
  const { files, application } = desktop
  // To a URL parser `C:\…` is an address with the scheme `c:`, yet it must be refused like the
  // bare file name. Neither reaches `start`; only `unknown:x` does, and there the thrown error
  // becomes false.
  const answers = ['https://a.example/?q=a b', 'C:\\Windows\\cmd.exe', 'cmd.exe', 'unknown:x']
  expect(await Promise.all(answers.map(files.openExternal))).toEqual([true, false, false, false])
  await files.showInFolder('C:\\a b\\一.txt')
  expect(started).toEqual([
    { target: 'https://a.example/?q=a b', words: '' },
    { target: 'explorer.exe', words: '/select,"C:\\a b\\一.txt"' },
  ])
  // The scheme becomes part of a registry path, so a name with a backslash could lead to another
  // key.
  await expect(application.registerScheme('..\\x', [])).rejects.toThrow('no scheme')
  expect([application.folder('downloads'), application.folder('userData')]).toEqual([
    'D:\\下载',
    'C:\\profile',
  ])
  await desktop.close()
})

test('is started for a link apart from the console, and takes nothing in it for an option', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'))
  const at = (name: string) => join(profile, name)
  writeFileSync(
    at('client.cjs'),
    `require('fs').writeFileSync(${JSON.stringify(at('heard'))}, [process.env.KORVANE_CHROMIUM, ...process.argv.slice(2)].join())`,
  )
  const played = new PlayedHost({ displays: () => [display(0, 0, 1280, 800, 1)] })
  const desktop = await openWindowsDesktop(profile, { start: played.start })
  // The variable is set only while the scheme is registered. It is absent when the link is opened,
  // so the client can know it only through `start.cjs`.
  vi.stubEnv('KORVANE_CHROMIUM', 'D:\\own.exe')
  await desktop.application.registerScheme('zeq', [process.execPath, at('client.cjs'), '--x'])
  vi.unstubAllEnvs()
  const registered = played.registry.get('Software\\Classes\\zeq\\shell\\open\\command\\')
  // The `--` before the link ends the options, so that a link beginning with dashes is not taken
  // for one.
  expect(registered).toBe(`${commandLine([process.execPath, at('start.cjs')])} -- "%1"`)
  const env = { ...process.env, KORVANE_CHROMIUM: undefined }
  execFileSync(process.execPath, [at('start.cjs'), '--', 'zeq://a b'], { env })
  // The start script may end before the client has written. Until then reading throws or gives too
  // little, and `waitFor` tries again.
  await vi.waitFor(() => expect(readFileSync(at('heard'), 'utf8')).toBe('D:\\own.exe,--x,--,zeq://a b'))
  await desktop.close()
  rmSync(profile, { recursive: true })
})

test('finds the browser’s next window, and changes it alone in what is told', async () => {
  const windows = [5]
  const changes: unknown[] = []
  const played = new PlayedHost({
    // The handler returns the array itself, so a window added to it later shows up in the next
    // answer.
    windows: ({ parent }) => (parent === process.pid ? windows : []),
    changeWindow: change => void changes.push(change),
  })
  const host = new Host(played.start)
  const { next } = createWindows(host)
  const first = (await next(''))!
  // Asked while only window 5 exists, which is already taken, so this has to wait for 6. That one
  // is put in front, so its position cannot be what identifies it.
  const coming = next('')
  windows.unshift(6)
  const second = (await coming)!
  // Neither a title nor `resizable` reaches the host: the list below begins with the next change.
  second.change({ title: 'x', resizable: false })
  second.change({ level: 'popUpMenu', taskbar: false, parent: first })
  second.change({ level: 'normal', parent: null })
  await second.hide()
  expect(changes).toEqual([
    { window: 6, top: true, taskbar: false, parent: 5 },
    { window: 6, top: false, parent: 0 },
    { window: 6, hidden: true },
  ])
  host.close()
})

test('asks for the user’s wish for notices, and finds another browser', async () => {
  const started: unknown[] = []
  const installed = ['C:\\a b\\fox.exe']
  const played = new PlayedHost({
    displays: () => [display(0, 0, 1280, 800, 1)],
    start(request) {
      // A target outside `installed` fails as a missing program would, which makes the search go
      // on to the next browser.
      if (!installed.includes(request.target)) throw new Error('no such program')
      started.push(request)
    },
  })
  const desktop = await openWindowsDesktop('C:\\profile', { start: played.start })
  const current = 'Software\\Microsoft\\Windows\\CurrentVersion'
  // With no value in the registry notices count as wanted; only the '0' set next turns them off.
  expect(await desktop.notifications.areWanted!()).toBe(true)
  played.registry.set(`${current}\\PushNotifications\\ToastEnabled`, '0')
  expect(await desktop.notifications.areWanted!()).toBe(false)

  const { openElsewhere } = desktop.files
  expect(await openElsewhere!('https://a.example')).toBeUndefined()
  // Edge is registered but not installed, so it is tried in vain and Firefox is used.
  played.registry.set(`${current}\\App Paths\\msedge.exe\\`, 'C:\\edge.exe')
  played.registry.set(`${current}\\App Paths\\firefox.exe\\`, '"C:\\a b\\fox.exe"')
  // Quotes and the space are percent-encoded, so `--y` stays within the address instead of
  // becoming an option of the browser.
  expect(await openElsewhere!('https://a.example/?q="x" --y')).toBe('Firefox')
  expect(started).toEqual([{ target: 'C:\\a b\\fox.exe', words: '"https://a.example/?q=%22x%22%20--y"' }])

  installed.push('C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe')
  expect(await openElsewhere!('https://a.example')).toBe('Chrome')
  const associations = 'Software\\Microsoft\\Windows\\Shell\\Associations\\UrlAssociations'
  played.registry.set(`${associations}\\http\\UserChoice\\ProgId`, 'OwnURL')
  played.registry.set('Software\\Classes\\OwnURL\\shell\\open\\command\\', '"D:\\my own.exe" --one "%1"')
  installed.push('D:\\my own.exe')
  // The user's own choice comes before Chrome, though both can be started. It is found in two
  // steps, from the ProgId to that class's open command, of which the program alone is taken.
  expect(await openElsewhere!('https://a.example')).toBe('Default')
  await desktop.close()
})

const refusesToStart = () => {
  throw new Error('spawn UNKNOWN')
}
/**
 * Here the start succeeds and the host ends only when it is asked for the folders, unlike above,
 * where starting itself throws.
 */
const endsAtOnce = () => {
  const played: PlayedHost = new PlayedHost({ folders: () => played.end() })
  return played.start()
}
it.each([
  ['may not be started', refusesToStart],
  ['ends at once', endsAtOnce],
])('goes on with windows alone where PowerShell %s', async (_case, start) => {
  const desktop = await openWindowsDesktop(join(tmpdir(), 'profile'), { start })
  expect(desktop.screens.all()).toMatchObject([{ bounds: { width: 1280, height: 800 }, scale: 2 }])
  expect(desktop.isPlain).toBe(true)
  // These need PowerShell, so each must reject rather than seem to work.
  const refused = [
    desktop.tray.create({ icon: new Uint8Array() }),
    desktop.dialogs.open({}),
    // A key that nobody guards would take the place of the guarded one.
    desktop.vault.seal('x'),
  ]
  for (const each of refused) await expect(each).rejects.toThrow('knows no')
  await desktop.close()
})
