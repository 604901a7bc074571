import { type Digest } from '#im/cache'
import { isMuted } from '#im/cache/digests/order'

/** Goes from one unread conversation to the next, and to the muted ones when no other is unread. */
export function createUnreadJumps(entries: () => Digest[]) {
  let position = 0

  function unread(): Digest[] {
    const all = entries().filter(({ unreadNum, from }) => from && unreadNum > 0)
    const loud = all.filter(entry => !isMuted(entry))
    return loud.length ? loud : all
  }

  return {
    restart: () => void (position = 0),
    next(): Digest | undefined {
      const list = unread()
      if (position >= list.length) position = 0
      return list[position++]
    },
  }
}
