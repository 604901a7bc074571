/*
 * Plays screen captures through their actions, with a fake shell whose windowManager makes played
 * windows. A capture lays one covering window over each display: ask speaks for the page that
 * wants the picture, tell for a covering page. A cover is shown once its page has said img-load,
 * so the tests poll shown() before they act on it. The manager's work goes on after a call has
 * returned, which is why results are polled as well.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { beforeEach, expect, it, vi } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { captureActions } from '#main/actions/capture'
import { createCaptureManager } from '#main/capture/captureManager'
import { fakeShell, type PlayedWindow } from '#main/testing/fakeShell'
import type { WindowKindPart } from '#main/types'

/**
 * The scale of 1.25 is what makes the pages hear of 1600 by 1000 for a display of 1280 by 800.
 */
const displays = [0, 1280].map((x, index) => {
  const bounds = { x, y: 0, width: 1280, height: 800 }
  return { id: index + 1, bounds, workArea: bounds, scale: 1.25, primary: index === 0 }
})

let client: ReturnType<typeof fakeShell>
let main: PlayedWindow
/** Pages that do not answer have crashed or hang. */
let drawsPictures: boolean
beforeEach(() => {
  client = fakeShell()
  drawsPictures = true
  const { shell, stage } = client
  stage.setDisplays(displays)
  let setUp: WindowKindPart['setUp']
  Object.assign(shell.windowManager, {
    // Keeps the set-up that the capture code hands in, so that create below can run it on each
    // window, as the real manager would.
    extend: (_kind: string, part: WindowKindPart) => (setUp = part.setUp),
    async create(kind: number) {
      const window = client.addWindow(kind)
      Object.assign(window, { isDestroyed: () => window.page.closed })
      Object.assign(window.native, { visible: false, destroy: async () => void (window.page.closed = true) })
      Object.assign(window.page, { crashed: false })
      // Notes each message and answers capture-screen at once, as a page does that has drawn its
      // picture. With drawsPictures false the answer never comes.
      window.page.send = (channel, ...args) => {
        window.page.sent.push([channel, ...args])
        if (channel === 'capture-screen' && drawsPictures) void tell(window, { action: 'img-load' })
      }
      setUp?.(window)
      return window
    },
  })
  // Comes after the windowManager is patched, so that the capture code meets the patched extend
  // and create.
  shell.router.registerActions(captureActions(shell))
  main = client.addWindow(BrowserType.MessagerWindow)
})

const ask = (action: string, data?: unknown) => client.ipc.invoke(main.page, action, data)
const tell = (window: PlayedWindow, event: unknown) => client.ipc.send(window.page, 'capture-event', event)
/**
 * Windows that were closed stay in the client's list, so they are left out here, like the one that
 * asks.
 */
const covers = () => client.windows.filter(window => window !== main && !window.isDestroyed())
const shown = () => covers().filter(({ native }) => native.visible)
/**
 * A capture holds its key as long as it runs, so a registered key is the sign of one.
 */
const isRunning = () => client.stage.keys.size > 0

it('covers every display, gives the picture to who asked, and then waits hidden', async () => {
  // Not awaited, so that the second request arrives while the first still waits for its windows.
  void ask('cut-screen', {})
  await ask('cut-screen', { isHide: true })
  await expect.poll(() => shown().length).toBe(2)
  // the later of two requests that waited for the windows counts
  expect(main.native.state).toBe('minimized')
  expect(covers()[1]!.page.sent).toMatchObject([
    ['capture-screen', { screenWidth: 1600, screenHeight: 1000, thumbnail: expect.any(Uint8Array) }],
  ])
  // A request during a capture adds no windows: there are still two covers further down.
  await ask('cut-screen', {})

  // The picture passes through unchanged, so the clipboard's bytes can be compared with the word
  // that went in.
  Object.assign(client.shell.runtime, { images: { convert: async (picture: Uint8Array) => picture } })
  const dataURL = `data:image/jpeg;base64,${btoa('picture')}`
  await tell(covers()[0]!, { action: 'write-image', data: { dataURL } })
  await expect.poll(() => main.page.sent).toContainEqual(['shortCutCaptureFinished', dataURL])
  // The covers are hidden but not destroyed, the caller is back from its minimised state, and the
  // key is free again.
  expect([shown().length, covers().length, main.native.state, isRunning()]).toEqual([0, 2, 'normal', false])
  expect(covers().map(({ page }) => page.sent.at(-1))).toEqual([['notify-clear-view'], ['notify-clear-view']])
  const copied = await client.shell.runtime.desktop.clipboard.readImage()
  expect(Buffer.from(copied!).toString()).toBe('picture')
})

it('says so when the picture did not get into the clipboard', async () => {
  await ask('cut-screen', {})
  await expect.poll(() => shown().length).toBe(2)
  Object.assign(client.shell.runtime, { images: { convert: async () => Promise.reject(new Error('no')) } })
  await tell(covers()[0]!, { action: 'write-image', data: { dataURL: 'data:image/jpeg;base64,' } })
  await expect.poll(() => client.stage.dialogs).toMatchObject([{ kind: 'ask', options: { type: 'error' } }])
  // The covers go even when the picture is lost; otherwise they would lie over the dialog.
  expect(shown()).toEqual([])
})

it('lets the page take the picture of the one display there is, where the client was started so', async () => {
  client.stage.setDisplays(displays.slice(0, 1))
  const manager = createCaptureManager(client.shell, { useWebrtc: true })
  await manager.launch(client.shell.windowManager.fromWebContentsId(main.page.id)!)
  await expect.poll(() => shown().length).toBe(1)
  const [, screen] = covers()[0]!.page.sent[0]!
  // No thumbnail comes along, as the page takes the picture itself, but it still needs the size in
  // real pixels.
  expect(screen).toEqual({ thumbnail: undefined, screenWidth: 1600, screenHeight: 1000 })
})

