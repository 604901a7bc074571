import type { IMEvents } from '#im/client'
import type { FriendRecord } from '#im/database'
import { KWIMCache } from '../cache'
import { starUpdate } from '../rosters/stars'
import type { AccountUpdate, RosterUpdate } from '../types'

const isWebAddress = (photo: unknown) => typeof photo === 'string' && /^https?:\/\//i.test(photo)

/** What a request means for the contact, and who hears of it. */
const requests = {
  subscribe: { ask: 0, recv: 1, subscription: 'none', tell: 'onAskForFriend' },
  subscribed: { ask: 0, recv: 0, subscription: 'both', tell: 'onAgreeForFriend' },
} as const

export const onSubscribe: IMEvents['onSubscribe'] = ({ from, type, rosterRemark }) => {
  if (type !== 'subscribe' && type !== 'subscribed') return
  const { tell, ...relation } = requests[type]
  const greeting = rosterRemark && { rosterRemark, strong: true }
  const roster = KWIMCache.getRosterManager().change({ id: from, ...relation, ...greeting })
  if (roster) KWIMCache.callbacks[tell]?.(roster)
}

export const onRosterFavorited: IMEvents['onRosterFavorited'] = change => {
  if (!change.favoritedRosterItem) return
  const update = starUpdate(change.favoritedRosterItem)
  const roster = KWIMCache.getRosterManager().change(update)
  const { onFavoritedRosterUpdated, onCancelRosterFavorited } = KWIMCache.callbacks
  if (!roster) return
  if (update.favoriteType === 'favorite') onFavoritedRosterUpdated?.(roster, change)
  if (update.favoriteType === 'none') onCancelRosterFavorited?.(roster, change)
}

export const onRosterUpdated: IMEvents['onRosterUpdated'] = ({ photo, ...entry }) => {
  const item = { ...entry, ...(isWebAddress(photo) && { photo }), strong: true }
  const rosters = KWIMCache.getRosterManager()
  const roster = rosters.change(item as RosterUpdate)
  if (!roster) return
  rosters.unconfirmed.delete(roster.id)
  void KWIMCache.database.roster.insertFriends(item as unknown as FriendRecord)
  KWIMCache.callbacks.onRosterUpdated?.(roster, item)
}

export const onPubaccountUpdate: IMEvents['onPubaccountUpdate'] = accounts => {
  for (const item of accounts) {
    const update = { ...item, loadedInfo: true, strong: true } as AccountUpdate
    const account = KWIMCache.getPubAccountManager().updateCache(update)
    if (account) KWIMCache.callbacks.onPubaccountUpdate?.(account)
  }
}
