import type { Channel, Connection } from '#runtime/browser/connection'
import type { Messages } from '#runtime/messages'
import type { Preloads } from '#runtime/preload'
import type { ShownPage } from '#runtime/page'
import type { Desktop, Session } from '#runtime/types'

/** What the parts of a running runtime share. */
export interface Core {
  readonly connection: Connection
  readonly browser: Channel
  readonly origin: string
  readonly userAgent: string
  readonly headless: boolean
  readonly desktop: Desktop
  readonly messages: Messages
  readonly preloads: Preloads
  /** The living pages by their number. */
  readonly pages: Map<number, ShownPage>
  newId(): number
  session(partition?: string): Session
}
