import type { Events, Size } from './common'
import type { Page } from './pages'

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
  /** From the web, as the client's pages get it. */
  load(address: string): Promise<Uint8Array>
  /** One missing side follows the other. */
  convert(
    picture: Uint8Array,
    to: { width?: number; height?: number; type?: 'png' | 'jpeg'; quality?: number },
  ): Promise<Uint8Array>
}
