/*
 * Runs the Linux desktop against the display and the bus of a test session, and watches it from a
 * second X connection. That connection plays the browser and other programs: it makes windows,
 * writes their properties and reads back what the desktop did with them. What happens on one
 * connection reaches the other later, so many checks wait. All tests share one session and lean on
 * their order: the first group changes a single window step by step, a changed display size stays
 * for the tests after it, and the last test shuts the display to newcomers.
 */
import { execFileSync } from 'node:child_process'
import { mkdir, mkdtemp, readFile, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { createClipboard } from '#runtime/desktop/linux/clipboard'
import { createShortcuts } from '#runtime/desktop/linux/shortcuts'
import { openXServer, type XServer } from '#runtime/desktop/linux/xserver'
import { decodePng } from '#runtime/desktop/picture'
import { openDesktop } from '#runtime/desktop/openDesktop'
import { startSession, type TestSession } from '#runtime/testing/session'
import type { Desktop, NativeWindow, Window, WindowState } from '#runtime/types'

let session: TestSession
let folder: string
let desktop: Desktop
/** Another program on the same display. */
let other: XServer

/**
 * Blocks until the program has ended, so no event is heard meanwhile. It throws when the program
 * fails, which lets a waiting check try again.
 */
const tool = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: 'utf8' })

// The variables come before the connections: the session's bus address, for one, is read when the
// bus is opened. With the XDG folders in the temporary one, trash and scheme entries stay out of
// the user's own.
beforeAll(async () => {
  session = await startSession()
  folder = await mkdtemp(join(tmpdir(), 'korvane-linux-'))
  vi.stubEnv('DISPLAY', session.display)
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', session.busAddress)
  vi.stubEnv('XDG_CONFIG_HOME', join(folder, 'config'))
  vi.stubEnv('XDG_DATA_HOME', join(folder, 'data'))
  desktop = await openDesktop({ profile: join(folder, 'profile'), headless: false })
  other = await openXServer()
})
// Both connections end before the session that serves them.
afterAll(async () => {
  other.close()
  await desktop.close()
  await session.stop()
  await rm(folder, { recursive: true })
})

