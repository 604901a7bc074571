import type { SessionUse } from '#constant/sessionPaths'
import type { Events } from './common'
import type { Desktop } from './desktop'
import type { Ipc } from './messages'
import type { Page, PageKind } from './pages'
import type { Images, Session } from './sessions'
import type { Windows } from './windows'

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
  /** Packages call these as they call the service's. No cookie goes there. */
  packageOrigins?: readonly string[]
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
  /** Without rules each address there has the session's cookies, whoever has named it. */
  setServiceOrigins(origins: Iterable<string>, rules?: SessionRules): void
  /** One setting for all sessions. */
  setProxy(proxy: ProxyRules): Promise<void>
  /** By which proxy the browser reaches an address, as the system or its script says; nothing where it goes there itself. */
  proxyFor(url: string): Promise<{ host: string; port: number } | undefined>
  /** Asked when a proxy (never a web server) wants a name and a password. */
  onProxyLogin(answer: (proxy: { host: string; port: number }) => Login | undefined): void
  /** Whether pages are signed in to servers by a name and a password that only the browser's end removes. */
  keepsLogins(): boolean
  processes(): Promise<ProcessInfo[]>
  /** Records what the browser does until the answered function is called, which writes the file. */
  trace(file: string): Promise<() => Promise<void>>
  /** Closes every window without asking, then the browser; ends when the profile is free again. */
  stop(): Promise<void>
}

/** Where the user's log-in goes along, though somebody else has named the address. */
export interface SessionRules {
  takesSession(url: string, use: SessionUse): boolean
  /** With a request that a web page makes, or that leads to one. */
  isSignedIn(url: string, method: string): boolean
  /** Where an address leads on that would sign the user in as somebody else. */
  behindForeignSignIn?(url: string): string | undefined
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
