/**
 * The desktop runtime as the shell sees it. Chromium shows the pages; `Desktop` stands for the services of the
 * operating system. Handles are opaque, arguments and answers are plain data. What is only told about (address,
 * title, bounds, state) is a property that always holds the latest value; what does something is a function.
 *
 * Headless, everything keeps its contract in memory. Where that shows, a comment begins with "Headless:".
 */

/** Subscriptions. `on` and `once` answer the function that ends them. */
export interface Events<All extends Record<string, unknown[]>> {
  on<Name extends keyof All>(event: Name, listener: (...args: All[Name]) => void): () => void
  once<Name extends keyof All>(event: Name, listener: (...args: All[Name]) => void): () => void
}

/** An event that a listener can stop by calling `prevent` before it returns. */
export interface Preventable {
  prevent(): void
}

export interface Point {
  x: number
  y: number
}
export interface Size {
  width: number
  height: number
}
export interface Bounds extends Point, Size {}

// ---------------------------------------------------------------------------------------------- start

/** What the browser's process needs. */
export interface LaunchOptions {
  /** The user-data folder. A folder in use by another client makes the start fail with `ProfileInUse`. */
  profile: string
  headless: boolean
  /** Opens a debugging port for test drivers on loopback; 0 takes any free one. Off when missing. */
  debugPort?: number
  /** The folder of the client's own pages, or the address of a development server that serves them. */
  pages: string
  /** Of the client's windows, where the desktop shows one: a PNG file, 256 pixels wide. */
  icon: string
  /** Own pages may film a display (`getDisplayMedia`) without the browser asking the user which. */
  filmsScreen?: boolean
  /** Draws without the graphics card. */
  withoutAcceleration?: boolean
  /** The browser's program, when it is not `chromium` on the PATH. */
  chromium?: string
}

/** What its windows and pages need. */
export interface RuntimeOptions {
  /** Scripts (files) that run before a page's own code; they find `PageRuntime` as the variable `runtime`. */
  preloads: Partial<Record<PageKind, string>>
  desktop: Desktop
  /** Stands in every user agent: 'korvane/8.5.2'. */
  product?: string
  /** Which local files own pages may read by address (`fileAddress`). Nothing when missing. */
  mayReadFile?: (path: string, from: Page) => boolean
  /** A text of the runtime's own, written in Chinese, as the user reads it. */
  translate?: (text: string) => string
  /** Web views show local files of packages alone. The same name, part of a host's, for all that belongs together. */
  packageOf?: (path: string) => string | undefined
  /** Where own pages call and fetch with the session's cookies: `https://im.example.com`, `http://127.0.0.1:8080`. */
  serviceOrigins?: Iterable<string>
}

export type StartOptions = LaunchOptions & RuntimeOptions

/** How the browser ended that nobody had asked to. */
export interface BrowserEnd {
  code: number | null
  signal: string | null
  /** The graphics card's part had crashed again and again: without acceleration it would have gone on. */
  byGraphics: boolean
}

export interface Runtime extends Events<{ browserGone: [BrowserEnd] }> {
  readonly desktop: Desktop
  readonly windows: Windows
  readonly ipc: Ipc
  readonly images: Images
  /** `<origin>/index.html` is the address of an own page; any other origin is a web page. */
  readonly origin: string
  /** User agent of pages that were given none. */
  readonly userAgent: string
  /** The number behind `debugPort`, once the browser has told it. */
  readonly debugPort?: number
  /** One object for each partition ('persist:work'); the own pages' session without a name. */
  session(partition?: string): Session
  sessions(): Session[]
  page(id: number): Page | undefined
  pages(): Page[]
  /** The address under which own pages read a local file, byte ranges included. */
  fileAddress(path: string): string
  setServiceOrigins(origins: Iterable<string>): void
  /** One setting for all sessions. */
  setProxy(proxy: ProxyRules): Promise<void>
  /** Asked when a proxy (never a web server) wants a name and a password. */
  onProxyLogin(answer: (proxy: { host: string; port: number }) => Login | undefined): void
  processes(): Promise<ProcessInfo[]>
  /** Records what the browser does until the answered function is called, which writes the file. */
  trace(file: string): Promise<() => Promise<void>>
  /** Closes every window without asking, then the browser; ends when the profile is free again. */
  stop(): Promise<void>
}