describe('a window of the browser', () => {
  // Shared by the tests of this group, each of which finds the window as the one before has left
  // it.
  let id: number
  let window: NativeWindow

  // The places where withLimits writes: width and height of the minimum in fields 5 and 6, of the
  // maximum in 7 and 8.
  const limits = async () => {
    const fields = await other.numbers(id, 'WM_NORMAL_HINTS')
    return { min: fields.slice(5, 7), max: fields.slice(7, 9) }
  }
  const isMapped = async () => {
    const { mapState } = await other.ask<{ mapState: number }>(done =>
      other.client.GetWindowAttributes(id, done as never),
    )
    // 2 means viewable: mapped, and all windows around it too. 0 is unmapped, 1 is mapped within
    // something that is not.
    return mapState === 2
  }

  beforeAll(async () => {
    const { client, root, atoms } = other
    // The waiting begins before the window exists, so that its coming cannot be missed.
    const coming = desktop.nativeWindows.next('crx_one')
    id = client.AllocID()
    client.CreateWindow(id, root, 10, 20, 300, 200)
    const setClass = (window: number, names: string) =>
      client.ChangeProperty(0, window, atoms.WM_CLASS, atoms.STRING, 8, Buffer.from(names))
    // Two names, each ended by a zero byte. The windows differ in the first alone, so a search by
    // the second would take the wrong one.
    setClass(id, 'crx_one\0Chromium\0')
    // No frame, as the client's windows are.
    client.ChangeProperty(0, id, atoms._MOTIF_WM_HINTS, atoms._MOTIF_WM_HINTS, 32, [2, 0, 0, 0, 0])
    const foreign = client.AllocID()
    client.CreateWindow(foreign, root, 10, 20, 100, 100)
    // Another client's, with a profile of its own.
    setClass(foreign, 'crx_other\0Chromium\0')
    // Mapped first, so that a search that does not look closely would answer with this one.
    client.MapWindow(foreign)
    client.MapWindow(id)
    window = (await coming) as NativeWindow
    client.DestroyWindow(foreign)
  })

  test('is found by its class as soon as it is there', async () => {
    expect(window.bounds).toMatchObject({ width: 300, height: 200 })
    expect(await isMapped()).toBe(true)
  })

  test('is as large as it is told to be, however the browser has opened it', async () => {
    const { client, root, atoms } = other
    const coming = desktop.nativeWindows.next('crx_large')
    const large = client.AllocID()
    client.CreateWindow(large, root, 0, 0, 300, 200)
    client.ChangeProperty(0, large, atoms.WM_CLASS, atoms.STRING, 8, Buffer.from('crx_large\0Chromium\0'))
    // The 2 says that the field for decorations counts, and the 0 in the third place takes the
    // frame away. What may be done with the window is left untold.
    client.ChangeProperty(0, large, atoms._MOTIF_WM_HINTS, atoms._MOTIF_WM_HINTS, 32, [2, 0, 0, 0, 0])
    const fills = [atoms._NET_WM_STATE_MAXIMIZED_HORZ, atoms._NET_WM_STATE_MAXIMIZED_VERT]
    // Before a window is mapped, its owner may write the state itself, and the window manager
    // takes it as the state to begin with.
    client.ChangeProperty(0, large, atoms._NET_WM_STATE, atoms.ATOM, 32, fills)
    client.MapWindow(large)
    const found = (await coming) as NativeWindow
    // Without this wait the new bounds could be set before the window was ever maximised, and the
    // test would prove nothing.
    await vi.waitFor(() => expect(found.bounds.width).toBeGreaterThan(300))
    await found.hide()
    const bounds = { x: 100, y: 120, width: 344, height: 78 }
    await found.setBounds(bounds)
    await found.show({ focus: false })
    expect(found.bounds).toEqual(bounds)
    client.DestroyWindow(large)
  })

  test('keeps the name that it was given', async () => {
    const { client, atoms } = other
    const name = async () => (await other.property(id, '_NET_WM_NAME')).toString()
    window.change({ title: '活动监视器' })
    await vi.waitFor(async () => expect(await name()).toBe('活动监视器'))
    client.ChangeProperty(0, id, atoms._NET_WM_NAME, atoms.UTF8_STRING, 8, Buffer.from('浏览器'))
    // Shows that the browser's name did arrive. Else the wait below could pass on the old name,
    // before anything had been changed.
    expect(await name()).toBe('浏览器')
    await vi.waitFor(async () => expect(await name()).toBe('活动监视器'))
  })

  test('moves, and tells where it came to lie', async () => {
    const heard: unknown[] = []
    const end = window.on('bounds', bounds => heard.push(bounds))
    const bounds = { x: 100, y: 120, width: 344, height: 78 }
    await window.setBounds(bounds)
    // Nothing is waited for here: by the time setBounds settles, the event must have been told.
    end()
    expect(window.bounds).toEqual(bounds)
    expect(heard.at(-1)).toEqual(bounds)
  })

  test('comes back from hiding where and as it was', async () => {
    const heard: string[] = []
    for (const event of ['hidden', 'shown', 'bounds'] as const) window.on(event, () => heard.push(event))
    // Window managers take the state off a window that is withdrawn, so both wishes must be told
    // anew when it is shown.
    window.change({ level: 'floating', taskbar: false })
    const before = window.bounds
    await window.hide()
    expect(await isMapped()).toBe(false)
    await window.show({ focus: false })
    expect(await isMapped()).toBe(true)
    expect(window.bounds).toEqual(before)
    const states = await other.numbers(id, '_NET_WM_STATE')
    expect(states).toContain(other.atoms._NET_WM_STATE_ABOVE)
    expect(states).toContain(other.atoms._NET_WM_STATE_SKIP_TASKBAR)
    // The list must match exactly, so a move told on the way back would fail here.
    expect(heard).toEqual(['hidden', 'shown'])
  })

  test('tells its focus and its state', async () => {
    const states: WindowState[] = []
    const focus: string[] = []
    window.on('state', state => states.push(state))
    window.on('focus', () => focus.push('focus'))
    window.on('blur', () => focus.push('blur'))
    await window.focus()
    await vi.waitFor(() => expect(focus.at(-1)).toBe('focus'))
    // Done from outside, as a user would, so the desktop can learn of it from the display alone.
    tool('xdotool', 'windowminimize', String(id))
    await vi.waitFor(() => expect(states).toEqual(['minimized']))
    // Read without waiting: the blur has to come no later than the state that was just seen.
    expect(focus.at(-1)).toBe('blur')
    // Focus brings a minimised window back as well.
    await window.focus()
    await vi.waitFor(() => expect(states).toEqual(['minimized', 'normal']))
  })

  test('keeps its limits when the browser writes its own', async () => {
    const { client, atoms } = other
    // A window of fixed size has equal limits, both its present size. That is the 344 × 78 which
    // the test of moving has left.
    const fixed = { min: [344, 78], max: [344, 78] }
    // The frame record began as [2, 0, 0, 0, 0], with no functions told, so withPermissions starts
    // from 62. Taking away 2 for resizing and 32 for closing leaves 28, which is 4 | 8 | 16, and
    // the flags become 2 | 1 = 3.
    window.change({ resizable: false, closable: false })
    await vi.waitFor(async () => expect(await limits()).toEqual(fixed))
    // Move, minimise and maximise alone.
    expect((await other.numbers(id, '_MOTIF_WM_HINTS')).slice(0, 3)).toEqual([3, 4 | 8 | 16, 0])
    // Zeros clear the flags and the limits together, as if the browser knew of none.
    client.ChangeProperty(
      0,
      id,
      atoms.WM_NORMAL_HINTS,
      atoms.WM_SIZE_HINTS,
      32,
      Array.from({ length: 18 }, () => 0),
    )
    await vi.waitFor(async () => expect(await limits()).toEqual(fixed))
    // The limits bind the user, not the program: a window of fixed size still takes new bounds
    // from here.
    await window.setBounds({ x: 0, y: 0, width: 400, height: 300 })
    expect(window.bounds.width).toBe(400)
    // The minimum is the one asked for. The maximum that held the size is lifted, and withLimits
    // writes zeros in its place.
    window.change({ resizable: true, minSize: { width: 200, height: 100 } })
    await vi.waitFor(async () => expect(await limits()).toEqual({ min: [200, 100], max: [0, 0] }))
  })

  test('says when it is gone', async () => {
    const gone = vi.fn<() => void>()
    window.on('gone', gone)
    // Ends the window that the group shares, so a test that needs it has to stand above this one.
    other.client.DestroyWindow(id)
    await vi.waitFor(() => expect(gone).toHaveBeenCalled())
  })
})

