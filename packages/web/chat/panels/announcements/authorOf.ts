import { type Announcement, KWIMCache } from '#im/cache'
import type { IMRoster } from '#im/cache/rosters/roster'

/** Who has written it. Whom nobody knows yet is looked up. */
export function authorOf({ creator = '' }: Announcement = {}): IMRoster | undefined {
  const id = creator.split('.', 1)[0]
  const rosters = KWIMCache.getRosterManager()
  return id ? (rosters.get(id) ?? rosters.updateCache({ id })) : undefined
}
