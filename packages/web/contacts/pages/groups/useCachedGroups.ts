import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { KWIMCache } from '#im/cache'
import { follow } from '#web/base'
import { type GroupRow, rowOfCached } from './groupRows'

const readAfter = 200

/** The groups that the local database knows, those with the newest messages first. */
export function useCachedGroups(kind: 'project' | 'group') {
  const rows = shallowRef<GroupRow[]>([])
  const isLoading = ref(false)
  const reading = newestRequest()
  const groups = () => KWIMCache.getGroupManager()
  let cancel = () => {}

  async function read() {
    const isWanted = reading.begin()
    const found = await (kind === 'project' ? groups().getProjects() : groups().getGroups()).catch(() => [])
    if (!isWanted()) return
    const me = KWIMCache.chat.getUserID()
    rows.value = found.map(group => rowOfCached(group, me))
    isLoading.value = false
  }

  function getList() {
    cancel()
    isLoading.value = true
    cancel = KWIMCache.clock.after(readAfter, () => void read())
  }

  getList()
  // right after the start the service still tells of groups
  watch(() => follow(groups()).length, getList)
  onScopeDispose(() => {
    cancel()
    reading.drop()
  })

  return { rows, isLoading }
}