test('exchanges copied content with other programs, however large', async () => {
  const theirs = createClipboard(other)
  // Two letters of three bytes each, 1,500,000 times, make 9,000,000 bytes. At 240,000 a part that
  // is 37 full parts and a half one, then the empty part that ends the transfer.
  const large = '消息'.repeat(1_500_000)
  await theirs.write({ text: large, html: '<i>a</i>' })
  // Compared outside of expect, so that a failure does not print millions of letters.
  expect((await desktop.clipboard.readText()) === large).toBe(true)
  expect(await desktop.clipboard.readHtml()).toBe('<i>a</i>')
  // The owner has no such form and answers with property 0, which reads as undefined rather than
  // as an empty image.
  expect(await desktop.clipboard.readImage()).toBeUndefined()
  // The text wins over the paths as plain text, while the paths travel as addresses of their own.
  // The letter 一 goes over as %E4%B8%80 and must come back decoded.
  await desktop.clipboard.write({ text: `${large}!`, files: ['/tmp/一.txt'] })
  expect((await theirs.readText()) === `${large}!`).toBe(true)
  expect(await theirs.readFiles()).toEqual(['/tmp/一.txt'])
})

test('refuses keys that another program holds', async () => {
  // On the other connection, since the display refuses a key only when a different client holds
  // it.
  const theirs = createShortcuts(other)
  expect(await theirs.register('Ctrl+Alt+A', () => {})).toBe(true)
  expect(await desktop.shortcuts.register('Ctrl+Alt+A', () => {})).toBe(false)
  theirs.unregister('Ctrl+Alt+A')
  // The display hears of it on another connection.
  await vi.waitFor(async () => expect(await desktop.shortcuts.register('Ctrl+Alt+A', () => {})).toBe(true))
})

test('tells when a display changes its size', async () => {
  const changed = vi.fn<(display: unknown) => void>()
  desktop.screens.on('changed', changed)
  // After the clock come four numbers for the width and four for the height: shown, start and end
  // of the sync, total. 1024 of 1024 and 768 of 768 are shown.
  tool('xrandr', '--newmode', 'small', ...'0 1024 0 0 1024 768 0 0 768'.split(' '))
  tool('xrandr', '--addmode', 'screen', 'small')
  tool('xrandr', '--output', 'screen', '--mode', 'small')
  await vi.waitFor(() => expect(changed).toHaveBeenCalled())
  expect(desktop.screens.all()[0]!.bounds).toEqual({ x: 0, y: 0, width: 1024, height: 768 })
})

