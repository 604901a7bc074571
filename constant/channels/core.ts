import type {
  BrowserInfo,
  ContextData,
  LeftStorage,
  LogRecord,
  PageProgram,
  RunReport,
  SharedContext,
  WindowPlacement,
} from '#constant/records'
import type { ActionReply, ActionRequest, BusMessage } from '#constant/actionRequest'

/** The shell core's channels. */
export interface CoreInvokes {
  /** One field, or the whole record; `context` of the bridge gives them their types. */
  'korvane.getContext'(field?: keyof ContextData): unknown
  'korvane.setContext'(partial: Partial<SharedContext>): void
  'korvane.perf.reportData'(): RunReport
  /** Page ids of the windows whose kind accepts the channel, but the caller's. */
  'dataSync.getReceivers'(channel: string): number[]
  'window.toggleMaximize'(): void
  'window.setFocus'(windowId: number): void
}

export interface CoreMessages {
  'asynchronous-message': [request: ActionRequest]
  'korvane.log': [entry: { module: 'App' | 'Conn' | 'Unhandle'; level: number; record: LogRecord }]
  sendToWebContents: [relay: { webContentsId: number; channel: string; args: unknown }]
  'window.stopFollowCusor': []
  [programRan: `browser(${number}).loadJsAndCss`]: [answer: { ok: boolean; error?: string }]
  [closeLoading: `browser(${number}).closeLoading`]: []
}

export interface CoreSyncs {
  'browser.getBrowserInfoWhenPreload'(): BrowserInfo
  'browser.consumePendingSessionStorage'(webContentsId: number): LeftStorage | null
}

/** What a page's `messaging` hears. */
export interface CorePageMessages {
  [program: `browser(${number}).loadJsAndCss`]: [program: PageProgram]
  'asynchronous-reply': [message: ActionReply | BusMessage]
  'main-process-messages': [message: { action: string; data: unknown }]
  'win-maximize': [placement: WindowPlacement]
  'win-unmaximize': [placement: WindowPlacement]
  'win-restore': [placement: WindowPlacement]
  'win-resize': [placement: WindowPlacement]
  'win-resized': [placement: WindowPlacement]
  'win-moved': [placement: WindowPlacement]
  'win-focus': []
  'win-blur': []
  /** The main window was shown or gained the focus. */
  'schedule-update-time': []
  /** The cache of the page's guest was cleared: load it anew. */
  'deep-clear-cache': []
  'did-finish-load': [page: { webContentsId: number; url: string }]
  'did-start-loading': [page: { webContentsId: number }]
  'did-stop-loading': [page: { webContentsId: number; url: string }]
  /** What the computer did not do for the user, in his words. */
  'desktop-refused': [message: string]
}
