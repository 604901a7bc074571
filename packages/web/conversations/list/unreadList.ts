import { onActivated, onDeactivated, shallowRef } from 'vue'
import { type Digest, KWIMCache } from '#im/cache'
import { isAllowed } from '#im/cache/digests/filters'
import { useBusEvents } from '#web/base'

const digests = () => KWIMCache.getDigestManager()

const unread = () => digests().getUnreadList().filter(isAllowed)

/** What has unread messages. Whatever the user opens from here keeps its row while he reads it. */
export function useUnreadList() {
  const unreadList = shallowRef<Digest[]>(unread())
  const current = shallowRef('')
  let isActive = true

  function rebuild() {
    current.value = ''
    unreadList.value = unread()
  }

  function follow() {
    if (!isActive) return
    const entry = current.value ? digests().get(current.value) : undefined
    const rows = unread()
    if (!entry || rows.includes(entry)) return rebuild()
    unreadList.value = [entry, ...rows].toSorted((one, other) => other.dateline - one.dateline)
  }

  /** The row that was kept until now goes with the next change. */
  function keep(id: string) {
    if (id === current.value) return
    follow()
    current.value = id
  }

  onActivated(() => {
    isActive = true
    rebuild()
  })
  onDeactivated(() => {
    isActive = false
    current.value = ''
  })
  useBusEvents({ unreadNumChanged: follow, unreadListChange: rebuild })

  return { unreadList, current, keep }
}
