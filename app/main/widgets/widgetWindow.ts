/*
 * Gives widget windows their fixed size, their context menu and their ways of loading and moving.
 * The set-up is registered with the window manager once, and the returned functions serve the
 * message handlers. Each window has one state, shared by refresh, menu, reload and dragging.
 * Before a load or reload the main window's cookies are sent over, and since that takes time, the
 * window is checked again afterwards for having closed meanwhile.
 */
import { isWin } from '#main/platform'
import type { BrelWindow, Shell } from '#main/types'
import {
  isH5WidgetReloadUrl,
  isPageAddress,
  isWidgetErrorOrBlankUrl,
  stripTypeReloadParam,
  withRefreshCacheBust,
} from '#main/widgets/addresses'
import type { SavedWidgets } from '#main/widgets/savedWidgets'
import type { ContextMenu, MenuItem, Page, Size } from '#runtime/types'

interface WidgetState {
  size: Size
  /** Where a refresh leads when the page itself is lost. */
  initialUrl: string | undefined
  isOnTop: boolean
  isReloading: boolean
}

/** Widgets use no drag regions: the window follows the pointer by itself. */
const noDragRegions = 'html, body, body * { -webkit-app-region: no-drag !important; }'

const fixed = {
  resizable: false,
  maximizable: false,
  minimizable: false,
  fullScreenable: false,
  taskbar: false,
}

