/**
 * What a preload script finds as the variable `runtime`, before any code of the page has run. The page itself
 * cannot reach it: a preload hands on what the page may have. In web pages preloads run apart from the page's code:
 * they share its document, and none of its objects.
 */
export interface PageRuntime {
  /** The page's number in the shell. */
  readonly id: number
  readonly kind: 'own' | 'tab' | 'web' | 'guest'
  /** What the shell gave the page at its making. */
  readonly data: unknown
  invoke(channel: string, ...args: unknown[]): Promise<unknown>
  send(channel: string, ...args: unknown[]): void
  /** The page stands still until the shell has answered: 2 to 3 ms. */
  sendSync(channel: string, ...args: unknown[]): unknown
  /** Messages of the shell; answers the function that ends it. */
  on(channel: string, listener: (...args: unknown[]) => void): () => void
  /** Members of `window` for the page's code. Web pages get copies, whose functions run here; getters stay live. */
  expose(members: ExposedMembers): void
  /** What `open` of the page's code does: the shell hears that the page wants a window. */
  openWindow(url?: string | URL, frameName?: string, features?: string): void
  /** Web pages: shows another address in a window that this page knows, by the number of the page there. */
  leadWindow(page: number, address: string): void
  /** Web pages: the window, which `openWindow` had asked for with this mark, is to know nothing of this page. */
  disownWindow(mark: string): void
  /** When the user clicked or typed last, as far as that may be the reason for what happens now; else 0. */
  lastClick(): number
  /** Guests: a message to the page that holds it, which gets it as `message`. */
  sendToHost(channel: string, ...args: unknown[]): void
  /** The local path of a dropped, pasted or picked file; '' for one that has none. Own pages. */
  pathOfFile(file: Blob): string
  /** Own pages: a file of the disk. Only what is read of it comes into memory, and nothing through the shell. */
  fileOf(path: string): Promise<File>
  /** Own pages: what a display shows, a few pictures a second, in its own pixels. */
  displayStream(display: number): Promise<MediaStream>
  /**
   * Own pages: a request with a large body, to any host. What own pages send otherwise goes through the shell, which
   * takes a second for some megabytes. Rejects with an error named 'network', 'timeout' or 'abort'.
   */
  sendLarge(request: LargeRequest): Promise<LargeAnswer>
  /** Own pages: a web view to put among the elements. */
  createGuest(options: GuestOptions): GuestView
}

/** What the preload of a web page knows of a window that the page has opened. */
export interface OpenedWindow {
  readonly closed: boolean
  close(): void
  focus(): void
  postMessage(data: unknown, target?: unknown): void
  /** Leads it on to another page. */
  load(address: string): void
  /** Its page shall know nothing of this one. */
  disown(): void
  /** Its number, once it is there. */
  readonly page: number | undefined
}

/** The page's code gets windows like the browser's, which the runtime makes of these. */
export interface PageWindows {
  /** Nothing where the page may not speak to the window. */
  open(address: string, name?: string, features?: string): OpenedWindow | null
  /** Of a page that is there already, by its number. */
  windowAt(page: number): OpenedWindow
}
export interface ExposedMembers extends Partial<PageWindows> {
  [name: string]: unknown
}

/** Own pages: files were pasted. The paste itself comes in a moment, once it is known where they lie. */
export const PASTE_BEGINS = 'korvane-paste-begins'

/** What the preload of a web view says of a message to the page that holds it. */
export interface HostMessageSource {
  /** The origin of another site's frame within the page, where that has sent it. */
  frame?: string
  /** `lastClick` at that time. */
  click: number
}

export interface LargeRequest {
  method: string
  url: string
  headers: Record<string, string>
  body: XMLHttpRequestBodyInit
  /** Milliseconds; 0 waits for ever. */
  timeout?: number
  responseType?: 'text' | 'blob' | 'arraybuffer'
  onProgress?(progress: { loaded: number; total: number }): void
  signal?: AbortSignal
}
export interface LargeAnswer {
  status: number
  /** One in each line. */
  headers: string
  body: unknown
}

export interface GuestOptions {
  /** 'persist:work' keeps cookies and storage over restarts. */
  partition: string
  userAgent?: string
}

export type GuestEvents = {
  domReady: []
  loaded: []
  stopped: []
  failed: [{ code: number; description: string; url: string; mainFrame: boolean }]
  navigated: [{ url: string; inPage: boolean }]
  titled: [title: string]
  /** From `sendToHost`. */
  message: [channel: string, ...args: unknown[]]
  contextMenu: [
    {
      x: number
      y: number
      mediaType: string
      linkUrl: string
      imageUrl: string
      selection: string
      editable: boolean
    },
  ]
  /** One of the browser's keys that the page had no use for: the window around may have. */
  unusedKey: [KeyboardEventInit]
  /** The guest's page wants to be closed. */
  close: []
  crashed: []
}

/**
 * A web view. Put `element` into the document once and leave it there: moved to another place it would no
 * longer navigate. Place it with CSS, hide it with `display: none`. Removing the element ends the guest.
 */
export interface GuestView {
  readonly element: HTMLElement
  /** Known from the first load on; the shell calls the page by it. */
  readonly id: Promise<number>
  readonly url: string
  readonly canGoBack: boolean
  readonly canGoForward: boolean
  on<Name extends keyof GuestEvents>(event: Name, listener: (...args: GuestEvents[Name]) => void): () => void
  /** The user agent holds from this load on; left out, it stays. */
  load(url: string, options?: { userAgent?: string }): void
  reload(options?: { userAgent?: string }): void
  stop(): void
  /** Breaks off a script for which the page has been standing still for seconds. */
  wake(): void
  back(): void
  forward(): void
  focus(): void
  evaluate(code: string): Promise<unknown>
  /** What the frames within the page answer. */
  evaluateInFrames(code: string): Promise<unknown[]>
  insertStyle(css: string): Promise<void>
  /** To the listeners of `runtime.on` in the guest's preload. */
  send(channel: string, ...args: unknown[]): void
}
