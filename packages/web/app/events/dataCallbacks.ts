import { type PageCallbacks } from '#im/cache'

/** What the page does when messages, pushes and loaded records reach the cache. Loss of the connection is the session's. */
export const dataCallbacks = (): PageCallbacks => ({})