export interface Login {
  username: string
  password: string
}
export type ProxyRules =
  | { mode: 'direct' | 'system' }
  | {
      mode: 'fixed'
      scheme: 'http' | 'https' | 'socks4' | 'socks5'
      host: string
      port: number
      bypass?: string[]
    }
  | { mode: 'script'; url: string }

export interface ProcessInfo {
  pid: number
  type: 'Browser' | 'Tab' | 'Utility' | 'Sandbox helper' | 'GPU' | 'Unknown'
  title: string
  /** Percent of one core; private memory in bytes. */
  cpu: number
  memory: number
  /** The pages that the process shows. */
  pages: number[]
}

// -------------------------------------------------------------------------------------------- windows

export interface Windows extends Events<{ created: [Window]; allClosed: [] }> {
  /** `receive` gets the window before anything that its page says is heard. */
  create(options?: WindowOptions, receive?: (window: Window) => void): Promise<Window>
  all(): Window[]
  get(id: number): Window | undefined
  /** The window that holds the page, as its own page, a view or a guest in either. */
  ofPage(pageId: number): Window | undefined
  readonly focused: Window | undefined
}

export interface WindowOptions extends Partial<Bounds> {
  /** An own page: 'index.html?x=1#route'. Empty when missing. */
  page?: string
  /** What the page's preload finds as `runtime.data`, after each load. */
  data?: unknown
  title?: string
  /** Hidden when false; `show` brings it up. A hidden window loads and runs its page. */
  show?: boolean
  /** Without x and y. */
  center?: boolean
  /** The system's own frame and title bar. */
  frame?: boolean
  /** Where the system has no transparent windows this is the background colour instead. */
  transparent?: boolean
  background?: string
  minSize?: Size
  maxSize?: Size
  resizable?: boolean
  movable?: boolean
  minimizable?: boolean
  maximizable?: boolean
  fullScreenable?: boolean
  closable?: boolean
  taskbar?: boolean
  shadow?: boolean
  alwaysOnTop?: StackLevel
  parent?: Window
}

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullScreen'
/** 'floating' lies above normal windows, 'popUpMenu' above these, 'screenSaver' above everything. */
export type StackLevel = 'normal' | 'floating' | 'popUpMenu' | 'screenSaver'

export type WindowEvents = {
  shown: []
  hidden: []
  focus: []
  blur: []
  /** Every step, then once `…ed` when it has come to rest. */
  move: [Bounds]
  moved: [Bounds]
  resize: [Bounds]
  resized: [Bounds]
  state: [state: WindowState, before: WindowState]
  /** The user or `close` wants it closed. */
  close: [Preventable]
  closed: []
}
export interface Window extends Events<WindowEvents> {
  readonly id: number
  readonly page: Page
  /** From the lowest to the topmost. */
  readonly views: readonly View[]
  readonly bounds: Bounds
  /** Bounds of the normal state. */
  readonly normalBounds: Bounds
  readonly state: WindowState
  /** The same, but of a minimised window what it was before. */
  readonly shownState: WindowState
  readonly visible: boolean
  readonly focused: boolean
  readonly closed: boolean
  readonly title: string
  readonly options: Readonly<WindowOptions>

  show(options?: { focus?: boolean }): Promise<void>
  hide(): Promise<void>
  focus(): Promise<void>
  setState(state: WindowState): Promise<void>
  /** Brings a minimised window back as it was. */
  restore(): Promise<void>
  /** Missing members keep their value. */
  setBounds(bounds: Partial<Bounds>): Promise<void>
  center(): Promise<void>
  setTitle(title: string): void
  /** Sizes, buttons, stacking, taskbar, parent: whatever of `WindowOptions` can still change. */
  change(
    options: Pick<
      WindowOptions,
      | 'minSize'
      | 'maxSize'
      | 'resizable'
      | 'movable'
      | 'minimizable'
      | 'maximizable'
      | 'fullScreenable'
      | 'closable'
      | 'taskbar'
      | 'alwaysOnTop'
      | 'parent'
      | 'background'
    >,
  ): void
  setOpacity(opacity: number): void
  readonly opacity: number
  setAllWorkspaces(on: boolean): void
  /** False takes no mouse and no keys. */
  setEnabled(on: boolean): void
  /** Asks for the user's attention until the window is focused. */
  flash(on: boolean): void
  /** A fraction; nothing removes it. */
  setProgress(fraction: number | undefined): void
  /** Keeps the window out of pictures of the screen, where the system can. */
  setContentProtection(on: boolean): void

