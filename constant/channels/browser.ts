import type { WebPageInfo } from '#constant/dataSync'
import type {
  CreateOptions,
  CreateViewOptions,
  DownloadItem,
  NativeArguments,
  OpenWindowRequest,
  PageLocation,
  Point,
  ProcessInfoRow,
  ProcessUsage,
  SessionStorageSnapshot,
  Size,
  ZoomFactor,
} from '#constant/records'

interface ViewOffset extends Partial<Point>, Partial<Size> {
  centerX?: boolean
  centerY?: boolean
}

interface History {
  canGoBack: boolean
  canGoForward: boolean
}

interface OpenTab {
  webContentsId: number
  title: string
  url: string
  isShown: boolean
  request: WebPageInfo
}

/** What the service answers; false when nothing was sent, or the service did not take it. */
type UploadAnswer = false | string

export interface HostedPageMessage {
  webContentsId: number
  pageAddress: string
  messageOrigin: string
  /** Of the files that the user dropped on the page last. */
  droppedPaths: string[]
  tenantId: string
  [field: string]: unknown
}

/** Of a window message for a hosted page. */
export interface PostOptions {
  /** The origin of the web page that sent it. */
  from?: string
  /** The number of that page. */
  fromId?: number
  /** The origin that it is meant for. A page that has taken its place does not get it. */
  to?: string
}

/** Windows, tabs and diagnostics of the built-in browser. Pages and views are named by page id. */
export interface BrowserInvokes {
  'browser.createWindow'(kind: number, nativeArgs?: NativeArguments, options?: CreateOptions): number
  'browser.createView'(kind: number, nativeArgs?: NativeArguments, options?: CreateViewOptions): number
  'browser.closeWindow'(target: { browserType?: number; id?: number }): void
  /** Asks the user, where the page holds what he has written. */
  'browser.mayCloseView'(view: number): boolean
  /** Of all windows of the built-in browser. */
  'browser.mayCloseAll'(): boolean
  'browser.closeView'(view?: number): void
  'browser.focusView'(view: number): void
  /** 0 when no browser window is open. */
  'browser.getLastFocusedWindow'(): number
  'browser.setWindowFocus'(page: number): void
  'browser.getWidgetWebContentsId'(kind: number, bzid?: string): number
  'browser.openMainWindow'(): void
  'browser.startFollowCursor'(windowId: number): void
  'browser.moveTabToExistBrowserWindow'(view: number, place: { offset: ViewOffset }): number
  /** At the mouse, where a tab was pulled out to. `isWhole`: as near to it as the whole window is seen. */
  'browser.moveTabToNewBrowserWindow'(view: number, options?: { isWhole?: boolean }): number
  'browser.showView'(
    view: number,
    /** The view takes the keyboard, unless `focus` is false; with "kept" only when its window has it. */
    place: { offset?: ViewOffset; size?: [width: number, height: number]; focus?: boolean | 'kept' },
  ): History | undefined
  /** In the caller's window, with what they were opened with. */
  'browser.getTabs'(): OpenTab[]
  'browser.snapshot'(view: number): string | undefined
  'browser.refreshView'(view: number): void
  'browser.loadURL'(view: number, url: string): void
  'browser.redirect'(target: { webContentsId: number; url: string }): void
  'browser.goBack'(view: number): void
  'browser.goForward'(view: number): void
  'browser.getURL'(view: number): string | undefined
  'browser.copyURL'(view: number): void
  'browser.genURL'(entry: string, location?: PageLocation): string
  /** What has become of the address; nothing without one. */
  'browser.openSystemBrowser'(target: { url?: string; webContentsId?: number }): { via: string } | undefined
  'browser.markRedownload'(mark?: { url?: string; savePath?: string }): void
  'browser.downloadURL'(view: number, url: string): void
  /** Whether a browser window beside the caller's is open. */
  /** Those of the member's downloads that this run of the client knows. */
  'browser.getDownloads'(ids: readonly string[]): DownloadItem[]
  'browser.checkDownloadFilesExist'(paths?: string[]): Record<string, boolean>
  'browser.openDownloadedFile'(path: string): { ok: boolean; missing?: boolean; error?: string }
  'browser.showItemInFolder'(path: string): void
  'browser.copyText'(text: string): void
  'browser.injectTheme'(view: number, url: string): void
  /** Without a page, the caller's own. */
  'browser.zoomFactor'(page: number | null, zoom: ZoomFactor): void
  'browser.getAllProcessInfo'(): ProcessInfoRow[]
  /** The caller and its process. */
  'browser.measurePage'(): ProcessUsage
  /** Of the caller. */
  'browser.freeMemory'(): void
  'browser.takeHeapSnapshot'(target: { webContentsId?: number; title?: string; pid?: number }): void
  'browser.startProfiling'(): void
  'browser.stopProfiling'(): void
  'browser.garbageCollect'(page?: number): void
  'browser.kill'(pid: number): void
  'browser.uploadLogs'(source: string): UploadAnswer
  'browser.uploadSqlite'(source: string): UploadAnswer
  'browser.uploadTencentLogs'(source: string): UploadAnswer
  [toggle: `browser(${number}).toggleDevTools`]: () => void
}

