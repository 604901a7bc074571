import type { Callbacks } from '#im/client'
import type { RosterEntry } from '#im/client/roster/index'
import { KWIMCache } from '../cache'
import { FAVORITE_TYPE } from '../config/vocabulary'
import { inSession } from '../session'
import type { RosterUpdate } from '../types'
import { type ContactChange, conclude } from './friendship'
import type { IMRoster } from './roster'

const { FAVORITE, REMOVE, NONE } = FAVORITE_TYPE

const starred = (id: string) => {
  const known = KWIMCache.getRosterManager().get(id)
  return known?.favorite ? known : undefined
}

/** In the list of starred contacts, `subscription` tells whether one is starred. */
export const starUpdate = ({ subscription, ...entry }: RosterEntry): RosterUpdate => ({
  ...(entry as RosterUpdate),
  favoriteType: subscription,
  strong: true,
})

/** The contacts that the user has starred. The service is told, and does not answer. */
export const stars = () => ({
  getFavoriteRosterList({ success, error }: Callbacks<IMRoster[]>): void {
    const rosters = KWIMCache.getRosterManager()
    const withLaterChanges = rosters.changes.begin()
    KWIMCache.chat.getFavoriteRosterList({
      success: inSession(entries => {
        for (const entry of entries) rosters.updateCache(withLaterChanges(starUpdate(entry)))
        success?.(rosters.getFavoriteRosters())
      }),
      error,
    })
  },

  getFavoriteRosters: (): IMRoster[] => KWIMCache.getRosterManager().filter(({ favorite }) => favorite),

  favoriteRoster({ id, ...callbacks }: ContactChange): void {
    if (!id || starred(id)) return callbacks.error?.()
    KWIMCache.chat.favoriteRoster(id, FAVORITE)
    conclude(callbacks, { id, favoriteType: FAVORITE })
  },

  cancelFavoriteRoster({ id, ...callbacks }: ContactChange): void {
    if (!starred(id)) return callbacks.error?.()
    KWIMCache.chat.favoriteRoster(id, REMOVE)
    conclude(callbacks, { id, favoriteType: NONE, strong: true })
  },

  updateFavoriteRoster({ id, name, ...callbacks }: ContactChange & { name: string }): void {
    if (!starred(id)) return callbacks.error?.()
    KWIMCache.chat.updateFavoriteRoster(id, name)
    conclude(callbacks, { id, name, strong: true })
  },
})
