/*
 * Keeps the ids of used applications in the storage, separately for a space and a member, and
 * announces the new list on the bus.
 */
import { $eventbus } from '#common/eventbus'
import { storage, storageKeyStarts } from '#common/storage'
import { useBusEvents, useUserStore } from '#web/base'

const mostRecords = 12

/** Puts an application in front of those that the search offers as used last. */
function saveUsedRecord(id: string) {
  if (!id) return
  const { qz_id: space, member_id: member } = useUserStore().userInfo
  const key = `${storageKeyStarts.usedApplications}${space}_${member}`
  const stored = storage.get<unknown>(key)
  // Anything but an array counts as empty. Taking the id out first avoids a duplicate: 'b' used
  // again turns ['a', 'b'] into ['b', 'a'].
  const before = Array.isArray(stored) ? stored.map(String).filter(one => one !== id) : []
  const ids = [id, ...before].slice(0, mostRecords).filter(one => one.trim())
  storage.set(key, ids)
  $eventbus.$emit('onUpdataRecentUsedIdList', ids)
}

export function useUsedRecords() {
  useBusEvents({ onSaveUsedRecord: saveUsedRecord })
}
