import type { CastEvent, CastTarget } from '#constant/screenCast'
import type { Logger } from '#main/types'

/** What the shell asks the program that casts. */
export type CastCall =
  | { call: 'initialize' | 'stop' | 'stopAndNotifyWindow' | 'destroy' }
  | { call: 'start'; target: CastTarget }

export type CastMessage =
  | { event: CastEvent }
  | { log: keyof Logger; message: string; fields?: object }
  /** From a stand-in of our own: the page that it wants to have shown, or none. */
  | { page: string | null }