const colourAt = async (file: Uint8Array, x: number, y: number) => {
  const { width, height, pixels } = await decodePng(file)
  // Four bytes a pixel, row after row: the point 10, 10 of a picture 160 wide begins at (10 × 160
  // + 10) × 4 = 6440. Spread, because expect tells a typed array from a plain one.
  return { width, height, colour: [...pixels.subarray((y * width + x) * 4).subarray(0, 4)] }
}

test('shows nothing of a new window before it has been hidden once', async () => {
  const { client, root, atoms } = other
  const id = client.AllocID()
  const coming = desktop.nativeWindows.next('crx_new')
  // The display paints the background by itself, so the window has a colour to look for although
  // nobody draws in it.
  client.CreateWindow(id, root, 0, 0, 300, 200, 0, 0, 0, 0, { backgroundPixel: 0xff3c00 })
  client.ChangeProperty(0, id, atoms.WM_CLASS, atoms.STRING, 8, Buffer.from('crx_new\0Chromium\0'))
  client.ChangeProperty(0, id, atoms._MOTIF_WM_HINTS, atoms._MOTIF_WM_HINTS, 32, [2, 0, 0, 0, 0])
  client.MapWindow(id)
  const window = (await coming) as NativeWindow
  // The window manager may have put the window elsewhere than at 0, 0, so the point to look at is
  // counted from where it lies.
  const { x, y } = window.bounds
  const isSeen = async () => {
    const picture = await desktop.screens.capture(desktop.screens.all()[0]!.id)
    return (await colourAt(picture, x + 100, y + 100)).colour.join() === '255,60,0,255'
  }
  expect(await isSeen()).toBe(false)
  await window.hide()
  await window.show({ focus: true })
  await vi.waitFor(async () => expect(await isSeen()).toBe(true))
  client.DestroyWindow(id)
})

test('takes pictures in the colours of the screen, and smaller ones for a choice', async () => {
  const { client, root } = other
  const id = client.AllocID()
  // With overrideRedirect the window manager leaves the window alone, so it lies without a frame
  // at 0, 0 and the points below can be fixed.
  client.CreateWindow(id, root, 0, 0, 200, 200, 0, 0, 0, 0, {
    overrideRedirect: 1,
    backgroundPixel: 0xff3c00,
  })
  client.MapWindow(id)
  const { screens } = desktop
  const display = screens.all()[0]!
  // Red, green and blue all differ, so channels in the wrong order would show.
  const colour = [0xff, 0x3c, 0, 0xff]
  await vi.waitFor(async () => {
    const { width, height } = display.bounds
    expect(await colourAt(await screens.capture(display.id), 100, 100)).toEqual({ width, height, colour })
  })
  const [source] = await screens.sources(['screen'], { width: 160, height: 160 })
  // The display of 1024 × 768 is fitted into the square with its proportions kept: 160 × 768 /
  // 1024 = 120. Point 10, 10 shows what lies near 64, 64, still within the window.
  expect(await colourAt(source!.thumbnail, 10, 10)).toEqual({ width: 160, height: 120, colour })

  // The library looks for "wayland" in this name, and asks the X server without it.
  vi.stubEnv('WAYLAND_DISPLAY', 'another')
  const [apart] = await screens.sources(['screen'], { width: 160, height: 160 })
  expect(await colourAt(apart!.thumbnail, 10, 10)).toEqual({ width: 160, height: 120, colour })
  vi.stubEnv('WAYLAND_DISPLAY', 'wayland-that-refuses')
  await expect(screens.capture(display.id)).rejects.toThrow('gives no picture')
  // where other users would see the picture, or be in its way
  expect(await readdir(tmpdir())).not.toContain('screenshot')
  vi.stubEnv('WAYLAND_DISPLAY', '')
  client.DestroyWindow(id)
})

