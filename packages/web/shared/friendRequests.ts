import { computed, watch } from 'vue'
import { saveUserSettings } from '#common/storedSettings'
import { KWIMCache } from '#im/cache'
import { follow, useUserStore } from '#web/base'

const received = () => follow(KWIMCache.getRosterManager().relations.get('recv'))?.getAll() ?? []

/** Requests of people who want to be the user's contacts, as long as the user has not looked at them. */
export function useFriendRequests() {
  const user = useUserStore()
  return computed(() => received().length - (user.userSetting.readedFriendRecv ?? 0))
}

/**
 * The settings keep how many requests the user has seen, which are the oldest. One of them that was answered elsewhere
 * no longer counts, or the next new one would not show.
 */
export function useSeenRequests(): void {
  const user = useUserStore()
  const rosters = () => KWIMCache.getRosterManager()
  // while contacts are being loaded, nobody has said yet what they are to the user
  const isAnswered = (id: string) => rosters().get(id)?.subscription !== undefined

  watch(
    () => received().map(({ id }) => id),
    (ids, before) => {
      const seen = user.userSetting.readedFriendRecv ?? 0
      const gone = before.slice(0, seen).filter(id => !ids.includes(id) && isAnswered(id)).length
      if (gone) saveUserSettings({ readedFriendRecv: seen - gone })
    },
  )
}

/** The same for those that were answered while the client was off. All contacts are known by now. */
export function forgetAnsweredRequests(): void {
  const { length } = received()
  if (length < (useUserStore().userSetting.readedFriendRecv ?? 0))
    saveUserSettings({ readedFriendRecv: length })
}
