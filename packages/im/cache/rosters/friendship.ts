import type { Callbacks } from '#im/client'
import type { FriendRecord } from '#im/database'
import { KWIMCache } from '../cache'
import { ROSTER_SUBSCRIPTION_TYPE, ROSTER_TYPE } from '../config/vocabulary'
import { persist } from '../persist'
import { inSession } from '../session'
import type { RosterUpdate } from '../types'
import type { IMRoster } from './roster'

export interface ContactChange extends Callbacks<IMRoster> {
  id: string
}

const { BOTH, NONE } = ROSTER_SUBSCRIPTION_TYPE

/** Merges what was done to a contact, and gives the contact back to whoever did it. */
export function conclude({ success }: Callbacks<IMRoster>, update: RosterUpdate): void {
  const roster = KWIMCache.getRosterManager().change(update)
  if (roster) success?.(roster)
}

/** Without a connection the request would be lost, and the contact would pass for somebody who was asked. */
const isOffline = () => !KWIMCache.isOnline()

/** Says it again on every new link, until the service answers. */
function sendUntilConfirmed(id: string, send: () => void) {
  KWIMCache.getRosterManager().unconfirmed.set(id, send)
  send()
}

/** Friends: whom the user asks, accepts and leaves. */
export const friendship = () => ({
  /** The friends, from the service. */
  getRosters({ success }: { success?: (rosters: IMRoster[]) => void }): void {
    const { chat, database } = KWIMCache
    const withLaterChanges = KWIMCache.getRosterManager().changes.begin()
    persist('getRosterItems', chat.getRosterItems, {
      success(given) {
        const rosters = KWIMCache.getRosterManager()
        const entries = given.map(entry => withLaterChanges(entry as RosterUpdate))
        const friends = entries.flatMap(entry => rosters.updateCache({ ...entry, strong: true }) ?? [])
        if (entries.length) void database.roster.insertFriends(entries as FriendRecord[])
        rosters.friendsLoaded()
        success?.(friends)
      },
    })
  },

  /** Asks somebody to become a friend. */
  addRoster({ id, rosterRemark, ...callbacks }: ContactChange & { rosterRemark?: string }): void {
    const known = KWIMCache.getRosterManager().get(id)
    if (!id || isOffline() || (known && known.rosterType !== ROSTER_TYPE.NONE)) return callbacks.error?.()
    sendUntilConfirmed(id, () => KWIMCache.chat.addRosterItem(String(id), rosterRemark))
    conclude(callbacks, { id, ask: 1, recv: 0, subscription: NONE })
  },

  /** Accepts a request. */
  approveRoster({ id, ...callbacks }: ContactChange): void {
    const known = KWIMCache.getRosterManager().get(id)
    if (isOffline() || known?.rosterType !== ROSTER_TYPE.RECV) return callbacks.error?.()
    sendUntilConfirmed(id, () => KWIMCache.chat.approveSubscribe(id))
    conclude(callbacks, { id, ask: 0, recv: 0, subscription: BOTH })
  },

  deleteRoster({ id, ...callbacks }: ContactChange): void {
    if (isOffline() || !KWIMCache.getRosterManager().get(id)) return callbacks.error?.()
    KWIMCache.getRosterManager().unconfirmed.delete(id)
    KWIMCache.chat.deleteRosterItem({
      id,
      success: inSession(() => conclude(callbacks, { id, ask: 0, recv: 0, subscription: NONE })),
      error: callbacks.error,
    })
  },

  /** Gives a contact a name of one's own. */
  setRemark({ id, name, ...callbacks }: ContactChange & { name: string }): void {
    if (!id || !name) return callbacks.error?.()
    KWIMCache.chat.updateRosterItem({
      roster: { id, name },
      success: inSession(() => conclude(callbacks, { id, name, strong: true })),
      error: callbacks.error,
    })
  },
})
