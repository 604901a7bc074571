import type { TencentCallback } from '#constant/meetings'
import type { DownloadState, PageDownload, PostBody, WindowPlacement } from '#constant/records'

export interface NewWindowRequest {
  url: string
  /** Of the window, as the page has named them. */
  features?: string
  referrer?: string
  /** The address of the page that wants it, whatever it lets others know. */
  pageUrl?: string
  /** False: the page wants it without a click of the user. */
  byUser?: boolean
  /** What a form sends there. */
  postData?: PostBody
  /** Whatever the page registered with "listen-window-open". */
  [field: string]: unknown
}

/** Events that the shell and the pages tell each other through `subscribeEvent`; the spellings are the wire's. */
export interface ShellEvents {
  'app-scheme-url': string
  'app-before-quit': undefined
  'app-system-settings': { isAutoAnchor: true; index: number } | undefined
  'new-window': NewWindowRequest
  updated: PageDownload
  done: PageDownload & { state: Exclude<DownloadState, 'progressing'> }
  'win-resize': WindowPlacement
  'display-changed': unknown
  'cli-command': unknown
  'tencent-callback': TencentCallback
  'zhumu-callback': { action: string; data?: unknown }
  'renders-msg-tranlate': { target?: string; origin?: string; type: string; router?: string; body?: unknown }
  'renders-msg-tranlate-download': { type: 'downloadFile'; body: unknown; [field: string]: unknown }
  /** `isForwarded`: somebody has got what was drawn on a picture. */
  'renders-msg-tranlate-callInfo': { body: { message?: unknown; isForwarded?: true } }
  'renderers-msg-tranlate-messages': { type: string; body?: unknown }
  'renderers-msg-tranlate-agent': { type: string; body?: unknown }
  'upload-new-version': { nativeFileList: unknown[]; file: unknown; type: string; contentId: string }
  'download-status': { status: 'success' }
  'win-close': undefined
  'win-stopAndDestroy': undefined
}
export type ShellEvent = keyof ShellEvents

const shellEvents: Record<ShellEvent, true> = {
  'app-scheme-url': true,
  'app-before-quit': true,
  'app-system-settings': true,
  'new-window': true,
  updated: true,
  done: true,
  'win-resize': true,
  'display-changed': true,
  'cli-command': true,
  'tencent-callback': true,
  'zhumu-callback': true,
  'renders-msg-tranlate': true,
  'renders-msg-tranlate-download': true,
  'renders-msg-tranlate-callInfo': true,
  'renderers-msg-tranlate-messages': true,
  'renderers-msg-tranlate-agent': true,
  'upload-new-version': true,
  'download-status': true,
  'win-close': true,
  'win-stopAndDestroy': true,
}
/** Tells events from messages, which have names of the same form. */
export const isShellEvent = (name: string): name is ShellEvent => Object.hasOwn(shellEvents, name)