export interface BrowserMessages {
  'browser.storePendingSessionStorage': [
    entry: { targetWebContentsId: number; snapshot: SessionStorageSnapshot },
  ]
  'browser.toggleDevTools': [page: number]
}

/** Between a browser window's strip, its tabs, its overlays and the main page. Numbers are page ids. */
export interface BrowserPageMessages {
  'browser.openWindow': [request: OpenWindowRequest]
  /** Without a page: it opens elsewhere, or not at all. */
  'browser.windowOpened': [
    opened: { url: string; proxyId?: string; webContentsId?: number; sourceWebContentsId?: number },
  ]
  'browser.windowClose': [page: number]
  /** A window message of a hosted page, whose frames may have sent it, with what the shell knows of them. */
  'browser.onPostMessage': [message: HostedPageMessage]
  'browser.downloadFile': [files: Record<string, unknown> | Record<string, unknown>[]]
  'dataSync.sendPostMessage': [data: unknown, options?: PostOptions]
  /** The user wants to see the transfer list. */
  'browser.tosee': []
  'browser.receiveMainMessage': [
    message: { type: 'UPDATE_TRANSFER'; hasTransferTask: boolean } | { type: 'WIN_FOCUS' },
  ]
  /** An overlay shows what lies under the route. */
  'browser.miniApp': [route: string, props?: Record<string, unknown>]
  'browser.onlyAddTabTitle': [tab: Record<string, unknown>]
  /** A tab was dropped on the strip of that page, which wants its record. */
  'browser.tabDropped': [tab: { webContentsId: number; page: number }]
  'browser.onlyRemoveTab': [page: number]
  /** The active tab without a page. */
  'browser.removeTab': [page?: number]
  'browser.removeDownloadTab': [page: number]
  'browser.refreshTab': []
  /** Its opener wants it to come forward. */
  'browser.showTab': [page: number]
  'browser.switchTab': [digit: string]
  'browser.toggleDevTools': []
  'browser.interruptLoading': [page: number]
  'browser.navBarStatus': [history: History & { webContentsId: number }]
  'browser.download.updated': [item: DownloadItem]
  'browser.download.done': [item: DownloadItem]
  'browser.download.action': [
    action: { type: 'open' | 'folder' | 'copy' | 'remove' | 'clear' | 'redownload'; id?: string },
  ]
  'browser.download.panelReady': []
  'browser.download.panelClosed': []
  /** Each page measures itself for the activity monitor. */
  'browser.activityDataCollect': [answerTo: number]
  'browser.activityData': [usage: ProcessUsage]
  'browser.garbageCollect': []
  'taskManager.getDetailInfo': [answerTo: number]
  'taskManager.getDetailInfoDone': [details: { name: string; content: unknown; size?: unknown }[]]
  [titled: `browser(${number}).titleUpdated`]: [
    page: { webContentsId: number; title: string; explicitSet: boolean },
  ]
  [icons: `browser(${number}).faviconUpdated`]: [page: { webContentsId: number; favicons: string[] }]
}