  /** A page laid over the window's own. */
  addView(options: ViewOptions): Promise<View>
  /** A menu at a point of the window; the id of the chosen entry, nothing when it was dismissed. */
  popUpMenu(items: readonly MenuItem[], at?: Point): Promise<string | undefined>

  /** Asks through `close` first. */
  close(): void
  /** Closes without asking. */
  destroy(): Promise<void>
}

export interface ViewOptions {
  /** With a session the view shows web pages; without one it shows own pages, transparent where they are. */
  session?: Session
  /** Web pages: which preload runs. Own pages always have 'own'. */
  kind?: 'tab' | 'web'
  url?: string
  data?: unknown
  userAgent?: string
  bounds?: Bounds
  visible?: boolean
}

export interface View extends Page {
  readonly bounds: Bounds
  readonly visible: boolean
  /** `stretch`: these edges follow the window's when it is resized. */
  setBounds(bounds: Bounds, stretch?: { width?: boolean; height?: boolean }): void
  setVisible(on: boolean): void
  toTop(): void
  /** Goes on in another window under the same id. The page is loaded again there. */
  moveTo(window: Window): Promise<void>
}

// ---------------------------------------------------------------------------------------------- pages

/**
 * own: the client's pages, in windows and views. tab: web pages in a browser tab. web: other web pages that a
 * window shows. guest: web views that an own page has put among its elements.
 */
export type PageKind = 'own' | 'tab' | 'web' | 'guest'

export interface LoadOptions {
  referrer?: string
  post?: { body: Uint8Array; contentType?: string }
  userAgent?: string
}

export type PageEvents = {
  /** The document is there, pictures may still come. Every load. */
  domReady: []
  loaded: []
  /** Another document is asked for. The present one stays until it comes, and `stopped` follows. */
  started: []
  /** Nothing loads any more, whether it worked or not. */
  stopped: []
  failed: [LoadFailure]
  navigated: [{ url: string; inPage: boolean }]
  titled: [title: string]
  icons: [urls: string[]]
  /** The page wants another window. It never gets one by itself: the listener decides what happens. */
  openRequested: [OpenRequest]
  /** An own page wants to go to an address that is not an own page. It stays where it is. */
  leaveRefused: [url: string]
  contextMenu: [ContextMenu]
  /** One of the keys of `claimKeys`; the page does not get it. */
  key: [key: string]
  /** The page asks the user before it is left. Unless a listener decides it is left without asking. */
  leaving: [{ decide(mayLeave: Promise<boolean>): void }]
  fullScreen: [on: boolean]
  crashed: [reason: string]
  /** Its elements hold a new web view. */
  guest: [Page]
  devTools: [open: boolean]
  closeRequested: []
  closed: []
}
export interface Page extends Events<PageEvents> {
  readonly id: number
  readonly kind: PageKind
  readonly session: Session
  /** The window around it; nothing once it is closed. */
  readonly window: Window | undefined
  /** The page whose elements hold this one (views, guests). */
  readonly host: Page | undefined
  readonly url: string
  /** Of the document that is there, by the browser's word; no address for one that has none. */
  readonly origin: string
  /** Web pages: where the files lie that the user dropped on the present document last. */
  readonly droppedPaths: Promise<readonly string[]>
  readonly title: string
  readonly loading: boolean
  readonly crashed: boolean
  readonly closed: boolean
  readonly canGoBack: boolean
  readonly canGoForward: boolean
  readonly zoom: number
  readonly userAgent: string
  readonly devToolsOpen: boolean
  processId(): Promise<number>

  /** Ends when the page has loaded; rejects with a `LoadFailure`. Own pages by name or address. */
  load(url: string, options?: LoadOptions): Promise<void>
  reload(options?: { ignoreCache?: boolean }): void
  stop(): void
  back(): void
  forward(): void
  /** What `runtime.data` is from the next load on. */
  setData(data: unknown): void

  evaluate<Result>(code: string, options?: { userGesture?: boolean }): Promise<Result>
  /** Answers the function that takes the rules away. They end with the document. */
  insertStyle(css: string): Promise<() => Promise<void>>
  /** To the listeners of `runtime.on` in the page. In order. Nothing happens when the page is gone. */
  send(channel: string, ...args: unknown[]): void

