import type { CacheRoot } from './root'

/**
 * The page's own cache, from `connectCache` on. The managers and their records reach each other through it, when they
 * are called and never by import: while the managers are being made, it is not there yet.
 */
export let KWIMCache: CacheRoot

export function setCache(cache: CacheRoot) {
  KWIMCache = cache
  return cache
}
