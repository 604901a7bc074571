/*
 * Runs one set of tests against four desktops: the one in memory, that of Linux in a session of
 * its own, and those of Windows and macOS, whose native side is played by a `PlayedHost`. A
 * function for each kind opens the desktop and wraps it in a `World`, through which a test acts as
 * the user and sees what the user would see. The session and the environment have to be ready
 * before a desktop opens, and the desktops close before the session stops.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { mkdtemp, rm, stat } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import type { BrowserNotifications } from '#runtime/desktop/browserNotifications'
import { HeadlessDesktop } from '#runtime/desktop/headless'
import { openMacDesktop } from '#runtime/desktop/macos'
import { openDesktop } from '#runtime/desktop/openDesktop'
import { parseKeys } from '#runtime/desktop/keys'
import { decodePng, encodePng } from '#runtime/desktop/picture'
import { createUsageSampler } from '#runtime/desktop/processUsage'
import type { runTool } from '#runtime/desktop/runTool'
import { openWindowsDesktop } from '#runtime/desktop/windows'
import { toHotKey } from '#runtime/desktop/windows/shortcuts'
import { Emitter } from '#runtime/emitter'
import type { Helper } from '#runtime/browser/helper'
import { startPanel } from '#runtime/testing/panel'
import { PlayedHost } from '#runtime/testing/playedHost'
import { startSession, type TestSession } from '#runtime/testing/session'
import type { Desktop } from '#runtime/types'

/** What the user and other programs see and do, on a real desktop or on the stand-in. */
interface World {
  desktop: Desktop
  press(keys: string): void
  tray: {
    icon(): Promise<{ width: number }>
    tooltip(): Promise<string | undefined>
    labels(): Promise<unknown[]>
    click(): Promise<unknown>
    choose(label: string): Promise<void>
    isThere(): Promise<unknown>
  }
  /**
   * The newest notice, as the outside received it.
   */
  notice(): { title: string; body: string }
  clickNotice(): void
  moveCursor(x: number, y: number): void
  lockScreen(on: boolean): void
}

let session: TestSession
let folder: string
const opened: { close(): unknown }[] = []

beforeAll(async () => {
  session = await startSession()
  vi.stubEnv('DISPLAY', session.display)
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', session.busAddress)
  folder = await mkdtemp(join(tmpdir(), 'korvane-desktop-'))
  // Home and the XDG folders lead into the temporary folder, so that login items and settings of
  // whoever runs the tests stay untouched.
  vi.stubEnv('HOME', folder)
  vi.stubEnv('XDG_CONFIG_HOME', join(folder, 'config'))
  vi.stubEnv('XDG_DATA_HOME', join(folder, 'data'))
})
afterAll(async () => {
  // Last opened, first closed: the desktop of Linux goes before the panel that shows its icon and
  // notices.
  for (const each of opened.toReversed()) await each.close()
  await session.stop()
  await rm(folder, { recursive: true })
})

async function headless(): Promise<World> {
  const desktop = new HeadlessDesktop(join(folder, 'headless'))
  const { stage } = desktop
  // Looked up at each use, since no tray exists yet when the world is built. The newest one
  // counts.
  const tray = () => stage.trays.at(-1)!
  return {
    desktop,
    press: keys => void stage.press(keys),
    tray: {
      icon: async () => ({ width: tray().icon.length ? 2 : 0 }),
      tooltip: async () => tray().tooltip,
      labels: async () => tray().menu.map(item => item.label),
      click: async () => tray().emit('click', { x: 5, y: 7 }),
      // A label that is not in the menu makes this throw, so a wrong choice fails the test at
      // once.
      choose: async label => tray().emit('menu', tray().menu.find(item => item.label === label)!.id!),
      isThere: async () => !tray().removed,
    },
    notice: () => stage.notices.at(-1)!.content,
    clickNotice: () => stage.notices.at(-1)!.click(),
    moveCursor: (x, y) => (stage.cursor = { x, y }),
    lockScreen: on => stage.power(on ? 'lock' : 'unlock'),
  }
}

