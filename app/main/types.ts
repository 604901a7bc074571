import type {
  DownloadItem,
  AppDomains,
  Bounds,
  ContextData,
  CreateOptions,
  CreateViewOptions,
  LanguageTable,
  LeftStorage,
  LogRecord,
  NativeArguments,
  PageLocation,
  SharedContext,
} from '#constant/records'
import type { BrowserType, ViewKind, WindowKind } from '#constant/browserKinds'
import type { InvokeChannels, ShellMessages, SyncChannels } from '#constant/channels'
import type { ShellEvents } from '#constant/events'
import type { DeploymentSettings } from '#constant/deploymentSettings'
import type { NetProxy } from '#main/netProxy'
import type { TrayIcon } from '#main/tray/trayIcon'
import type { Download, Page, Runtime, Session, View, Window, WindowOptions } from '#runtime/types'

/**
 * What the shell's parts know of each other. `Shell` is put together once, at start. A part that is made before
 * others looks them up here when it needs them, not earlier.
 */
export interface Shell {
  readonly runtime: Runtime
  readonly ctx: QorContext
  readonly loggers: Loggers
  readonly windowManager: WindowManager
  readonly viewManager: ViewManager
  readonly router: MessageRouter
  readonly bus: EventBus
  readonly sessions: Sessions
  /** On the service's own hosts, as the application service has named them. */
  readonly applicationPages: Set<string>
  /** With which web pages may sign the user in. */
  readonly signInTokens: Set<string>
  readonly netProxy: NetProxy
  readonly trayIcon: TrayIcon
  /** A preferences file of the user-data folder, "Preferences_" without a name. */
  configuration(fileName?: string): Configuration
  updateDotEnv(entries: { key: string; value: string }[]): Promise<DotEnvAnswer>
  /** Addresses and keys of the deployment. Empty as long as a first start has found no service. */
  readonly deployment: DeploymentSettings
  /** Asks the service for them again, and where the company's own server is. Rejects when it cannot be reached. */
  seekDeployment(): Promise<{ settings: DeploymentSettings; server: string | undefined }>
  /** Pages come from the development server. */
  readonly development: boolean
  /** What starts this client: program and arguments. */
  readonly startCommand: readonly string[]
  /** What lasts until the client ends. */
  readonly mainStore: Map<string, unknown>
  /** The application folder, joined with the parts. */
  getAppPath(...parts: string[]): string
  /** Programs, preloads and pages as they were built. */
  getBuiltPath(...parts: string[]): string
  /** The exports of a plug-in in the application folder; none when it is missing or does not load. */
  loadNativeModule(path: string): Record<string, unknown>
  getURL(entry: string, location?: PageLocation): string
  /** The page that says why another one did not load. */
  getErrorURL(route: string, query: PageLocation['query']): string
  /** The table's entry for the text, else the text. */
  getLang(text: string): string
  setLang(table: LanguageTable): void
  /** `lastWord` comes when all is closed: it tells the user why, and answers whether he wants the client back. */
  quit(code?: number, lastWord?: () => Promise<boolean>): void
  quitAndRelaunch(): void
  /** For a start that came while the client was on its way out: it begins anew afterwards, with the link. */
  comeBack(link?: string): void
  /** The client is on its way out: closed windows are not hidden but gone. */
  readonly isEnding: boolean
  /** Finishes an update that was left at the last end. Answers whether the client had better wait for it. */
  resumeUpdate(): Promise<boolean>
  /** Done before the windows close, in the order of adding. A step that fails is logged, and the next one runs. */
  beforeQuit(name: string, step: () => unknown): void
  /** Done when all is closed, unless the client begins anew. */
  afterQuit(name: string, step: () => unknown): void
}

export interface QorContext extends ContextData {
  appDomains: AppDomains
  /** The signed-in member's open database. */
  database: DatabaseHandle | null
  readonly router: { push(link: string, options?: { isOutside?: boolean }): Promise<BrelWindow> }
  readonly statistics: Statistics
  /** Whether logs of the type are written. */
  isOpened(logType: number): boolean
  setProcessEnv(name: string, value: string): void
  /** Takes what pages may set; a change of `userInfo` opens, switches or closes the database first. */
  update(partial: Partial<SharedContext>): Promise<void>
}

export interface DatabaseHandle {
  execSql(method: string, sql: string, ...values: unknown[]): Promise<unknown>
  getExecSqlTimes(): Promise<number>
  initialize(): Promise<void>
  terminate(): Promise<true>
}

