import type { Page } from './pages'

/**
 * Messages from pages. The sender is the page itself, as the browser tells it, never a value that the page
 * sent. Messages of one page arrive in the order of sending; a handler's error reaches the caller as a
 * rejection with its message. Arguments and answers are copies: functions are left out, bytes and dates stay.
 */
export interface Ipc {
  /** `runtime.invoke`. Another registration replaces the handler; nothing removes it. */
  handle(channel: string, handler: Handler | undefined): void
  /** `runtime.sendSync`: the page stands still meanwhile. */
  handleSync(channel: string, handler: Handler | undefined): void
  /** `runtime.send`. */
  on(channel: string, listener: (from: Page, ...args: never[]) => void): () => void
  /** Runs before any handler; false refuses the message, and an invoke is rejected. */
  guard(mayPass: (from: Page, channel: string, args: readonly unknown[]) => boolean): void
}
export type Handler = (from: Page, ...args: never[]) => unknown