test('opens addresses and files with the user’s programs, and says why not', async () => {
  const opener = join(folder, 'bin/xdg-open')
  await mkdir(dirname(opener))
  // The script notes each argument on a line of its own and ends with the given code, so a split
  // or altered address would be seen.
  const answer = (code: number) =>
    writeFile(opener, `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/opened'\nexit ${code}\n`, { mode: 0o755 })
  // In front of the others, so that this opener is found before an installed one.
  vi.stubEnv('PATH', `${dirname(opener)}:${process.env.PATH}`)
  const { files } = desktop
  await answer(0)
  // No shell stands between, so the brackets, the space and the quotes arrive as they are.
  expect(await files.openExternal('https://a.example/?q=$(id) "x"')).toBe(true)
  expect(await readFile(join(folder, 'opened'), 'utf8')).toBe('https://a.example/?q=$(id) "x"\n')
  // Not an address, so the opener is not even started. It would take this for an option.
  expect(await files.openExternal('--help')).toBe(false)
  // No file manager is there to point at the file, so its folder opens.
  await files.showInFolder(join(folder, 'a b/c.txt'))
  expect(await readFile(join(folder, 'opened'), 'utf8')).toBe(`${folder}/a b\n`)
  await answer(3)
  expect(await files.openExternal('unknown:x')).toBe(false)
  // Only setTimeout is held. The opener is a real process and ends in real time.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const opening = files.open('/tmp/x.unknown')
  // it looks for a program on a busy machine
  vi.advanceTimersByTime(5000)
  vi.useRealTimers()
  // The patience of 10,000 ms was set on the held clock, of which 5000 have passed. Had it run
  // out, opening would count as done; so the opener's code 3 decides.
  await expect(opening).rejects.toThrow('no program opens it')
})

test('registers a scheme with its command, and the browser that a terminal has named', async () => {
  vi.stubEnv('KORVANE_CHROMIUM', '/opt/my browser')
  // Each argument has a sign that the entry must guard. A percent sign is doubled, since a single
  // one begins a code such as %u. The backslash before a quote is doubled too, because the entry's
  // text is unescaped once before the command is taken apart.
  await desktop.application.registerScheme('zeq-test', ['/opt/my app/run', '--a="b"', '100%'])
  const file = join(folder, 'data/applications/korvane-zeq-test.desktop')
  expect(await readFile(file, 'utf8')).toContain(
    'Exec="/usr/bin/env" "KORVANE_CHROMIUM=/opt/my browser" "/opt/my app/run" "--a=\\\\"b\\\\"" "100%%" %u\n',
  )
  // The entry alone does not make it the default, so the system's own tool is asked.
  expect(tool('xdg-mime', 'query', 'default', 'x-scheme-handler/zeq-test').trim()).toBe(
    'korvane-zeq-test.desktop',
  )
})

test('moves files to the trash, two of one name too', async () => {
  const file = join(folder, 'a.txt')
  for (const text of ['one', 'two']) {
    await writeFile(file, text)
    // The second time the note a.txt.trashinfo exists already, so the loop goes on to copy 2 and
    // the name becomes a.2.txt.
    await desktop.files.moveToTrash(file)
  }
  expect((await readdir(join(folder, 'data/Trash/files'))).toSorted()).toEqual(['a.2.txt', 'a.txt'])
  expect(await readFile(join(folder, 'data/Trash/info/a.2.txt.trashinfo'), 'utf8')).toContain(
    `Path=${file}\n`,
  )
  // The file has gone by now, and the move fails before it writes a note.
  await expect(desktop.files.moveToTrash(file)).rejects.toThrow()
})