async function linux(): Promise<World> {
  const panel = await startPanel()
  const desktop = await openDesktop({ profile: join(folder, 'linux'), headless: false })
  // The order matters, as `afterAll` walks this list backwards.
  opened.push(panel, desktop)
  const tool = (...args: string[]) => execFileSync('xdotool', args, { stdio: 'inherit' })
  return {
    desktop,
    // X tells the key names `S` and `s` apart, so `Ctrl+Alt+S` is sent as `ctrl+alt+s`.
    press: keys => tool('key', keys.toLowerCase()),
    tray: {
      icon: panel.icon,
      tooltip: panel.tooltip,
      labels: panel.labels,
      click: panel.click,
      choose: panel.choose,
      isThere: panel.hasIcon,
    },
    notice: () => panel.notifier.shown.at(-1)!,
    // The click arrives as the action `default`, followed by the closing, which is the order that
    // the test expects to hear.
    clickNotice: () => {
      const { id } = panel.notifier.shown.at(-1)!
      panel.notifier.ActionInvoked(id, 'default')
      panel.notifier.NotificationClosed(id, 2)
    },
    moveCursor: (x, y) => tool('mousemove', String(x), String(y)),
    lockScreen: panel.lockScreen,
  }
}

/** A host as that of the system speaks with the client. */
async function played(host: PlayedHost, desktop: Desktop): Promise<World> {
  opened.push(desktop)
  // A map keeps the order of insertion, so both functions read the tray that was added last.
  const [id, tray] = [() => [...host.trays.keys()].at(-1)!, () => [...host.trays.values()].at(-1)!]
  return {
    desktop,
    press(keys) {
      // Keys are compared as JSON, in the form that `toHotKey` gives them. A press that matches no
      // held key tells the client nothing, which the test of released keys relies on.
      const wanted = JSON.stringify(toHotKey(parseKeys(keys)!))
      const held = [...host.keys].find(([, key]) => JSON.stringify(key) === wanted)
      if (held) host.tell('key', held[0])
    },
    tray: {
      icon: () => decodePng(Buffer.from(tray().icon!, 'base64')),
      tooltip: async () => tray().tooltip,
      labels: async () => tray().menu!.map(item => item.label),
      click: async () => host.tell('tray', { id: id(), what: 'click', x: 5, y: 7 }),
      choose: async label =>
        host.tell('menu', { id: id(), item: tray().menu!.find(item => item.label === label)!.id! }),
      isThere: async () => host.trays.size > 0,
    },
    notice: () => host.notices.at(-1)!,
    clickNotice() {
      const { id: notice } = host.notices.at(-1)!
      host.tell('notice', { id: notice, what: 'click' })
      host.tell('notice', { id: notice, what: 'closed' })
    },
    moveCursor: (x, y) => (host.cursor = { x, y }),
    lockScreen: on => host.tell('power', on ? 'lock' : 'unlock'),
  }
}

async function windows(): Promise<World> {
  // The size is the one that the shared test of displays expects of every kind.
  const bounds = { x: 0, y: 0, width: 1280, height: 800 }
  const host = new PlayedHost({ displays: () => [{ bounds, workArea: bounds, scale: 1, primary: true }] })
  return played(host, await openWindowsDesktop(join(folder, 'windows'), { start: host.start }))
}

/** The tools of macOS, with what this machine knows. */
function macTools(): typeof runTool {
  // Outlives the single calls, as a keychain does: a key stored by one call is found by the later
  // ones.
  const kept: { key?: string } = {}
  const answer = (stdout = '', code = 0) => ({ code, stdout, stderr: '' })
  return async (program, args, { input = '' } = {}) => {
    switch (basename(program)) {
      case 'security':
        // With `-i` the command comes through the input, so the key is cut out of that text. `??=`
        // keeps the first key if another follows. Until there is one, the answer is a failing code
        // without output.
        if (args[0] === '-i') kept.key ??= / -w (\w+)/.exec(input)?.[1]
        return kept.key ? answer(`${kept.key}\n`) : answer('', 44)
      case 'ps': {
        // The figures are real ones of this machine, put into the columns of `ps`. The ids come as
        // one list such as `12,34` in the last argument; 1500 ms of computing become `0:1.5`, and
        // bytes become KiB. A process that is gone gets no line.
        const found = await createUsageSampler()(args.at(-1)!.split(',').map(Number))
        const lines = found.map(({ pid, parent, cpuTime, physicalMemory, virtualMemory }) =>
          [
            pid,
            parent,
            `0:${cpuTime / 1000}`,
            '00:09',
            physicalMemory >> 10,
            virtualMemory / 1024,
            'node',
          ].join(' '),
        )
        return answer(lines.join('\n'))
      }
      case 'ioreg':
        return answer('"HIDIdleTime" = 4203416000')
      default:
        return answer()
    }
  }
}

