import type { Channel } from '#runtime/browser/connection'
import type { CookieFiles } from '#runtime/browser/cookieFiles'
import type { DevTools } from '#runtime/pages/devTools'
import type { Downloads } from '#runtime/downloads/downloads'
import type { Drawings } from '#runtime/browser/drawings'
import type { Helper } from '#runtime/browser/helper'
import type { Messages } from '#runtime/messages/messages'
import type { Openers } from '#runtime/pages/openers'
import type { ShownPage } from '#runtime/pages/page'
import type { Preloads } from '#runtime/pages/preload'
import type { Processes } from '#runtime/pages/processes'
import type { Requests } from '#runtime/requests/requests'
import type { BrowserSession } from '#runtime/requests/session'
import type { Desktop, Page } from '#runtime/types'
import type { WebViews } from '#runtime/pages/webViews'
import type { ShownWindows } from '#runtime/windows/windows'

/** What the parts of a running runtime know of each other. */
export interface Core {
  readonly browser: Channel
  readonly origin: string
  readonly userAgent: string
  readonly headless: boolean
  readonly profile: string
  readonly desktop: Desktop
  readonly messages: Messages
  readonly preloads: Preloads
  readonly requests: Requests
  readonly webViews: WebViews
  readonly openers: Openers
  readonly windows: ShownWindows
  readonly helper: Helper
  readonly downloads: Downloads
  readonly drawings: Drawings
  readonly devTools: DevTools
  readonly processes: Processes
  readonly cookieFiles: CookieFiles
  mayReadFile(path: string, from: Page): boolean
  packageOf(path: string): string | undefined
  readonly packageOrigins: readonly string[]
  translate(text: string): string
  /** The living pages by their number. */
  readonly pages: Map<number, ShownPage>
  newId(): number
  session(partition?: string): BrowserSession
}