/** What a widget's window does beyond others. */
export function createWidgetWindows(
  shell: Pick<Shell, 'windowManager' | 'sessions' | 'loggers' | 'getLang'>,
  saved: SavedWidgets,
  remove: (window: BrelWindow) => unknown,
) {
  const { windowManager, sessions, getLang } = shell
  const { logger } = shell.loggers
  const states = new WeakMap<BrelWindow, WidgetState>()

  // Made at the first call and kept as long as the window object lives. The size read then is the
  // one setUp pins and moveBy sets again.
  function stateOf(window: BrelWindow): WidgetState {
    const known = states.get(window)
    if (known) return known
    const { width, height } = window.getBounds()
    const initialUrl = window.options.location?.href
    const state = { size: { width, height }, initialUrl, isOnTop: false, isReloading: false }
    states.set(window, state)
    return state
  }

  const isGone = (window: BrelWindow) => window.isDestroyed() || window.webContents.closed

  async function syncCookies(window: BrelWindow) {
    // A failed copy does not stop the reload, which goes ahead with the cookies the widget has.
    try {
      await sessions.sendCookiesToBrelWindow(windowManager.mainWindow, window)
    } catch (err) {
      logger.warn('小组件刷新前同步 cookie 失败', { bzid: window.bzid, err })
    }
  }

  /** Where the widget belongs, when its page has lost its way. */
  function resolveRefreshUrl(window: BrelWindow): string | undefined {
    const state = stateOf(window)
    const { url } = window.webContents
    const savedUrl = saved.find(window.bzid)?.url
    // In order of preference: the address the widget was given, the saved one, the page's own
    // unless it is an error page. The first http, https or file address wins; a widget with only
    // an isolated-app address gives undefined, and the caller reloads the page instead.
    const known = [state.initialUrl, savedUrl, isWidgetErrorOrBlankUrl(url) ? undefined : url]
    if (savedUrl) state.initialUrl = savedUrl
    return known.find(address => address !== undefined && isPageAddress(address))
  }

  async function reloadWithCookies(window: BrelWindow) {
    if (isGone(window)) return
    await syncCookies(window)
    if (isGone(window)) return
    const { webContents: page, bzid } = window
    if (isPageAddress(page.url) && !isWidgetErrorOrBlankUrl(page.url)) {
      logger.info('小组件刷新当前页（忽略缓存）', { bzid })
      return page.reload({ ignoreCache: true })
    }
    const address = resolveRefreshUrl(window)
    if (address) {
      logger.info('小组件刷新回到初始 URL', { bzid })
      try {
        // The await keeps a failed load inside the try, so that the reload below can follow. An
        // address with t=1 goes out with the present milliseconds in its place.
        return await page.load(withRefreshCacheBust(address))
      } catch (err) {
        logger.warn('小组件刷新 loadURL 初始地址失败，回退 reload', { bzid, err })
      }
    }
    if (!page.closed) page.reload({ ignoreCache: true })
  }

  /** The schedule's page wants to be loaded anew. */
  async function handleH5WidgetReload(window: BrelWindow, url: string) {
    const state = stateOf(window)
    if (state.isReloading || isGone(window) || !isH5WidgetReloadUrl(url)) return
    // Set before the first await, so a second navigation during the cookie copy finds the flag and
    // does nothing.
    state.isReloading = true
    logger.info('检测到 H5 小组件重新加载，同步 cookie 后重载', { bzid: window.bzid })
    try {
      await syncCookies(window)
      // Without type=reload the new address no longer matches, so its own navigation starts no
      // further load.
      if (!isGone(window)) await window.webContents.load(stripTypeReloadParam(url))
    } catch (err) {
      logger.warn('H5 重新加载后 loadURL 失败', { bzid: window.bzid, err })
    } finally {
      state.isReloading = false
    }
  }

  async function openContextMenu(window: BrelWindow, { x, y }: Pick<ContextMenu, 'x' | 'y'>) {
    const state = stateOf(window)
    const items: MenuItem[] = [
      { id: 'pin', label: getLang(state.isOnTop ? '取消置顶' : '置顶组件') },
      { id: 'refresh', label: getLang('刷新') },
      { type: 'separator' },
      { id: 'remove', label: getLang('移除') },
      { id: 'inspect', label: getLang('检查') },
    ]
    const commands: Record<string, () => unknown> = {
      pin() {
        state.isOnTop = !state.isOnTop
        window.nativeWindow.change({ alwaysOnTop: state.isOnTop ? 'floating' : 'normal' })
      },
      refresh: () => reloadWithCookies(window),
      remove: () => remove(window),
      inspect: () => window.webContents.openDevTools(),
    }
    const chosen = await window.nativeWindow.popUpMenu(items, { x, y })
    // No choice does nothing, and the window may have closed while the menu was open.
    if (chosen && !isGone(window)) await commands[chosen]?.()
  }

  async function keepFromDragging({ bzid }: BrelWindow, page: Page) {
    try {
      await page.insertStyle(noDragRegions)
    } catch (err) {
      logger.warn('注入小组件 no-drag 样式失败', { bzid, err })
    }
  }

  function followPage(window: BrelWindow, page: Page) {
    page.on('domReady', () => void keepFromDragging(window, page))
    page.on('navigated', ({ url }) => void handleH5WidgetReload(window, url))
    page.on('contextMenu', at => void openContextMenu(window, at))
  }

  windowManager.extend('WidgetWindow', {
    options: fixed,
    hasOwnKeys: true,
    showsWithoutFocus: !isWin,
    setUp(window) {
      const { size } = stateOf(window)
      window.nativeWindow.change({ ...fixed, minSize: size, maxSize: size })
      window.nativeWindow.setAllWorkspaces(true)
    },
    followPage,
  })

  return {
    reloadWithCookies,

    /** Another address for an open widget. */
    async load(window: BrelWindow, url: string) {
      await syncCookies(window)
      if (isGone(window)) return
      // A later refresh of a lost page leads here, no longer to the address the window was opened
      // with.
      stateOf(window).initialUrl = url
      logger.info('桌面小组件加载页面', { bzid: window.bzid })
      try {
        await window.webContents.load(url)
      } catch (err) {
        logger.error('加载 widget URL 失败', { bzid: window.bzid, err })
      }
    },

    moveBy(window: BrelWindow, moveX = 0, moveY = 0) {
      // Text, NaN or Infinity is dropped, a missing move counts as 0, and 0 with 0 moves nothing.
      if (!Number.isFinite(moveX) || !Number.isFinite(moveY) || (!moveX && !moveY)) return
      const { x, y } = window.nativeWindow.normalBounds
      // Rounded to whole pixels: x 100 moved by -10.4 gives 90. The size comes from the state and
      // not from the present bounds, so many small moves cannot make it drift.
      const place = { x: Math.round(x + moveX), y: Math.round(y + moveY), ...stateOf(window).size }
      window.nativeWindow
        .setBounds(place)
        .catch((err: unknown) => logger.warn('小组件拖拽移动窗口失败', { err, moveX, moveY }))
    },
  }
}