async function macos(): Promise<World> {
  const frame = { x: 0, y: 0, width: 1280, height: 800 }
  const host = new PlayedHost({ displays: () => [{ id: 1, frame, visibleFrame: frame, scale: 1 }] })
  // The host of macOS counts y from the bottom edge and the client from the top. On a height of
  // 800, a click at 7 is told as 793, and the cursor at 40 is placed at 760.
  const turned = (y: number) => frame.height - y
  const desktop = await openMacDesktop(join(folder, 'macos'), { start: host.start, run: macTools() })
  const world = await played(host, desktop)
  // The browser shows the notices.
  const shown: { id: string; title: string; body: string }[] = []
  // Plays the way back from the browser: what is emitted here reaches the notices as the browser's
  // messages would.
  const told: Helper['told'] = new Emitter()
  ;(desktop.notifications as BrowserNotifications).connect({
    told,
    async call<Result>(_code: string, id?: unknown, options?: unknown) {
      // Of the calls that arrive here, only the one that creates a notice carries options, so
      // listening and clearing add nothing. The text comes under the name `message`, hence `body`
      // stays empty; the test looks at the title alone.
      if (options) shown.push({ id: id as string, body: '', ...(options as { title: string }) })
      return undefined as Result
    },
  })
  return {
    ...world,
    tray: {
      ...world.tray,
      // Replaces the click of the played world, which would send y without turning it.
      click: async () => host.tell('tray', { id: 1, what: 'click', x: 5, y: turned(7) }),
    },
    notice: () => shown.at(-1)!,
    clickNotice() {
      for (const what of ['click', 'closed']) told.emit('notice', { what, id: shown.at(-1)!.id })
    },
    moveCursor: (x, y) => (host.cursor = { x, y: turned(y) }),
  }
}

/**
 * A square in which every byte is 200. A size of 2 takes 2 * 2 * 4 = 16 bytes.
 */
const picture = (size: number) =>
  encodePng({ width: size, height: size, pixels: new Uint8Array(size * size * 4).fill(200) })

/**
 * Where a kind differs: `hearsNoKeys` skips the test of shortcuts, and `hasKeychain` skips the
 * look at the key file, as the key lies elsewhere.
 */
