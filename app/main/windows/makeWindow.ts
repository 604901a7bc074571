import { BrowserMode, type WindowKind, windowKinds } from '#constant/browserKinds'
import { mainWindowSize } from '#constant/product'
import type { NativeArguments } from '#constant/records'
import { pageStart, windowStart } from '#main/pageStart'
import { isMac } from '#main/platform'
import type { BrelWindow, Shell, WindowKindPart } from '#main/types'
import { kindOptions, toWindowOptions } from '#main/windows/kindOptions'
import { isWebAddress } from '#main/windows/pageAddress'
import { keepAlive } from '#main/windows/pageHealth'
import { centredIn, displayOf } from '#main/windows/placement'
import { createBoundsMemory, returnKey } from '#main/windows/rememberedBounds'
import { ShellWindow } from '#main/windows/shellWindow'
import { wearTheme } from '#main/windows/theme'
import { tellPage } from '#main/windows/windowMessages'
import type { WindowPool } from '#main/windows/windowPool'
import type { Window, WindowOptions } from '#runtime/types'

type Options = BrelWindow['options']

interface Request {
  kind: WindowKind
  options: Options
  part: WindowKindPart
}

/** A page that has not told its end by then counts as ready. */
const loadPatience = 10_000
const widgetPartition = 'persist:widget'
const closeKey = isMac ? 'Cmd+W' : 'Ctrl+W'
/** Opens the settings of any program there. */
const macSettingsKey = 'Cmd+,'

