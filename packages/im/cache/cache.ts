import type { CacheRoot } from './root'

/**
 * The page's own cache, from `connectCache` on. The managers and their records reach each other through it, when they
 * are called and never by import.
 */
export let KWIMCache: CacheRoot

export function setCache(cache: CacheRoot) {
  KWIMCache = cache
  return cache
}