export interface Statistics {
  uncaughtErrors: number
  unhandledRejections: number
  pageInvokes: number
  invokeHandlers: number
}

export interface Logger {
  debug: LogCall
  info: LogCall
  warn: LogCall
  error: LogCall
  fatal: LogCall
}
type LogCall = (record: string | LogRecord, ...values: unknown[]) => void

export interface Loggers {
  readonly logger: Logger
  readonly webLogger: Logger
  readonly socketLogger: Logger
  readonly unhandleLogger: Logger
  readonly dbLogger: Logger
}

export type DotEnvAnswer = { status: 'success' } | { status: 'failed'; path: string; e: string }

export interface Configuration {
  get(key: string): unknown
  set(key: string, value: unknown): Promise<void>
  remove(key: string): Promise<void>
}

// -------------------------------------------------------------------------------------------- windows

/** A window with its kind. */
export interface BrelWindow {
  readonly id: number
  /** Kind bit and carrier bit. */
  readonly browserType: number
  readonly browserMode: number
  readonly nativeWindow: Window
  readonly webContents: Page
  readonly metaData: Record<string, unknown>
  readonly bzid: string | undefined
  /** By the process's own clock, which nobody sets back. Until the first focus the time of creation. */
  readonly lastFocusedTime: number
  readonly options: CreateOptions & { fromWebContentsId?: number }
  show(): Promise<void>
  hide(): Promise<void>
  focus(): Promise<void>
  /** Hides a kind that stays; anything else closes. */
  close(): void
  isDestroyed(): boolean
  getBounds(): Bounds
  addBrelView(view: BrelView, bounds: Partial<Bounds>): Promise<void>
  removeBrelView(view: BrelView): void
  getBrowserViews(): readonly View[]
  /** Remembers the bounds at once. */
  handleSaveBounds(): void
  /**
   * On: the window goes where it was left and from then on is remembered. Off: what it is now is saved, later
   * places are not. The main window is remembered only while somebody is signed in.
   */
  /** Answers whether the window was brought back to its place of an earlier time. */
  rememberBounds(on: boolean): Promise<boolean>
  /** A download that the window's own page began. */
  onWillDownload?(download: Download): void
}

export interface BrelView {
  /** Page id while the page lives. */
  readonly id: number
  readonly browserType: number
  readonly nativeView: View
  readonly webContents: Page
  readonly metaData: Record<string, unknown>
  readonly owner: BrelWindow | undefined
  entry: string
  /** Waits for the first document of its site. */
  storage?: LeftStorage
  lastFocusedTime: number
  lastFocusedBounds: Bounds | undefined
  /** Lays the view there. Its right and bottom edges follow the window's, but for a parked view. */
  place(bounds: Bounds): void
  /** Loads `entry` with what its maker gave for it; nothing without one. */
  loadURL(): Promise<void>
  close(): void
}

/**
 * What a kind of window has beyond the others. Whoever builds the kind registers it with `extend`; `setUp` then
 * listens to `nativeWindow` and `webContents`.
 */
export interface WindowKindPart {
  options?: WindowOptions
  /** Before its page runs. */
  setUp?(window: BrelWindow): void
  /** Somebody asks for the one window of the kind, and it is there already. */
  onWanted?(window: BrelWindow): void
  /** Each page that the window shows, before it loads: its own, and a web page that fills it. */
  followPage?(window: BrelWindow, page: Page): void
  /** Comes up without taking the keyboard. */
  showsWithoutFocus?: boolean
  /** Control or Command with W does not close it. */
  hasOwnKeys?: boolean
  /** Where its page lies, when the maker says nothing. */
  location?: PageLocation
}

export interface ViewKindPart {
  userAgent?(given: string | undefined): string | undefined
  /** Before its page runs. */
  setUp?(view: BrelView): void
}

type MultiInstanceKind = (typeof BrowserType)['CaptureWindow' | 'TabBrowserWindow' | 'WidgetWindow']
type SingletonKind = (typeof BrowserType)[Exclude<
  WindowKind,
  'CaptureWindow' | 'TabBrowserWindow' | 'WidgetWindow'
>]

