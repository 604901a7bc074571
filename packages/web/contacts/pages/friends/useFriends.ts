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

/** The user's friends. Without a connection since the start they are those of the last time. */
export function useFriends() {
  const common = useCommonStore()
  const stored = shallowRef<Friend[]>([])
  const isConnected = () => common.onLine && KWIMCache.isOnline()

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
  if (!isConnected()) void readStored()

  return computed((): Friend[] => {
    const known = follow(KWIMCache.getRosterManager().relations.get('friend'))?.getAll() ?? []
    return known.length || isConnected() ? [...known] : stored.value
  })
}
