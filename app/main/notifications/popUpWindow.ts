import { BrowserType } from '#constant/browserKinds'
import type { Bounds } from '#constant/records'
import { computeTargetBounds, notificationGeometry } from '#main/notifications/geometry'
import type { BrelWindow, Shell } from '#main/types'

const { WINDOW_WIDTH, WINDOW_MIN_HEIGHT, TASKBAR_FALLBACK_RESERVE } = notificationGeometry

const sides = ['x', 'y', 'width', 'height'] as const
const isThere = (actual: Bounds, target: Bounds) =>
  sides.every(side => Math.abs(actual[side] - target[side]) <= 1)

/** The one window of all pop-ups. It is made before the first one comes, and waits hidden between them. */
export function createPopUpWindow(
  { runtime, windowManager, loggers }: Pick<Shell, 'runtime' | 'windowManager' | 'loggers'>,
  /** Of the pop-up that it shows. */
  currentHeight: () => number,
) {
  const { logger } = loggers
  const { screens } = runtime.desktop
  let isWatching = false
  let opening: Promise<BrelWindow> | undefined

  windowManager.extend('NotificationWindow', { showsWithoutFocus: true, hasOwnKeys: true })

  const find = (): BrelWindow | undefined => {
    const window = windowManager.get(BrowserType.NotificationWindow)
    return window?.isDestroyed() ? undefined : window
  }

  async function place(height = currentHeight()) {
    const native = find()?.nativeWindow
    if (!native) return
    const { workArea, bounds } = screens.all()[0]!
    const { workAreaCorrupted, ...target } = computeTargetBounds({ workArea, bounds, height })
    await native.setBounds(target)
    const extra = { target, actual: native.bounds, workArea, bounds }
    if (workAreaCorrupted) {
      logger.warn('工作区与显示器范围相同，按显示器范围并预留任务栏高度定位', {
        ...extra,
        reserve: TASKBAR_FALLBACK_RESERVE,
      })
    } else if (!isThere(native.bounds, target)) {
      logger.warn('setBounds 未生效，实际 bounds 与目标不一致', extra)
    }
  }

  function followDisplays() {
    if (isWatching) return
    isWatching = true
    for (const event of ['added', 'removed', 'changed'] as const) {
      screens.on(event, () => {
        logger.info('检测到显示器变化，重新定位通知窗口', { event })
        void place()
      })
    }
  }

  async function make() {
    const known = find()
    if (known && !known.webContents.crashed) return known
    logger.info('创建通知窗口')
    const size = { width: WINDOW_WIDTH, height: WINDOW_MIN_HEIGHT }
    return windowManager.create(BrowserType.NotificationWindow, size, { show: false })
  }

  return {
    find,
    place,
    /** With its page, still hidden when it is new. It can be found before its page hears anything. */
    open() {
      followDisplays()
      return (opening ??= make().finally(() => (opening = undefined)))
    },
  }
}