describe('dialogs', () => {
  const whenShown = async (title: string, ...keys: string[]) => {
    const search = ['search', '--onlyvisible', '--name', title]
    // While no window bears the title, xdotool fails and is asked again. A dialog is a program
    // that has to start first, hence the long limit. The keys go to whatever has the focus, so it
    // is settled before they are sent.
    await vi.waitFor(() => tool('xdotool', ...search, 'windowfocus', '--sync'), { timeout: 20_000 })
    tool('xdotool', 'key', '--delay', '50', ...keys)
  }

  // Return on the first button ends with 0 and on the second with 10, which are places 0 and 1. A
  // further button prints its label, and its place among the buttons is 2. Escape ends with 11,
  // which is no button, so the value for a cancelled dialog comes back.
  test.each([
    ['the default', { default: 0 }, 'Return', 0],
    ['another default', { default: 1 }, 'Return', 1],
    ['a further button', { buttons: ['确定', '取消', '屏蔽'] }, 'shift+Tab shift+Tab space', 2],
    ['that it was closed', { cancelled: 7 }, 'Escape', 7],
  ])('answer the pressed button: %s', async (title, options, keys, answer) => {
    // The angle brackets would break the message if it were read as markup.
    const message = '离开 <此> 网站？'
    const pressed = desktop.dialogs.ask({ title, message, buttons: ['离开', '取消'], ...options })
    await whenShown(title, ...keys.split(' '))
    expect(await pressed).toBe(answer)
  })

  // The entered text comes back sign for sign: the backslash and the n are two letters, not a line
  // break.
  test.each([
    ['ctrl+a 7 Return', { pressed: 0, text: '7' }],
    ['Return', { pressed: 0, text: 'a_b \\n' }],
    ['Escape', { pressed: -1, text: '' }],
  ])('answer the text that was entered: %s', async (keys, answer) => {
    const asked = desktop.dialogs.askText({
      message: '名称_一 <b>\\n',
      text: 'a_b \\n',
      buttons: ['确定', '取消', '屏蔽'],
    })
    // askText takes no title, so the dialog bears the usual one.
    await whenShown('Korvane', ...keys.split(' '))
    expect(await asked).toEqual(answer)
  })

  test('stand before their window, which takes no presses meanwhile', async () => {
    const { client, root, atoms } = other
    const coming = desktop.nativeWindows.next('crx_parent')
    const id = client.AllocID()
    // Mask 4 asks for button presses, which the display would otherwise not report to this
    // connection.
    client.CreateWindow(id, root, 0, 0, 500, 400, 0, 0, 0, 0, { eventMask: 4 })
    client.ChangeProperty(0, id, atoms.WM_CLASS, atoms.STRING, 8, Buffer.from('crx_parent\0Chromium\0'))
    client.MapWindow(id)
    const native = (await coming)!
    await native.hide()
    await native.show({ focus: false })
    let presses = 0
    other.on(id, ({ name }) => void (name === 'ButtonPress' && presses++))
    const press = () => tool('xdotool', 'mousemove', '--window', String(id), '5', '5', 'click', '1')
    // Only what the dialog looks at: whether the window can be seen, its state and its native
    // side.
    const parent = { visible: true, state: 'normal', native } as unknown as Window
    const chosen = desktop.dialogs.open({ title: 'held', parent })
    const found = await vi.waitFor(() => tool('xdotool', 'search', '--onlyvisible', '--name', 'held'), 20_000)
    const owner = () => other.numbers(Number(found), 'WM_TRANSIENT_FOR')
    await vi.waitFor(async () => expect(await owner()).toEqual([id]))
    press()
    await whenShown('held', 'Escape')
    await chosen
    // Counted after the dialog has ended, so that the first press had time to be reported.
    expect(presses).toBe(0)
    // Shows that the window has been let go, and that the count of 0 did not come from a press
    // that goes nowhere.
    press()
    await vi.waitFor(() => expect(presses).toBe(1))
    client.DestroyWindow(id)
  })

  test('answer the chosen file, or nothing', async () => {
    // The file does not exist yet, so Return is enough and no question about overwriting follows.
    const saved = desktop.dialogs.save({ title: 'save-one', defaultPath: join(folder, 'new.txt') })
    await whenShown('save-one', 'Return')
    expect(await saved).toBe(join(folder, 'new.txt'))
    const opened = desktop.dialogs.open({
      title: 'open-one',
      filters: [{ name: 'Images', extensions: ['png'] }],
    })
    await whenShown('open-one', 'Escape')
    expect(await opened).toEqual([])
  })

  test('say that they cannot open', async () => {
    // The tool then ends with 1, which is none of the codes for its buttons, so what it printed
    // becomes the error.
    vi.stubEnv('DISPLAY', ':4711')
    await expect(desktop.dialogs.save({})).rejects.toThrow('display')
    vi.stubEnv('DISPLAY', session.display)
  })

  test('begin within the given folder', async () => {
    // startArguments finds a folder and ends its path with a slash, so the dialog opens inside it
    // and Return chooses it.
    const chosen = desktop.dialogs.open({ title: 'open-two', defaultPath: folder, folders: true })
    await whenShown('open-two', 'Return')
    expect(await chosen).toEqual([folder])
  })
})

// The last one: from here on nobody new comes in.
test('a display that refuses the user says who may let him in', async () => {
  // Takes the right to connect from local users. Connections that are open already stay, so the
  // cleanup still works.
  tool('xhost', '-local:')
  await expect(openXServer()).rejects.toThrow(/refuses .*: xhost \+si:localuser:\w+$/)
})