export interface WindowManager {
  extend(kind: WindowKind, part: WindowKindPart): void
  create(
    kind: number,
    nativeArgs?: NativeArguments,
    options?: CreateOptions & { fromWebContentsId?: number },
  ): Promise<BrelWindow>
  get(kind: MultiInstanceKind): readonly BrelWindow[]
  get(kind: SingletonKind): BrelWindow | undefined
  /** The windows of a kind that is only known as a number. */
  ofKind(kind: number): readonly BrelWindow[]
  /** Every window that somebody uses, the pool's not among them. */
  every(): readonly BrelWindow[]
  destroy(kind: number): void
  /** Every window, the pool's too; the client then ends. */
  destroyAll(): void
  repair(window: BrelWindow): Promise<void>
  fromId(windowId: number): BrelWindow | undefined
  /** The window whose own page, view or guest it is. */
  fromWebContentsId(pageId: number): BrelWindow | undefined
  readonly focusedWindow: BrelWindow | undefined
  readonly mainWindow: BrelWindow | undefined
}

export interface ViewManager {
  extend(kind: ViewKind, part: ViewKindPart): void
  create(
    kind: number,
    nativeArgs?: NativeArguments,
    options?: CreateViewOptions & { ownerBrelWindow?: BrelWindow },
  ): Promise<BrelView>
  fromWebContentsId(pageId: number): BrelView | undefined
  get(): readonly BrelView[]
}

// ------------------------------------------------------------------------------------------- sessions

/** Cookies, downloads and permissions: called for each window and view when it is made. */
export interface Sessions {
  watchWindow(window: BrelWindow): void
  watchView(view: Pick<BrelView, 'webContents'>): void
  /** Gives the target the cookies of the source, when its kind wants them. */
  sendCookiesToBrelWindow(source: BrelWindow | undefined, target: BrelWindow): Promise<void>
  sendCookiesToWebContents(source: Page | undefined, target: Page): Promise<void>
  copyCookies(source: Session, target: Session): Promise<void>
  /** What the next downloads of the window's page do: ask for a place, or go to the downloads folder. */
  setQuietDownloads(window: BrelWindow, isQuiet: boolean): void
  /** The next download of the address goes to the path without asking, for half a minute. */
  markRedownload(url?: string, savePath?: string): void
  /** How these downloads of the browser stand. Those of other members and of earlier runs are missing. */
  downloadStates(ids: readonly string[]): DownloadItem[]
}

// ------------------------------------------------------------------------------------------- messages

export interface EventBus {
  /** To every window whose page subscribed to the event. */
  emit<Event extends keyof ShellEvents>(event: Event, data: ShellEvents[Event]): void
  emitToPage(event: string, data: unknown, page: Page | undefined): void
  /** To one window, subscribed or not. */
  emitToWin(event: string, data: unknown, window: BrelWindow | undefined): void
  isSubscribed(pageId: number, event: keyof ShellEvents): boolean
  dropPage(pageId: number): void
}

/**
 * The sender is the page itself, as the runtime tells it. `windowManager.fromWebContentsId(from.id)` gives its
 * window.
 */
export interface MessageRouter {
  /** Answers a page's `invoke`. */
  handle<Channel extends keyof InvokeChannels>(
    channel: Channel,
    handler: Handler<InvokeChannels[Channel]>,
  ): void
  removeHandler(channel: keyof InvokeChannels): void
  /** Hears a page's `send`. The answered function ends it. */
  on<Channel extends keyof ShellMessages>(
    channel: Channel,
    listener: (from: Page, ...args: ShellMessages[Channel]) => void,
  ): () => void
  /** Answers a page that stands still meanwhile. */
  onSync<Channel extends keyof SyncChannels>(channel: Channel, handler: Handler<SyncChannels[Channel]>): void
  /** Every action is at once an invoke channel and answers `cmdAsync`. */
  registerActions(actions: ActionTable): void
  /** As when the window's own page asks for it. Rejects when nobody has such an action. */
  runAction(window: BrelWindow, action: string, data?: unknown): Promise<unknown>
  /** An action that concerns the asking page, whatever window holds it. */
  answerPage<Data>(action: string, handler: (from: Page, data: Data) => unknown): void
}

type Handler<Signature> = Signature extends (...args: infer Args) => infer Answer
  ? (from: Page, ...args: Args) => Answer | Promise<Answer>
  : never

/** The calling window comes first, then what the page gave. */
export type ActionTable = Record<string, (window: BrelWindow, ...args: never[]) => unknown>

/** Keeps each action's own types, which is how the pages know them. */
export const defineActions = <Actions extends ActionTable>(actions: Actions): Actions => actions
