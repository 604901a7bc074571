import { setTimeout as sleep } from 'node:timers/promises'
import { errorText } from '#constant/errorText'
import { type CaptureWindow, createCaptureWindows, pixelsOf } from '#main/capture/captureWindows'
import { savePicture } from '#main/capture/savePicture'
import { isLinux } from '#main/platform'
import { readStartOptions } from '#main/startOptions'
import type { BrelWindow, Shell } from '#main/types'
import { lastFocused } from '#main/windows/lastFocused'
import { whileUserRests } from '#main/windows/whileUserRests'

interface Request {
  caller: BrelWindow
  /** The caller's window would lie over what the user wants to take. */
  isHide: boolean
}

interface Capture {
  caller: BrelWindow
  isCallerHidden: boolean
  windows: readonly CaptureWindow[]
  letGo: () => void
}

/** Until the desktop has drawn what lay below the caller. */
const afterHiding = 200
/** A page that has not drawn its picture by then never will. */
const patience = 5000
const cancelKey = 'Esc'

const bytesOf = (address: string) => Buffer.from(address.slice(address.indexOf(',') + 1), 'base64')

/** Takes pictures of the screen: one capture at a time, over all displays. */
export function createCaptureManager(
  shell: Shell,
  { useWebrtc }: { useWebrtc: boolean } = readStartOptions({ root: '', built: '' }),
) {
  const { runtime, router, windowManager, getLang } = shell
  const { logger } = shell.loggers
  const { screens, shortcuts, clipboard, dialogs, power } = runtime.desktop
  const cache = createCaptureWindows(shell)
  let capture: Capture | undefined
  /** Waits for the windows; of several the latest. */
  let awaited: Request | undefined
  /** Page → what goes on when its picture is drawn. */
  const drawn = new Map<number, () => void>()

  windowManager.extend('CaptureWindow', {
    options: {
      alwaysOnTop: 'floating',
      taskbar: false,
      shadow: false,
      minimizable: false,
      background: '#000',
    },
    hasOwnKeys: true,
    setUp({ id, webContents, nativeWindow }) {
      webContents.on('crashed', reason => capture && void fail(capture, new Error(reason)))
      // by the desktop's own key: the picture of its display is gone, and the caller would stay away
      nativeWindow.once('closed', () => {
        if (!capture?.windows.some(({ window }) => window.id === id)) return
        end().catch((error: unknown) => logger.error('截图事件处理失败', { action: 'closed', error }))
      })
    },
  })

  /** The browser films one display without asking which. */
  const isFilmed = ({ windows }: Capture) => useWebrtc && windows.length === 1

  /**
   * What comes forward meanwhile, as a call does, lies below: the user would write there unseen. A window that is made
   * takes the keyboard as it comes, though it waits hidden.
   */
  function holdKeyboard(covers: readonly BrelWindow[]) {
    const giveBack = () => void lastFocused(covers)?.focus()
    const others = windowManager.every().filter(window => !covers.includes(window))
    const ends = others.map(({ nativeWindow }) => nativeWindow.on('focus', giveBack))
    ends.push(runtime.windows.on('created', giveBack))
    return () => ends.forEach(end => end())
  }

  /** Also without a picture: another program may wait for it. */
  const answer = ({ caller }: Pick<Capture, 'caller'>, dataURL?: string) =>
    caller.isDestroyed() || caller.webContents.send('shortCutCaptureFinished', dataURL)

  /** Whatever ends a capture ends here: the keys belong to the other programs again, the caller is back. */
  async function end(own = capture, dataURL?: string) {
    if (!own || own !== capture) return
    capture = undefined
    own.letGo()
    shortcuts.unregister(cancelKey)
    await Promise.all(
      own.windows.map(({ window }) => {
        if (window.isDestroyed()) return
        window.webContents.send('notify-clear-view')
        return window.hide()
      }),
    )
    if (own.isCallerHidden && !own.caller.isDestroyed()) await own.caller.nativeWindow.restore()
    if (dataURL && !own.caller.isDestroyed()) await own.caller.focus()
    answer(own, dataURL)
    cache.renewIfOld().catch((error: unknown) => logger.error('更新截图窗口失败', { error }))
  }

  async function tellFailure(error: unknown, caller: BrelWindow) {
    logger.error('截图失败', { error })
    await dialogs.ask({
      type: 'error',
      title: getLang('错误'),
      message: getLang('截图失败，请稍后重试'),
      detail: errorText(error),
      buttons: [getLang('确定')],
      parent: caller.isDestroyed() ? undefined : caller.nativeWindow,
    })
  }

  async function fail(own: Capture, error: unknown) {
    if (own !== capture) return
    await end(own)
    await tellFailure(error, own.caller)
  }

  /** Nobody sees the window before its page has drawn the display's picture. */
  async function cover(own: Capture, { window, display }: CaptureWindow) {
    const { webContents: page, nativeWindow } = window
    const thumbnail = isFilmed(own) ? undefined : await screens.capture(display.id)
    if (own !== capture) return
    // A page may film only after the user has done something in it.
    if (!thumbnail) await page.evaluate('0', { userGesture: true })
    const isDrawn = new Promise<void>(done => drawn.set(page.id, done))
    logger.info('发送截图图片', { displayId: display.id })
    page.send('capture-screen', { thumbnail, ...pixelsOf(display) })
    const slow = sleep(patience, 'slow' as const, { ref: false })
    if ((await Promise.race([isDrawn, slow])) === 'slow') throw new Error('the picture was not drawn')
    if (own !== capture) return
    await nativeWindow.show()
    // ended while it came up
    if (own !== capture) await nativeWindow.hide()
  }

  const takeCancelKey = (own: Capture) => shortcuts.register(cancelKey, () => void end(own))

  async function start({ caller, isHide }: Request, windows: readonly CaptureWindow[]) {
    const isCallerHidden = isHide && caller.nativeWindow.state !== 'fullScreen'
    const letGo = holdKeyboard(windows.map(({ window }) => window))
    const own = (capture = { caller, isCallerHidden, windows, letGo })
    try {
      await takeCancelKey(own)
      if (isCallerHidden) {
        await caller.nativeWindow.setState('minimized')
        await sleep(afterHiding)
      }
      if (own === capture) await Promise.all(windows.map(each => cover(own, each)))
    } catch (error) {
      await fail(own, error)
    }
  }

  async function finish(dataURL: string) {
    const caller = capture?.caller
    if (!caller) return
    logger.info('确认绘制')
    await end(capture, dataURL)
    try {
      await clipboard.write({ image: await runtime.images.convert(bytesOf(dataURL), { type: 'png' }) })
    } catch (error) {
      // else the user would paste what he had copied before
      await tellFailure(error, caller)
    }
  }

  const preparation = whileUserRests(power, async () => {
    if (capture || cache.areGood()) return
    await cache.ready().catch((error: unknown) => logger.error('更新截图窗口失败', { error }))
  })

  router.on('capture-event', (from, event) => {
    const window = windowManager.fromWebContentsId(from.id)
    const failed = (error: unknown) => logger.error('截图事件处理失败', { action: event.action, error })
    switch (event.action) {
      case 'img-load':
        return drawn.get(from.id)?.()
      case 'change-always-on-top':
        // Input methods open their lists above normal windows alone; on Linux above all.
        return isLinux ? undefined : window?.nativeWindow.change({ alwaysOnTop: 'normal' })
      case 'editing-text':
        // in a text the key takes back a word of the input method, or ends the text
        if (event.data) shortcuts.unregister(cancelKey)
        else if (capture) void takeCancelKey(capture).catch(failed)
        return
      case 'close-window':
        logger.info('取消绘制')
        return void end().catch(failed)
      case 'write-image':
        return void finish(event.data.dataURL).catch(failed)
      case 'download-file': {
        const caller = capture?.caller
        // The window is back by then, and the dialog lies before it.
        return void end()
          .then(() => savePicture(shell, bytesOf(event.data), caller))
          .catch(failed)
      }
    }
  })

  return {
    /** Pictures of displays that have changed are of no use. */
    async renew() {
      if (capture && !cache.areGood()) await end()
      await cache.renew()
    },
    async clean() {
      preparation.cancel()
      await end()
      cache.clean()
    },
    /** While one is under way another request changes nothing. */
    async launch(caller: BrelWindow, isHide = false) {
      if (capture) return
      const isWaiting = awaited !== undefined
      awaited = { caller, isHide }
      if (isWaiting) return
      const windows = await cache.ready().catch((error: unknown) => void tellFailure(error, caller))
      const request = awaited
      awaited = undefined
      logger.info('启动截图窗口')
      if (windows) await start(request, windows)
      else answer(request)
    },
    /** So that the first capture comes as quickly as all others. */
    prepare: preparation.plan,
  }
}
