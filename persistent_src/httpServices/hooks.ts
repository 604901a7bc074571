import type { KnownRecords } from './knownRecords'
import type { ServiceError } from './serviceError'

/** What the service layer tells the page. */
export interface ServiceHooks {
  /** The service no longer knows the session: once for each reply that says so. */
  onTokenExpired: (reply: { data: unknown; url: string }) => void
  /** A request got no usable answer. */
  onError?: (error: ServiceError) => void
  toast: (text: string) => void
  /** Whether the service lets the user in, when it has yet to say so. Nothing to wait for otherwise. */
  admission?: () => Promise<boolean> | undefined
  /** Pages without a cache leave it out. */
  known?: KnownRecords
}

let hooks: ServiceHooks | undefined

/** Must run before the first request; called again, it replaces the hooks. */
export function init(connected: ServiceHooks) {
  hooks = connected
}

export const currentHooks = () => hooks

export const reportTokenExpired = (reply: { data: unknown; url: string }) => hooks?.onTokenExpired(reply)
