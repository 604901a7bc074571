import { computed, shallowRef } from 'vue'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { follow, useCommonStore } from '#web/base'

export interface Friend {
  id: string
  name: string
  photo: string
}

/** The user's friends. Until the service has said who they are, those of the last time. */
export function useFriends() {
  const rosters = KWIMCache.getRosterManager()
  const common = useCommonStore()
  const stored = shallowRef<Friend[]>([])
  async function readStored() {
    try {
      const rows = await DBManager.roster.getFriends()
      stored.value = rows.map(({ id, name, photo }) => ({
        id,
        name: name ?? '',
        photo: (photo && KWIMCache.chat.getFileUrl(photo)) || '',
      }))
    } catch (error) {
      logger.warn({ message: '读取本地好友失败', extra: { error } })
    }
  }
  if (!rosters.areFriendsKnown) void readStored()

  const friends = computed((): Friend[] => {
    const known = follow(rosters.relations.get('friend'))?.getAll() ?? []
    return known.length || rosters.areFriendsKnown ? [...known] : stored.value
  })
  return {
    friends,
    isLoading: computed(() => !friends.value.length && !rosters.areFriendsKnown && common.onLine),
  }
}
