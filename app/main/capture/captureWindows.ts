import { BrowserType } from '#constant/browserKinds'
import type { BrelWindow, Shell } from '#main/types'
import type { Display } from '#runtime/types'

const longestUse = 6 * 3_600_000

/** Left of all displays. */
const outOfSight = -10_000

export interface CaptureWindow {
  window: BrelWindow
  display: Display
}

const sidesOf = ({ id, bounds: { x, y, width, height }, scale }: Display) =>
  [id, x, y, width, height, scale].join()

/** The display's size in its own pixels. */
export function pixelsOf({ bounds, scale }: Display) {
  const factor = Number((scale || 1).toFixed(4))
  return {
    screenWidth: Math.ceil(bounds.width * factor),
    screenHeight: Math.ceil(bounds.height * factor),
  }
}

/**
 * A page takes the size of its window only when that is shown. So it is, where nobody sees it: on the highest level,
 * as window managers bring others back to the edge of the screen.
 */
async function rehearse({ nativeWindow }: BrelWindow, { bounds }: Display) {
  const { alwaysOnTop } = nativeWindow.options
  nativeWindow.change({ alwaysOnTop: 'screenSaver' })
  await nativeWindow.setBounds({ ...bounds, x: outOfSight })
  await nativeWindow.show({ focus: false })
  await nativeWindow.hide()
  nativeWindow.change({ alwaysOnTop })
  await nativeWindow.setBounds(bounds)
}

/** One window over each display, made before it is needed and hidden between captures. */
export function createCaptureWindows(shell: Shell, now = Date.now) {
  const { runtime, windowManager, loggers } = shell
  const { screens } = runtime.desktop
  let made: CaptureWindow[] = []
  let making: Promise<void> | undefined
  let madeAt = 0

  async function makeOne(display: Display): Promise<CaptureWindow> {
    const window = await windowManager.create(BrowserType.CaptureWindow, display.bounds, { show: false })
    window.nativeWindow.setAllWorkspaces(true)
    await rehearse(window, display)
    loggers.logger.info('完成缓存窗口', { displayId: display.id, id: window.id })
    return { window, display }
  }

  const drop = () => {
    for (const { window } of made) void window.nativeWindow.destroy()
    made = []
  }

  async function makeAll() {
    drop()
    const results = await Promise.allSettled(screens.all().map(makeOne))
    made = results.flatMap(result => (result.status === 'fulfilled' ? [result.value] : []))
    const failed = results.find(result => result.status === 'rejected')
    if (failed) {
      drop()
      throw failed.reason
    }
    madeAt = now()
  }

  /** A display may have come, gone or changed since, and a window may be gone. */
  const areGood = () =>
    made.length > 0 &&
    made.every(({ window }) => !window.isDestroyed() && !window.webContents.crashed) &&
    made.map(({ display }) => sidesOf(display)).join(' ') === screens.all().map(sidesOf).join(' ')

  async function ready(): Promise<readonly CaptureWindow[]> {
    loggers.logger.info('调用缓存窗口', { count: made.length, isMaking: Boolean(making) })
    await making
    if (!areGood()) await (making ??= makeAll().finally(() => (making = undefined)))
    return made
  }

  return {
    ready,
    areGood,
    /** Only where there are some: who never captures has none. */
    async renew() {
      if (!made.length && !making) return
      await making
      if (!areGood()) await ready()
    },
    async renewIfOld() {
      if (now() - madeAt <= longestUse) return
      drop()
      await ready()
    },
    clean() {
      loggers.logger.info('清理缓存')
      drop()
    },
  }
}
