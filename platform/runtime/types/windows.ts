import type { Bounds, Events, Point, Preventable, Size } from './common'
import type { MenuItem } from './desktop'
import type { Page } from './pages'
import type { Session } from './sessions'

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