interface Kind {
  hearsNoKeys?: boolean
  hasKeychain?: boolean
}
describe.each<[string, () => Promise<World>, Kind]>([
  ['the stand-in', headless, {}],
  ['the desktop of Linux', linux, {}],
  ['the desktop of Windows', windows, {}],
  ['the desktop of macOS', macos, { hearsNoKeys: true, hasKeychain: true }],
])('%s', (_, open, { hearsNoKeys, hasKeychain }) => {
  let world: World
  let desktop: Desktop
  // Opened once for each kind, so its tests share one desktop and find what earlier ones left
  // there.
  beforeAll(async () => {
    world = await open()
    desktop = world.desktop
  })

  test('shows an icon whose clicks and choices reach the client', async () => {
    const menu = [
      { id: 'open', label: '打开_x' },
      { type: 'separator' as const },
      { id: 'quit', label: '退出' },
    ]
    const tray = await desktop.tray.create({ icon: await picture(2), tooltip: 'Korvane', menu })
    // One function hears both events, so the comparison below covers their order as well as their
    // content.
    const heard = vi.fn<(what: unknown) => void>()
    tray.on('click', heard)
    tray.on('menu', heard)
    expect(await world.tray.tooltip()).toBe('Korvane')
    expect((await world.tray.icon()).width).toBe(2)
    await world.tray.click()
    await world.tray.choose('退出')
    await vi.waitFor(() => expect(heard.mock.calls).toEqual([[{ x: 5, y: 7 }], ['quit']]))
    tray.setMenu([{ id: 'again', label: 'again' }])
    await vi.waitFor(async () => expect(await world.tray.labels()).toEqual(['again']))
    tray.remove()
    await vi.waitFor(async () => expect(await world.tray.isThere()).toBe(false))
  })

  test('shows a notice and hears its click and its end', async () => {
    const notice = desktop.notifications.show({ title: '李四', body: 'a < b' })
    const heard: string[] = []
    notice.on('click', () => heard.push('click'))
    notice.on('closed', () => heard.push('closed'))
    await vi.waitFor(() => expect(world.notice()).toMatchObject({ title: '李四' }))
    // The outside may see the notice before the desktop has the answer to its request. The pause
    // lets that answer arrive, so that the click finds its notice.
    await new Promise(done => setTimeout(done, 20))
    world.clickNotice()
    await vi.waitFor(() => expect(heard).toEqual(['click', 'closed']))
  })

  test.skipIf(hearsNoKeys)('hears its keys until they are given back', async () => {
    const { shortcuts } = desktop
    const pressed = vi.fn<() => void>()
    expect(await shortcuts.register('Ctrl+Alt+S', pressed)).toBe(true)
    // `Alt+Control+s` means the same keys as `Ctrl+Alt+S` and is therefore taken already, while
    // `Ctrl+Nothing` names no key. Both give `false` instead of throwing.
    expect(await shortcuts.register('Alt+Control+s', pressed)).toBe(false)
    expect(await shortcuts.register('Ctrl+Nothing', pressed)).toBe(false)
    expect(shortcuts.isRegistered('Control+Alt+S')).toBe(true)
    world.press('Ctrl+Alt+S')
    await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(1))
    // Released keys stay registered by name but are silent: the press that follows must not count,
    // so the number is still 1 after `takeBack`, and the next press makes it 2.
    shortcuts.release()
    world.press('Ctrl+Alt+S')
    expect(shortcuts.isRegistered('Ctrl+Alt+S')).toBe(true)
    await shortcuts.takeBack()
    expect(pressed).toHaveBeenCalledTimes(1)
    world.press('Ctrl+Alt+S')
    await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(2))
    shortcuts.unregister('Ctrl+Alt+S')
    expect(shortcuts.isRegistered('Ctrl+Alt+S')).toBe(false)
    world.press('Ctrl+Alt+S')
    // Registering again succeeds only if `unregister` really gave the keys up. The count stays at
    // 2, so the press just before reached nobody.
    expect(await shortcuts.register('Ctrl+Alt+S', () => {})).toBe(true)
    expect(pressed).toHaveBeenCalledTimes(2)
    shortcuts.unregister('Ctrl+Alt+S')
  })

  test('copies several forms at once', async () => {
    const { clipboard } = desktop
    const image = await picture(3)
    // The space in the path and the characters beyond ASCII have to survive the way in which each
    // system encodes its clipboard.
    await clipboard.write({ text: '你好', html: '<b>你好</b>', image, files: ['/tmp/a b.txt'] })
    expect(await clipboard.readText()).toBe('你好')
    expect(await clipboard.readHtml()).toBe('<b>你好</b>')
    // The same bytes come back, not merely a picture that looks the same.
    expect(Buffer.from((await clipboard.readImage())!)).toEqual(image)
    expect(await clipboard.readFiles()).toEqual(['/tmp/a b.txt'])
    await clipboard.clear()
    // An empty clipboard gives an empty text but no picture at all.
    expect([await clipboard.readText(), await clipboard.readImage()]).toEqual(['', undefined])
  })

  test('knows its displays and what they show', async () => {
    const { screens } = desktop
    const [display] = screens.all()
    expect(display).toMatchObject({
      primary: true,
      scale: 1,
      bounds: { x: 0, y: 0, width: 1280, height: 800 },
    })
    world.moveCursor(30, 40)
    expect(await screens.cursor()).toEqual({ x: 30, y: 40 })
    const [source] = await screens.sources(['screen'], { width: 160, height: 100 })
    expect(source).toMatchObject({ type: 'screen', displayId: display!.id })
    // Bytes 1 to 3 of a PNG file spell its name, so this tells a real picture from other bytes
    // without decoding it.
    expect(Buffer.from(source!.thumbnail.subarray(1, 4)).toString()).toBe('PNG')
  })

  test('tells when the screen is locked, once', async () => {
    const heard: string[] = []
    desktop.power.on('lock', () => heard.push('lock'))
    desktop.power.on('unlock', () => heard.push('unlock'))
    world.lockScreen(true)
    world.lockScreen(false)
    // The whole list is compared, so a `lock` told twice before the `unlock` would fail.
    await vi.waitFor(() => expect(heard).toEqual(['lock', 'unlock']))
    expect(await desktop.power.idleTime()).toBeGreaterThanOrEqual(0)
  })

  test('tells what processes compute and hold, and nothing of those that are gone', async () => {
    // `spawnSync` returns only after the process has ended, so its id stands for one that is gone.
    const gone = spawnSync('true').pid
    const [before, ...others] = await desktop.usageOf([process.pid, gone])
    expect(others).toEqual([])
    const { user } = process.cpuUsage()
    // Keeps computing until 50 ms of user time have passed; `cpuUsage` counts in microseconds.
    // Only 40 ms are asked for below, which leaves room for systems that count in coarser steps.
    while (process.cpuUsage().user < user + 50_000);
    const [after] = await desktop.usageOf([process.pid])
    expect(after!.cpuTime - before!.cpuTime).toBeGreaterThanOrEqual(40)
    expect(after).toMatchObject({ pid: process.pid, parent: process.ppid })
    expect(after!.cpu).toBeGreaterThan(0)
    expect(after!.virtualMemory).toBeGreaterThan(after!.physicalMemory)
    expect(after!.physicalMemory).toBeGreaterThan(10_000_000)
  })

  test('seals texts that nobody else reads', async () => {
    const sealed = await desktop.vault.seal('口令')
    expect(sealed).not.toContain('口令')
    expect(await desktop.vault.unseal(sealed)).toBe('口令')
    if (!hasKeychain) {
      // Only the owner may read and write the file with the key; the mask drops the bits that tell
      // the type of the file.
      const { mode } = await stat(join(desktop.application.folder('userData'), 'key'))
      expect(mode & 0o777).toBe(0o600)
    }
    // `slice(3)` takes off the prefix `v1:`. Turning over a single bit of the last byte has to be
    // enough for `unseal` to refuse the text.
    const changed = Buffer.from(sealed.slice(3), 'base64')
    changed[changed.length - 1]! ^= 1
    // The same text, sealed under another profile with a key file of its own: a foreign key must
    // lead to an error, not to garbled text.
    const foreign = await new HeadlessDesktop(join(folder, 'other')).vault.seal('口令')
    for (const wrong of [`v1:${changed.toString('base64')}`, foreign, '口令', '']) {
      await expect(desktop.vault.unseal(wrong)).rejects.toThrow()
    }
  })

  test('remembers to open at login', async () => {
    const { application } = desktop
    // Relies on the fresh home and profile, in which nothing has been set yet.
    expect(await application.loginItem()).toEqual({ openAtLogin: false, openAsHidden: false })
    await application.setLoginItem({ openAtLogin: true, openAsHidden: true, command: ['/opt/a b', '--x'] })
    expect(await application.loginItem()).toEqual({ openAtLogin: true, openAsHidden: true })
    await application.setLoginItem({ openAtLogin: false, command: [] })
    // Only `openAtLogin` is checked here; what `openAsHidden` says once the item is off is left
    // open.
    expect((await application.loginItem()).openAtLogin).toBe(false)
  })
})
