import { KWIMCache, setCache } from './cache'
import { CacheRoot } from './root'
import type { CacheSurroundings } from './surroundings'

/** Called once by the page's entry, before its first view. */
export const connectCache = (surroundings: CacheSurroundings) => setCache(new CacheRoot(surroundings))

export { KWIMCache }
export { getMessageSummary } from './messages/summary'
export * from './messages/operations'
export { onlySomeToRead } from './messages/readers'
export { knownRecords } from './knownRecords'
export { spellUtil } from './spelling'
export type { CacheRoot }
export type * from './pageCallbacks'
export type { PageHooks } from './pageLink'
export type { CacheSurroundings } from './surroundings'
export type * from './types'
