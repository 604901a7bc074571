import {
  BrowserMode,
  BrowserType,
  kindName,
  kindOf,
  kindRecord,
  type WindowKind,
  windowKinds,
} from '#constant/browserKinds'
import type { NativeArguments } from '#constant/records'
import type { BrelWindow, Shell, WindowKindPart, WindowManager } from '#main/types'
import { createWindowMaker } from '#main/windows/makeWindow'
import { reachable } from '#main/windows/placement'
import type { ShellWindow } from '#main/windows/shellWindow'
import { createWindowPool } from '#main/windows/windowPool'

type Options = BrelWindow['options']

const isWindowKind = (name: string | undefined): name is WindowKind =>
  name !== undefined && Object.hasOwn(windowKinds, name)

/** These wait hidden for their next use and keep no client running. */
const waitsHidden: readonly WindowKind[] = [
  'NotificationWindow',
  'WidgetPaneWindow',
  'CaptureWindow',
  'ImageWindow',
  'TabBrowserWindow',
]

export function createWindowManager(shell: Shell): WindowManager {
  const { runtime } = shell
  const { screens } = runtime.desktop
  const pool = createWindowPool(runtime, shell.loggers.logger)
  const windows = new Map<number, ShellWindow>()
  const making = new Map<WindowKind, Promise<ShellWindow>>()
  const parts: Partial<Record<WindowKind, WindowKindPart>> = {}

  const every = () => [...windows.values()]
  const ofKind = (kind: number) => every().filter(window => kindOf(window.browserType) === kindOf(kind))
  const mainWindow = () => ofKind(BrowserType.MessagerWindow)[0]

  const keepsRunning = (window: ShellWindow) =>
    window.nativeWindow.visible || !waitsHidden.includes(window.kind)

  /** A window that is being made may take the place of the last one, or be the one that has closed. */
  async function quitAfterLast() {
    await Promise.allSettled(making.values())
    if (!every().some(keepsRunning) && !making.size) shell.quit()
  }

  const make = createWindowMaker(shell, pool, window => {
    windows.set(window.id, window)
    window.nativeWindow.once('closed', () => {
      windows.delete(window.id)
      void quitAfterLast()
    })
  })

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
      parts[kind]?.onWanted?.(existing)
      // Somebody wants to see it now, however short ago it came back the last time.
      if (existing.webContents.crashed) existing.webContents.reload()
      if (!(modes & BrowserMode.Lazy) && options.show !== false) {
        await existing.show()
        if (!parts[kind]?.showsWithoutFocus) await existing.focus()
      }
      return existing
    }
    const made = make(kind, nativeArgs, options, parts[kind])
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
      return isSingle ? makeOne(name, nativeArgs, options) : make(name, nativeArgs, options, parts[name])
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