  setZoom(factor: number): void
  setUserAgent(userAgent: string): void
  setMuted(on: boolean): void
  focus(): void
  /** 'Ctrl+W', 'F5', 'Ctrl+Shift+I'; 'Cmd' on macOS. */
  claimKeys(keys: readonly string[]): void
  edit(command: 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll'): Promise<void>
  copyImageAt(point: Point): Promise<void>
  find(
    text: string,
    options?: { backwards?: boolean; matchCase?: boolean },
  ): Promise<{ count: number; current: number }>
  stopFinding(): void
  /** PNG. */
  capture(area?: Bounds): Promise<Uint8Array>
  /** Own pages alone. */
  pdf(): Promise<Uint8Array>
  /** The system's print dialog. Headless: nothing. */
  print(): void
  download(url: string): void
  /** In a window of their own. Headless: `devTools` events alone. */
  openDevTools(): void
  closeDevTools(): void
  heapSnapshot(file: string): Promise<void>
  memory(): Promise<PageMemory>
  /** Empties caches of what can be loaded or made again. */
  freeMemory(): Promise<void>
  /** For good, without asking. A window's own page takes the window with it. */
  close(): void
}

/** Bytes. */
export interface PageMemory {
  /** What scripts hold, and what is set aside for them. */
  scripts: { used: number; total: number }
  /** Elements and styles. */
  document: number
  /** Of the page's process. */
  caches: { images: number; scripts: number; styles: number }
}

export interface LoadFailure {
  /** The browser's number, such as -106; -3 for a load that another one replaced. */
  code: number
  description: string
  url: string
  mainFrame: boolean
}

export interface OpenRequest {
  url: string
  frameName: string
  features: string
  disposition: 'default' | 'foreground-tab' | 'background-tab' | 'new-window' | 'save-to-disk'
  referrer: string
  /** He has clicked for it. One click is good for one window. */
  byUser: boolean
  postBody?: { body: Uint8Array; contentType: string }
}

/** Where the user asked for a menu. The page's own menu handling comes first and may swallow it. */
export interface ContextMenu extends Point {
  linkUrl: string
  imageUrl: string
  mediaType: 'none' | 'image' | 'video' | 'audio'
  selection: string
  editable: boolean
}

// ------------------------------------------------------------------------------------------- messages

/**
 * Messages from pages. The sender is the page itself, as the browser tells it, never a value that the page
 * sent. Messages of one page arrive in the order of sending; a handler's error reaches the caller as a
 * rejection with its message. Arguments and answers are copies: functions are left out, bytes and dates stay.
 */
export interface Ipc {
  /** `runtime.invoke`. Another registration replaces the handler; nothing removes it. */
  handle(channel: string, handler: Handler | undefined): void
  /** `runtime.sendSync`: the page stands still meanwhile. */
  handleSync(channel: string, handler: Handler | undefined): void
  /** `runtime.send`. */
  on(channel: string, listener: (from: Page, ...args: never[]) => void): () => void
  /** Runs before any handler; false refuses the message, and an invoke is rejected. */
  guard(mayPass: (from: Page, channel: string, args: readonly unknown[]) => boolean): void
}
export type Handler = (from: Page, ...args: never[]) => unknown

// ------------------------------------------------------------------------------------------- sessions

export interface Session extends Events<{ download: [Download] }> {
  /** '' for the own pages'. */
  readonly partition: string
  readonly cookies: CookieJar
  /** `storage` is all that pages keep, their databases too. Everything when missing. */
  clear(what?: readonly ('cache' | 'cookies' | 'databases' | 'storage')[]): Promise<void>
  /**
   * Requests whose address matches ('https://a.example/*'). Hooks are asked in the order of adding until one
   * answers; the answered function removes the hook.
   */
  onRequest(pattern: string, hook: RequestHook): () => void
  /** Web pages alone; own pages have every permission. Everything is refused without a handler. */
  onPermission(mayHave: (request: PermissionRequest) => boolean | Promise<boolean>): void
}

export interface Cookie {
  name: string
  value: string
  domain: string
  path: string
  secure: boolean
  httpOnly: boolean
  sameSite?: 'Strict' | 'Lax' | 'None'
  /** Seconds since 1970; missing for a cookie that ends with the browser. */
  expires?: number
}
export interface CookieJar {
  /** All, or those that a request to the address would carry. */
  list(url?: string): Promise<Cookie[]>
  /** Rejects when the browser does not take it. */
  set(cookie: Partial<Cookie> & { name: string; value: string; url?: string }): Promise<void>
  remove(cookie: { name: string; url?: string; domain?: string; path?: string }): Promise<void>
  clear(): Promise<void>
}

export interface PageRequest {
  readonly url: string
  readonly method: string
  readonly headers: Readonly<Record<string, string>>
  /** 'Document', 'Image', 'Script', 'XHR', 'Fetch', … */
  readonly type: string
  readonly page: Page | undefined
}
export type RequestAnswer =
  | { cancel: true }
  | { redirect: string }
  /** Added to the request's own; an empty value removes one. */
  | { headers: Record<string, string> }
  | { status: number; responseHeaders?: Record<string, string>; body?: string | Uint8Array }
export type RequestHook = (
  request: PageRequest,
) => RequestAnswer | undefined | Promise<RequestAnswer | undefined>

export interface PermissionRequest {
  page: Page
  permission:
    | 'media'
    | 'geolocation'
    | 'fullscreen'
    | 'notifications'
    | 'clipboard'
    | 'pointerLock'
    | 'download'
    | 'other'
  /** The browser's own name of it. */
  name: string
  url: string
}

export type DownloadState = 'progressing' | 'completed' | 'cancelled' | 'interrupted'
/**
 * The bytes come in from the start. They wait beside their place until `saveTo` has named it, so that a dialog
 * can stay open meanwhile. A download that nobody listens to is cancelled.
 */
export interface Download extends Events<{ progress: []; done: [DownloadState] }> {
  readonly id: string
  /** As the server suggests it, without any folder. */
  readonly name: string
  /** First address of the redirects to the last one, which `url` is. */
  readonly chain: readonly string[]
  readonly url: string
  readonly mime: string
  readonly page: Page | undefined
  /** 0 when unknown. */
  readonly total: number
  readonly received: number
  readonly state: DownloadState
  readonly paused: boolean
  /** '' until chosen. */
  readonly savePath: string
  /** Beside what has the place by the end, unless the user wants that replaced: `savePath` then says where. */
  saveTo(path: string, options?: { replaces?: boolean }): void
  pause(): Promise<void>
  resume(): Promise<void>
  cancel(): Promise<void>
}

/** Pictures as bytes (PNG, JPEG, WebP, GIF, SVG). */
export interface Images {
  size(picture: Uint8Array): Promise<Size>
  /** One missing side follows the other. */
  convert(
    picture: Uint8Array,
    to: { width?: number; height?: number; type?: 'png' | 'jpeg'; quality?: number },
  ): Promise<Uint8Array>
}

// -------------------------------------------------------------------------------------------- desktop

/**
 * The services of the operating system: one implementation for each system and one in memory.
 * What the system cannot do rejects or throws `NotSupported`, unless a comment names the stand-in.
 */
export interface Desktop {
  readonly application: Application
  readonly dialogs: Dialogs
  readonly tray: Trays
  readonly notifications: Notifications
  readonly clipboard: Clipboard
  readonly shortcuts: Shortcuts
  readonly screens: Screens
  readonly power: Power
  readonly vault: Vault
  readonly files: DesktopFiles
  readonly nativeWindows: NativeWindows
  /**
   * What the signature of a program or package proves; nothing when there is none that holds. Rejects where that cannot
   * be told. Linux knows publishers by their OpenPGP `key` alone.
   */
  signatureOf(path: string, key: string): Promise<PackageSignature | undefined>
  /** Of any processes, as the system counts it. One that it does not tell of is left out. */
  usageOf(pids: readonly number[]): Promise<ProcessUsage[]>
  /** Ends every connection to the system. */
  close(): Promise<void>
}

export interface PackageSignature {
  /** On Windows the name in the certificate, on macOS the team, on Linux the key, or the id of another one. */
  publisher: string
  /** Its version and build, as "8.6.0-2". Empty when it names none, or belongs to somebody else. */
  release: string
}

export interface ProcessUsage {
  pid: number
  parent: number
  /** The program's name. */
  title: string
  /** Percent of one core since the last asking. */
  cpu: number
  /** Milliseconds that it has computed, and that it has lived. */
  cpuTime: number
  elapsed: number
  /** Bytes. */
  physicalMemory: number
  /** The most that it ever had. */
  peakMemory: number
  /** Its own alone, and what others have too. */
  privateMemory: number
  sharedMemory: number
  virtualMemory: number
}

export interface Application extends Events<{
  /** A link of a registered scheme that came by another way than a command line (macOS). */
  openLink: [url: string]
  /** The user chose the running client's icon (macOS). */
  activate: []
}> {
  folder(name: 'userData' | 'downloads' | 'desktop' | 'documents' | 'home' | 'temp' | 'exe'): string
  /** As 'zh-CN'. */
  locale(): string
  /** Links `scheme:…` open this client: `command` with the link as its last argument. */
  registerScheme(scheme: string, command: readonly string[]): Promise<void>
  loginItem(): Promise<{ openAtLogin: boolean; openAsHidden: boolean }>
  setLoginItem(item: {
    openAtLogin: boolean
    openAsHidden?: boolean
    command: readonly string[]
  }): Promise<void>
  /** A number on the client's icon; 0 removes it. Nothing where the system has none. */
  setBadge(count: number): void
  /** Starts the command apart from this process, which may end at once. */
  launch(command: readonly string[]): void
  /** Elsewhere than on macOS 'granted'. */
  mediaAccess(what: 'screen' | 'microphone' | 'camera' | 'bluetooth'): string
  /** macOS. Nothing elsewhere. */
  openSystemSettings(pane: string): void
  bounce(): void
}

export interface FileFilter {
  name: string
  /** Without the dot; '*' for all. */
  extensions: string[]
}
export interface Dialogs {
  /** The chosen paths; empty when cancelled. */
  open(options: {
    title?: string
    buttonLabel?: string
    defaultPath?: string
    filters?: FileFilter[]
    folders?: boolean
    multiple?: boolean
    parent?: Window
  }): Promise<string[]>
  /** '' when cancelled. */
  save(options: {
    title?: string
    buttonLabel?: string
    defaultPath?: string
    filters?: FileFilter[]
    parent?: Window
  }): Promise<string>
  /** The index of the pressed button; `cancelled` when the box was closed another way. */
  ask(options: {
    type?: 'info' | 'question' | 'warning' | 'error'
    title?: string
    message: string
    detail?: string
    buttons: string[]
    default?: number
    cancelled?: number
    parent?: Window
  }): Promise<number>
  /** Asks for a line of text, with one to begin with. `pressed` is -1 when the box was closed another way. */
  askText(options: {
    message: string
    text: string
    buttons: string[]
    parent?: Window
  }): Promise<{ pressed: number; text: string }>
}

export interface MenuItem {
  /** What is told when it is chosen. */
  id?: string
  label?: string
  type?: 'normal' | 'separator' | 'checkbox' | 'submenu'
  checked?: boolean
  enabled?: boolean
  submenu?: MenuItem[]
  /** Shown beside the label: 'Ctrl+C'. */
  key?: string
}

export interface Trays {
  /** Rejects where no panel shows icons. Pictures are PNG. */
  create(options: { icon: Uint8Array; tooltip?: string; title?: string; menu?: MenuItem[] }): Promise<Tray>
}
export interface Tray extends Events<{
  click: [Point]
  doubleClick: [Point]
  rightClick: [Point]
  menu: [id: string]
}> {
  setIcon(icon: Uint8Array): void
  setTooltip(text: string): void
  /** Text beside the icon, where the system shows one. */
  setTitle(text: string): void
  setMenu(menu: MenuItem[]): void
  /** Nothing where the system does not tell. */
  bounds(): Bounds | undefined
  remove(): void
}

export interface Notifications {
  show(options: { title: string; body: string; icon?: Uint8Array; silent?: boolean }): Notice
  /** Whether the user wants any, where the system has a switch for that. */
  areWanted?(): Promise<boolean>
}
export interface Notice extends Events<{ click: []; closed: []; failed: [Error] }> {
  close(): void
}

export interface Clipboard {
  readText(): Promise<string>
  readHtml(): Promise<string>
  /** PNG. */
  readImage(): Promise<Uint8Array | undefined>
  /** Paths. */
  readFiles(): Promise<string[]>
  write(content: { text?: string; html?: string; image?: Uint8Array; files?: string[] }): Promise<void>
  clear(): Promise<void>
}

/** Keys that count in every program: 'Ctrl+Alt+A'. */
export interface Shortcuts {
  /** False when the key is taken or not a key. */
  register(keys: string, pressed: () => void): Promise<boolean>
  unregister(keys: string): void
  isRegistered(keys: string): boolean
}

export interface Display {
  id: number
  bounds: Bounds
  /** Without panels and docks. */
  workArea: Bounds
  scale: number
  primary: boolean
}
export interface ScreenSource {
  id: string
  name: string
  type: 'screen' | 'window'
  displayId?: number
  /** PNG, within the size that was asked for. */
  thumbnail: Uint8Array
}
/** Points and bounds are those of the whole desktop, as for windows. Headless: one display of 1280 × 800. */
export interface Screens extends Events<{ added: [Display]; removed: [Display]; changed: [Display] }> {
  /** At least one. The primary first. */
  all(): Display[]
  cursor(): Promise<Point>
  /** Pictures of whole screens and of single windows. */
  sources(types: readonly ('screen' | 'window')[], thumbnail: Size): Promise<ScreenSource[]>
  /** PNG of a display in its own pixels. */
  capture(displayId: number): Promise<Uint8Array>
}

export interface Power extends Events<{
  suspend: []
  resume: []
  lock: []
  unlock: []
  mains: []
  battery: []
  shutdown: []
}> {
  /** Seconds since the last key or mouse movement. */
  idleTime(): Promise<number>
  onBattery(): boolean
  /** The answered function lets the system sleep again. */
  keepAwake(what: 'screen' | 'system'): () => void
}

/** Texts that only this user can read back. */
export interface Vault {
  seal(text: string): Promise<string>
  /** Rejects for a text that was not sealed here. */
  unseal(sealed: string): Promise<string>
}

export interface DesktopFiles {
  /** Opens an address with the user's program for it. False when there is none. */
  openExternal(url: string): Promise<boolean>
  /** Opens a web page with any browser but the user's own, and tells which; nothing when there is none. */
  openElsewhere?(url: string): Promise<string | undefined>
  /** Opens a file with its program; rejects with the reason. */
  open(path: string): Promise<void>
  showInFolder(path: string): Promise<void>
  moveToTrash(path: string): Promise<void>
}

/**
 * Windows of the browser as the system's window manager sees them. Used by the runtime alone: the shell has
 * `Window`. Headless: `next` finds none, and the runtime keeps the states in memory.
 */
export interface NativeWindows {
  /** The next window of the class to come on the screen, from now on. Nothing when none comes. */
  next(windowClass: string): Promise<NativeWindow | QuietWindow | undefined>
}
/** One that does what is asked of it, and of which the browser alone tells the rest. */
export type QuietWindow = Pick<NativeWindow, 'show' | 'hide' | 'change'>
export interface NativeWindow extends Events<{
  bounds: [Bounds]
  focus: []
  blur: []
  shown: []
  hidden: []
  state: [WindowState]
  gone: []
}> {
  readonly bounds: Bounds
  /** On the screen again with position, stacking and the rest as before. */
  show(options: { focus: boolean }): Promise<void>
  hide(): Promise<void>
  /** To the front, with the keyboard. */
  focus(): Promise<void>
  setBounds(bounds: Bounds): Promise<void>
  /** What is missing stays as it is. */
  change(options: {
    frame?: boolean
    title?: string
    level?: StackLevel
    taskbar?: boolean
    allWorkspaces?: boolean
    minSize?: Size | null
    maxSize?: Size | null
    resizable?: boolean
    movable?: boolean
    minimizable?: boolean
    maximizable?: boolean
    closable?: boolean
    opacity?: number
    parent?: QuietWindow | null
    attention?: boolean
    progress?: number | null
    enabled?: boolean
    contentProtection?: boolean
  }): void
}

/** The reason of a refusal that the caller can tell apart by `name`. */
export type RuntimeErrorName =
  | 'ProfileInUse'
  | 'NotSupported'
  | 'BrowserMissing'
  | 'BrowserGone'
  | 'BrowserTooOld'
  | 'DiskFull'
  | 'PageGone'
