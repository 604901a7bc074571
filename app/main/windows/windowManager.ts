import { setTimeout as sleep } from 'node:timers/promises'
import {
  BrowserMode,
  BrowserType,
  kindName,
  kindOf,
  kindRecord,
  type WindowKind,
  windowKinds,
} from '#constant/browserKinds'
import { type NativeArguments } from '#constant/records'
import { pageStart } from '#main/pageStart'
import { type BrelWindow, type Shell, type WindowKindPart, type WindowManager } from '#main/types'
import { kindOptions, toWindowOptions } from '#main/windows/kindOptions'
import { isWebAddress } from '#main/windows/pageAddress'
import { keepAlive } from '#main/windows/pageHealth'
import { centredIn, displayOf, reachable } from '#main/windows/placement'
import { createBoundsMemory } from '#main/windows/rememberedBounds'
import { ShellWindow } from '#main/windows/shellWindow'
import { tellPage } from '#main/windows/windowMessages'
import { createWindowPool } from '#main/windows/windowPool'
import { type WindowOptions } from '#runtime/types'

type Options = BrelWindow['options']

/** A page that has not told its end by then counts as ready. */
const loadPatience = 10_000
const widgetPartition = 'persist:widget'

const isWindowKind = (name: string | undefined): name is WindowKind =>
  name !== undefined && Object.hasOwn(windowKinds, name)

/** These wait hidden for their next use and keep no client running. */
const waitsHidden: readonly WindowKind[] = ['NotificationWindow', 'WidgetPaneWindow']

