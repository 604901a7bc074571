import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { BrowserType, kindOf, kindRecord } from '#constant/browserKinds'
import { defaultSettings } from '#constant/deploymentSettings'
import { createMessages } from '#main/messages/index'
import { createSessions } from '#main/sessions/index'
import { type FakePage, fakeRuntime, FakeWindow } from '#main/testing/fakeRuntime'
import { createConfigurations } from '#main/settings/configuration'
import { createTrayIcon } from '#main/tray/trayIcon'
import type { BrelView, BrelWindow, Loggers, Shell } from '#main/types'

type Line = { level: string; message: unknown; values: unknown[] }

const loggersInto = (lines: Line[]) => {
  const logger = new Proxy({} as Loggers['logger'], {
    get:
      (_target, level: string) =>
      (message: unknown, ...values: unknown[]) =>
        void lines.push({ level, message, values }),
  })
  return new Proxy({} as Loggers, { get: () => logger })
}

/** A window wrapper around played ones. */
export interface PlayedWindow extends BrelWindow {
  native: FakeWindow
  page: FakePage
}

/** The shell's own parts as they are, on a played runtime with played windows. */
export function fakeShell() {
  const profile = mkdtempSync(join(tmpdir(), 'shell-'))
  const played = fakeRuntime(profile)
  const log: Line[] = []
  const windows: PlayedWindow[] = []
  const views: BrelView[] = []

  const holderOf = (pageId: number) => {
    const page = played.runtime.page(pageId)
    const held = [pageId, page?.host?.id]
    return windows.find(
      window =>
        !window.isDestroyed() &&
        (held.includes(window.page.id) ||
          views.some(view => view.owner === window && held.includes(view.webContents.id))),
    )
  }

  function addWindow(kind: number, options: Partial<BrelWindow> = {}): PlayedWindow {
    const native = new FakeWindow()
    const page = played.addPage()
    let isClosed = false
    const window = {
      id: 100 + windows.length,
      browserType: kind | BrowserType.BrelWindow,
      browserMode: kindRecord(kind)?.modes ?? 0,
      native,
      page,
      nativeWindow: native.window,
      webContents: page.page,
      lastFocusedTime: windows.length,
      show: native.show,
      hide: native.hide,
      focus: async () => void (native.focused = true),
      close: () => void (isClosed = true),
      isDestroyed: () => isClosed,
      getBounds: () => native.bounds,
      rememberBounds: async () => false,
      ...options,
    } as unknown as PlayedWindow
    windows.push(window)
    return window
  }

  const open = () => windows.filter(window => !window.isDestroyed())
  const ofKind = (kind: number) => open().filter(window => kindOf(window.browserType) === kindOf(kind))
  const isMany = (kind: number) => ((kindRecord(kind)?.modes ?? 0) & 2) !== 0
  const shell = {
    runtime: played.runtime,
    loggers: loggersInto(log),
    deployment: defaultSettings(),
    ctx: { appDomains: {}, apiDomains: {}, statistics: { pageInvokes: 0, invokeHandlers: 0 } },
    windowManager: {
      extend() {},
      create: async (kind: number) => ofKind(kind)[0] ?? addWindow(kind),
      get: (kind: number) => (isMany(kind) ? ofKind(kind) : ofKind(kind)[0]),
      ofKind,
      every: open,
      destroy: (kind: number) => ofKind(kind).forEach(window => window.close()),
      fromId: (id: number) => open().find(window => window.id === id),
      fromWebContentsId: holderOf,
      destroyAll: () => windows.forEach(window => window.close()),
      get mainWindow() {
        return ofKind(BrowserType.MessagerWindow)[0]
      },
    },
    viewManager: { fromWebContentsId: (id: number) => views.find(view => view.webContents.id === id) },
    mainStore: new Map(),
    configuration: createConfigurations(profile).open,
    netProxy: { fetch },
    getLang: (text: string) => text,
    getAppPath: (...parts: string[]) => join(import.meta.dirname, '../../..', ...parts),
    getBuiltPath: (...parts: string[]) => join(import.meta.dirname, '../../../dist', ...parts),
    beforeQuit() {},
    afterQuit() {},
  } as unknown as { -readonly [Name in keyof Shell]: Shell[Name] }
  Object.assign(shell, createMessages(shell))
  shell.sessions = createSessions(shell)
  shell.trayIcon = createTrayIcon(shell)

  return {
    shell: shell as Shell,
    ...played,
    profile,
    log,
    windows,
    addWindow,
    /** A page that lies over a window. */
    addView(owner: PlayedWindow, kind: number, partition = 'persist:browserview') {
      const page = played.addPage(kind === BrowserType.TabView ? 'tab' : 'own', partition)
      const view = { id: page.id, browserType: kind | BrowserType.BrelView, webContents: page.page, owner }
      views.push(view as unknown as BrelView)
      return page
    },
    /** A web page among the elements of an own page. */
    addGuest(host: FakePage, partition = 'persist:webview') {
      const guest = played.addPage('guest', partition)
      guest.host = host.page
      host.emit('guest', guest.page)
      return guest
    },
  }
}
