import type { Bounds, Events, Point, Size } from './common'
import type { StackLevel, Window, WindowState } from './windows'

/**
 * The services of the operating system: one implementation for each system and one in memory.
 * What the system cannot do rejects or throws `NotSupported`, unless a comment names the stand-in.
 */
export interface Desktop {
  /** The computer does not allow the program that serves the client there: tray, dialogs and vault reject. */
  readonly isPlain?: boolean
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
  /**
   * Starts the command apart from this process, which may end at once. In a terminal, ends when the command has, unless
   * that needs what this process still holds.
   */
  launch(command: readonly string[], options?: { mayWait?: boolean }): void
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
    /** Nobody who looks on can read it. */
    isSecret?: boolean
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
  /** Lets go of all keys until they are taken back. They stay registered. */
  release(): void
  takeBack(): Promise<void>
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
  | 'BrowserRestricted'
  | 'DiskFull'
  | 'PageGone'