export function createWindowManager(shell: Shell): WindowManager {
  const { runtime } = shell
  const { logger } = shell.loggers
  const { screens } = runtime.desktop
  const pool = createWindowPool(runtime, logger)
  const windows = new Map<number, ShellWindow>()
  const making = new Map<WindowKind, Promise<ShellWindow>>()
  const parts: Partial<Record<WindowKind, WindowKindPart>> = {}

  const every = () => [...windows.values()]
  const ofKind = (kind: number) => every().filter(window => kindOf(window.browserType) === kindOf(kind))
  const mainWindow = () => ofKind(BrowserType.MessagerWindow)[0]

  /** In the middle of its display, unless the maker says where. */
  function place(options: WindowOptions, modes: number): WindowOptions {
    const { x, y, width = 1050, height = 630, center } = options
    if (!center && x !== undefined && y !== undefined) return options
    const displays = screens.all()
    const main = modes & BrowserMode.FollowMainWindow ? mainWindow()?.getBounds() : undefined
    const display = main ? displayOf(main, displays) : displays[0]!
    return { ...options, ...centredIn(display.workArea, { width, height }) }
  }

  async function open(kind: WindowKind, nativeArgs: NativeArguments, options: Options) {
    const { modes } = windowKinds[kind]
    const part = parts[kind]
    const given = {
      ...kindOptions[kind],
      ...part?.options,
      ...toWindowOptions(nativeArgs),
    }
    const native = await pool.take(place(given, modes), (modes & BrowserMode.NotPreset) !== 0)
    const memory = createBoundsMemory({
      window: native,
      key: `bounds_${kind}`,
      modes,
      configuration: shell.configuration(),
      screens,
      logger,
    })
    const window = new ShellWindow(kind, native, options, memory, !part?.showsWithoutFocus)
    windows.set(window.id, window)
    watch(window, part)
    return window
  }

  function watch(window: ShellWindow, part: WindowKindPart | undefined) {
    const { nativeWindow, webContents: page } = window
    const isMain = window.kind === 'MessagerWindow'
    nativeWindow.on('close', event => {
      if (shell.isEnding || !window.staysAfterClosing) return
      event.prevent()
      void window.hide()
    })
    nativeWindow.once('closed', () => {
      windows.delete(window.id)
      const keepsRunning = (other: ShellWindow) =>
        other.nativeWindow.visible || !waitsHidden.includes(other.kind)
      if (!every().some(keepsRunning) && !making.size) shell.quit()
    })
    if (!part?.hasOwnKeys) {
      page.claimKeys([process.platform === 'darwin' ? 'Cmd+W' : 'Ctrl+W'])
      page.on('key', () => window.close())
    }
    const closeLoading = `browser(${page.id}).closeLoading` as const
    nativeWindow.once(
      'closed',
      shell.router.on(closeLoading, () => page.send(closeLoading)),
    )
    shell.sessions.watchWindow(window)
    keepAlive(window, logger)
    tellPage(window, shell.bus, isMain)
    part?.setUp?.(window)
  }

  async function load(window: ShellWindow) {
    const { nativeWindow, webContents: page, options } = window
    const { entry = '', hash } = kindRecord(window.browserType)!
    const location = { hash, ...parts[window.kind]?.location, ...options.location }
    if (location.href && isWebAddress(location.href)) {
      const { width, height } = nativeWindow.bounds
      const view = await nativeWindow.addView({
        session: runtime.session(widgetPartition),
        kind: 'web',
        data: { versionInfo: pageStart(shell).versionInfo },
      })
      view.setBounds({ x: 0, y: 0, width, height }, { width: true, height: true })
      await shell.sessions.sendCookiesToWebContents(mainWindow()?.webContents, view)
      return view.load(location.href)
    }
    if (entry === 'about:blank') return
    page.setData({ ...pageStart(shell), loading: options.showLoading })
    return page.load(shell.getURL(entry, location))
  }

  async function make(kind: WindowKind, nativeArgs: NativeArguments, options: Options) {
    const { modes } = windowKinds[kind]
    const window = await open(kind, nativeArgs, options)
    try {
      // The main window is remembered only while somebody is signed in.
      if (kind !== 'MessagerWindow') await window.rememberBounds(true)
      if (modes & BrowserMode.SyncCookies) await shell.sessions.sendCookiesToBrelWindow(mainWindow(), window)
      const showsItself = (modes & BrowserMode.Immediate) !== 0 && options.show !== false
      const begun = new Promise<void>(done => window.webContents.once('navigated', () => done()))
      const loaded = load(window).catch((error: unknown) => logger.error('窗口页面加载失败', { kind, error }))
      if (showsItself && options.showLoading) {
        // The new document draws its cover first. Before that the window would be blank.
        await Promise.race([begun, loaded])
        await window.show()
      }
      const slow = sleep(loadPatience, 'slow' as const, { ref: false })
      if ((await Promise.race([loaded, slow])) === 'slow') logger.warn('窗口页面加载超时', { kind })
      if (showsItself && !options.showLoading && !window.isDestroyed()) await window.show()
      return window
    } catch (error) {
      await window.nativeWindow.destroy()
      throw error
    } finally {
      pool.fill()
    }
  }

  /** Of several requests for the one window of a kind the first makes it; the others wait, or try after it. */
  async function makeOne(
    kind: WindowKind,
    nativeArgs: NativeArguments,
    options: Options,
  ): Promise<ShellWindow> {
    const awaited = making.get(kind)
    if (awaited) {
      await awaited.catch(() => undefined)
      return makeOne(kind, nativeArgs, options)
    }
    const [existing] = ofKind(BrowserType[kind])
    if (existing && !existing.isDestroyed()) {
      const { modes } = windowKinds[kind]
      if (!(modes & BrowserMode.Lazy) && options.show !== false) {
        await existing.show()
        await existing.focus()
      }
      return existing
    }
    const made = make(kind, nativeArgs, options)
    making.set(kind, made)
    try {
      return await made
    } finally {
      making.delete(kind)
    }
  }

  function get(kind: number) {
    const found = ofKind(kind)
    const { modes = 0 } = kindRecord(kind) ?? {}
    return modes & BrowserMode.Singleton ? found[0] : found
  }

  const wrapperOf = (native: { id: number } | undefined) => native && windows.get(native.id)

  return {
    extend: (kind, part) => void Object.assign(parts, { [kind]: part }),

    async create(kind, nativeArgs = {}, options = {}) {
      const name = kindName(kind)
      if (!isWindowKind(name)) throw new Error(`not a kind of window: ${kind}`)
      const isSingle = (windowKinds[name].modes & BrowserMode.Singleton) !== 0
      return (isSingle ? makeOne : make)(name, nativeArgs, options)
    },
    get: get as WindowManager['get'],
    ofKind,
    every,
    destroy: kind => ofKind(kind).forEach(window => void window.nativeWindow.destroy()),
    destroyAll() {
      pool.end()
      for (const window of runtime.windows.all()) void window.destroy()
    },

    async repair(window) {
      const { nativeWindow, webContents } = window
      if (webContents.crashed) webContents.reload()
      nativeWindow.setOpacity(1)
      nativeWindow.change({ minSize: nativeWindow.options.minSize })
      const place = reachable(nativeWindow.bounds, screens.all())
      if (!nativeWindow.visible) await nativeWindow.setBounds(place)
    },

    fromId: id => windows.get(id),
    fromWebContentsId: id => wrapperOf(runtime.windows.ofPage(id)),
    get focusedWindow() {
      return wrapperOf(runtime.windows.focused)
    },
    get mainWindow() {
      const main = mainWindow()
      return main?.isDestroyed() ? undefined : main
    },
  }
}
