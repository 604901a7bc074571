import { onActivated, onDeactivated, shallowRef } from 'vue'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import type { IMMessage } from '#im/cache/messages/message'

interface Sorted {
  read: IMMessage[]
  unread: IMMessage[]
}

const newestFirst = (messages: IMMessage[]) =>
  messages.toSorted((one, other) => other.dateline - one.dateline)

/**
 * Messages of the last week, the unread ones apart. What the user opens from there stays with them, and the others of
 * its conversation too, until he leaves the list.
 */
export function useRecentMessages(load: () => Promise<Sorted>) {
  const unread = shallowRef<IMMessage[]>([])
  const read = shallowRef<IMMessage[]>([])
  const isLoading = shallowRef(false)
  /** The message that was opened last. */
  const current = shallowRef('')
  let held: IMMessage[] = []
  let isShown = true
  const loading = newestRequest()

  async function reload() {
    const isWanted = loading.begin()
    isLoading.value = true
    try {
      const found = await load()
      if (!isWanted()) return
      const heldIds = new Set(held.map(({ id }) => id))
      const others = (messages: IMMessage[]) => messages.filter(({ id }) => !heldIds.has(id))
      read.value = others(found.read)
      unread.value = newestFirst([...others(found.unread), ...held])
    } catch (error) {
      logger.error({ message: '读取最近一周的消息失败', extra: { error } })
    } finally {
      if (isWanted()) isLoading.value = false
    }
  }

  function choose(message: IMMessage) {
    current.value = message.id
    held = unread.value.some(({ id }) => id === message.id)
      ? unread.value.filter(({ from }) => from?.id === message.from?.id)
      : []
  }

  void reload()
  onActivated(() => {
    if (isShown) return
    isShown = true
    void reload()
  })
  onDeactivated(() => {
    isShown = false
    held = []
    // so that he finds it in order when he comes back
    void reload()
  })

  return { unread, read, isLoading, current, choose, changed: () => void (isShown && reload()) }
}