/** Makes a window of a kind: out of the pool, in its place, with its page loaded. */
export function createWindowMaker(
  shell: Shell,
  pool: WindowPool,
  /** The window can be found from now on. */
  register: (window: ShellWindow) => void,
) {
  const { runtime } = shell
  const { logger } = shell.loggers
  const { screens } = runtime.desktop
  const mainWindow = () => shell.windowManager.mainWindow

  /** In the middle of its display, unless the maker says where. */
  function place(options: WindowOptions, modes: number): WindowOptions {
    const { x, y, width = mainWindowSize.width, height = mainWindowSize.height, center } = options
    if (!center && x !== undefined && y !== undefined) return options
    const displays = screens.all()
    const main = modes & BrowserMode.FollowMainWindow ? mainWindow()?.getBounds() : undefined
    const display = main ? displayOf(main, displays) : displays[0]!
    return { ...options, ...centredIn(display.workArea, { width, height }) }
  }

  function wrap(native: Window, { kind, options, part }: Request) {
    const { modes } = windowKinds[kind]
    const memory = createBoundsMemory({
      window: native,
      key: `bounds_${kind}`,
      modes,
      configuration: shell.configuration(),
      screens,
      logger,
    })
    const window = new ShellWindow(kind, native, options, memory, !part.showsWithoutFocus)
    register(window)
    watch(window, part)
    return window
  }

  function watch(window: ShellWindow, part: WindowKindPart) {
    const { nativeWindow, webContents: page } = window
    nativeWindow.on('close', event => {
      if (shell.isEnding || !window.staysAfterClosing) return
      event.prevent()
      void window.hide()
    })
    if (!part.hasOwnKeys) {
      page.claimKeys(isMac ? [closeKey, macSettingsKey] : [closeKey])
      page.on('key', key => {
        if (key === closeKey) window.close()
        if (key === macSettingsKey) shell.bus.emitToWin('app-system-settings', undefined, mainWindow())
      })
    }
    const closeLoading = `browser(${page.id}).closeLoading` as const
    const unhear = shell.router.on(closeLoading, () => page.send(closeLoading))
    nativeWindow.once('closed', unhear)
    page.on('domReady', () => void wearTheme(window, shell))
    shell.sessions.watchWindow(window)
    keepAlive(window, logger, shell)
    tellPage(window, shell.bus)
    part.setUp?.(window)
    part.followPage?.(window, page)
  }

  /** A widget may show a web page: it fills the window. */
  async function loadWebPage(window: ShellWindow, address: string, part: WindowKindPart) {
    const { nativeWindow } = window
    const { width, height } = nativeWindow.bounds
    const view = await nativeWindow.addView({
      session: runtime.session(widgetPartition),
      kind: 'web',
      data: { versionInfo: pageStart(shell).versionInfo },
    })
    window.webContents = view
    view.setBounds({ x: 0, y: 0, width, height }, { width: true, height: true })
    shell.sessions.watchView({ webContents: view })
    keepAlive(window, logger, shell)
    view.on('domReady', () => void wearTheme(window, shell))
    part.followPage?.(window, view)
    await shell.sessions.sendCookiesToWebContents(mainWindow()?.webContents, view)
    await view.load(address)
  }

  function locationOf({ kind, options, part }: Request) {
    const record = windowKinds[kind]
    return { hash: 'hash' in record ? record.hash : undefined, ...part.location, ...options.location }
  }
  const ownAddress = (request: Request) => shell.getURL(windowKinds[request.kind].entry, locationOf(request))

  async function load(window: ShellWindow, request: Request) {
    const { href } = locationOf(request)
    if (href && isWebAddress(href)) return loadWebPage(window, href, request.part)
    if (windowKinds[request.kind].entry === 'about:blank') return
    window.webContents.setData(windowStart(shell, request.options))
    await window.webContents.load(ownAddress(request))
  }

  /** The user waits for the main window: it is made with its page, where others begin with an empty one. */
  const comesWithPage = (request: Request) => request.kind === 'MessagerWindow' && !locationOf(request).href

  async function open(given: WindowOptions, request: Request) {
    const { modes } = windowKinds[request.kind]
    const placed = place(given, modes)
    if (!comesWithPage(request)) {
      return wrap(await pool.take(placed, (modes & BrowserMode.NotPreset) !== 0), request)
    }
    let window!: ShellWindow
    const withPage = {
      ...placed,
      show: false,
      page: ownAddress(request),
      data: windowStart(shell, request.options),
    }
    await runtime.windows.create(withPage, native => (window = wrap(native, request)))
    return window
  }

  /** When the window's document is there, and when it has loaded. */
  function bringPage(window: ShellWindow, request: Request) {
    const page = window.webContents
    const next = (event: 'navigated' | 'domReady' | 'stopped' | 'closed') =>
      new Promise<void>(done => page.once(event, () => done()))
    if (comesWithPage(request))
      return { loaded: page.loading ? Promise.race([next('stopped'), next('closed')]) : undefined }
    return {
      begun: next('navigated'),
      hears: next('domReady'),
      loaded: load(window, request).catch((error: unknown) =>
        logger.error('窗口页面加载失败', { kind: request.kind, error }),
      ),
    }
  }

  return async (
    kind: WindowKind,
    nativeArgs: NativeArguments,
    options: Options,
    part: WindowKindPart = {},
  ): Promise<ShellWindow> => {
    const { modes } = windowKinds[kind]
    const request = { kind, options, part }
    const window = await open(
      { ...kindOptions[kind], ...part.options, ...toWindowOptions(nativeArgs) },
      request,
    )
    try {
      // The main window is remembered only while somebody is signed in.
      if (kind !== 'MessagerWindow') await window.rememberBounds(true)
      else if (shell.configuration().get(returnKey)) await window.restoreBounds()
      if (modes & BrowserMode.SyncCookies) await shell.sessions.sendCookiesToBrelWindow(mainWindow(), window)
      const showsItself = (modes & BrowserMode.Immediate) !== 0 && options.show !== false
      const { begun, hears, loaded } = bringPage(window, request)
      if (showsItself && options.showLoading) {
        // The new document draws its cover first. Before that the window would be blank.
        await Promise.race([begun, loaded])
        await window.show()
      }
      const slow = new Promise<'slow'>(done => setTimeout(done, loadPatience, 'slow').unref())
      if ((await Promise.race([loaded, slow])) === 'slow') {
        logger.warn('窗口页面加载超时', { kind })
        // what it was sent now would go to the empty page before it
        if (window.webContents.kind === 'own') await Promise.race([hears, loaded])
      }
      if (showsItself && !options.showLoading && !window.isDestroyed()) await window.show()
      return window
    } catch (error) {
      await window.nativeWindow.destroy()
      throw error
    } finally {
      pool.fill()
    }
  }
}
