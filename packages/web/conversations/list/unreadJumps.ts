import type { Digest } from '#im/cache'
import { isMuted } from '#im/cache/digests/order'

/**
 * Goes from one unread conversation to the next, and to the muted ones when no other is unread. In a list that has
 * changed since it begins anew.
 */
export function createUnreadJumps(entries: () => Digest[]) {
  /** Where the last jump led: it may have been read since. */
  let last: string | undefined
  let lastEntries: Digest[] | undefined

  return {
    next(): Digest | undefined {
      const all = entries()
      if (all !== lastEntries) last = undefined
      lastEntries = all
      const from = all.findIndex(({ id }) => id === last) + 1
      const unread = [...all.slice(from), ...all.slice(0, from)].filter(
        entry => entry.from && entry.unreadNum > 0,
      )
      const next = unread.find(entry => !isMuted(entry)) ?? unread[0]
      last = next?.id
      return next
    },
  }
}