it.each([
  [
    'no display gives its picture',
    () => vi.spyOn(client.shell.runtime.desktop.screens, 'capture').mockRejectedValue('no'),
  ],
  ['a page crashes', () => void (drawsPictures = false)],
])('brings the caller back and says why when %s', async (_, arrange) => {
  // The cases are functions because client is made anew before each test and does not exist yet
  // when the table is read.
  arrange()
  await ask('cut-screen', { isHide: true })
  if (!drawsPictures) {
    // The crash has to come after the page was sent its task and before it answers, so the test
    // waits for that one message.
    await expect.poll(() => covers()[1]?.page.sent.length).toBe(1)
    covers()[1]!.page.emit('crashed', 'killed')
  }
  await expect.poll(() => client.stage.dialogs).toMatchObject([{ kind: 'ask', options: { type: 'error' } }])
  expect([main.native.state, shown().length, isRunning()]).toEqual(['normal', 0, false])
})

it('keeps the keyboard when a call brings the client forward below it, or a window is made', async () => {
  await ask('cut-screen', {})
  await expect.poll(() => shown().length).toBe(2)
  const windows = client.shell.runtime.windows as unknown as { emit(event: string): void }
  // Takes the keyboard from all covers, lets the event happen, and tells whether one of them has
  // taken it back.
  const isBack = (happens: () => void) => {
    covers().forEach(({ native }) => (native.focused = false))
    happens()
    return covers().some(({ native }) => native.focused)
  }
  const ways = [() => main.native.emit('focus'), () => windows.emit('created')]
  expect(ways.map(isBack)).toEqual([true, true])
  client.stage.press('Esc')
  // Once Esc has ended the capture, the same events must leave the keyboard alone.
  expect(ways.map(isBack)).toEqual([false, false])
})

it('leaves the key to a text while one is written', async () => {
  await ask('cut-screen', {})
  await expect.poll(() => shown().length).toBe(2)
  const write = (data: boolean) => tell(covers()[0]!, { action: 'editing-text', data })
  await write(true)
  // The key is released while the covers stay, so here no key does not mean that the capture is
  // over.
  expect(isRunning()).toBe(false)
  await write(false)
  await expect.poll(isRunning).toBe(true)
  // the text goes with its picture
  await write(true)
  await tell(covers()[0]!, { action: 'close-window' })
  // The end of the text arrives after the capture has closed and must not register the key again.
  await write(false)
  expect([shown().length, isRunning()]).toEqual([0, false])
})

it('ends with the key, and asks again where a picture goes that could not be saved', async () => {
  await ask('cut-screen', {})
  await expect.poll(() => shown().length).toBe(2)
  client.stage.press('Esc')
  await expect.poll(() => shown().length).toBe(0)
  // a program may wait for a picture
  await expect.poll(() => main.page.sent).toEqual([['shortCutCaptureFinished', undefined]])

  // so it does when the desktop closes one of its windows
  await ask('cut-screen', { isHide: true })
  await expect.poll(() => shown().length).toBe(2)
  const [closed] = covers()
  // The page is marked as closed before the event, as the handlers would otherwise still find a
  // living window.
  closed!.page.closed = true
  closed!.native.emit('closed')
  await expect.poll(() => [shown().length, main.native.state, isRunning()]).toEqual([0, 'normal', false])

  await ask('cut-screen', {})
  await expect.poll(() => shown().length).toBe(2)
  const path = join(mkdtempSync(join(tmpdir(), 'capture-')), 'picture.jpeg')
  // The answers are used in turn: a path that cannot be written, 0 in the error dialog to be asked
  // again, and then a path that works.
  client.stage.answer('/nowhere/picture.jpeg')
  client.stage.answer(0)
  client.stage.answer(path)
  await tell(covers()[0]!, { action: 'download-file', data: `data:image/jpeg;base64,${btoa('picture')}` })
  await expect.poll(() => existsSync(path) && readFileSync(path, 'utf8')).toBe('picture')
  // The second dialog is the error, between the two that ask for a path.
  expect(client.stage.dialogs[1]!.options).toMatchObject({
    message: expect.stringContaining('保存截图错误，详情为'),
  })
  rmSync(dirname(path), { recursive: true })
})

it('makes its windows for the first capture while the user rests', async () => {
  vi.useFakeTimers()
  await ask('prepare-screen-cache')
  await vi.advanceTimersByTimeAsync(10_000)
  // Ten seconds pass without windows, as the user is not idle yet; with five idle seconds the next
  // ten bring them, still hidden.
  expect(covers()).toEqual([])
  client.stage.idleSeconds = 5
  await vi.advanceTimersByTimeAsync(10_000)
  expect([covers().length, shown().length]).toEqual([2, 0])
  vi.useRealTimers()
})

it('has one window for each display that is there now, and none without a reason', async () => {
  await ask('update-screen-cache')
  // An update alone makes no windows as long as there was no capture or preparation.
  expect(covers()).toEqual([])
  await ask('cut-screen', {})
  await expect.poll(() => shown().length).toBe(2)
  client.stage.setDisplays(displays.slice(0, 1))
  await ask('update-screen-cache')
  // With one display gone its window goes too, and the capture that was running ends.
  expect([covers().length, shown().length, isRunning()]).toEqual([1, 0, false])
  await ask('cut-screen', {})
  await expect.poll(() => shown().length).toBe(1)
  await ask('clean-screen-cache')
  expect([covers().length, isRunning()]).toEqual([0, false])
})
