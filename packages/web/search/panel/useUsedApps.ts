/*
 * Resolves stored application ids to applications, once at setup and again with each list that the
 * bus event brings; a load that is no longer wanted after its wait leaves the list alone.
 */
import { shallowRef } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { storageKeyStarts } from '#common/storage'
import { useBusEvents } from '#web/base'
import type { ListedApp } from '#web/shared/applications/appCache'
import { normalizeAppList } from '#web/shared/applications/appList'
import { findStoredApps } from '#web/shared/applications/storedApps'
import { readTexts, storageKeyOf } from './recentSearches'

/** The applications that the user opened last, as far as the tenant still has them. */
export function useUsedApps() {
  const recentUsedList = shallowRef<ListedApp[]>([])
  const request = newestRequest()

  async function load(ids: readonly string[]) {
    const isWanted = request.begin()
    const apps: ListedApp[] = ids.length ? await findStoredApps('') : []
    normalizeAppList(apps)
    // Walking the ids, not the applications, keeps the order of the ids; one without an
    // application drops out.
    if (isWanted()) recentUsedList.value = ids.flatMap(id => apps.filter(app => app.id === id))
  }

  void load(readTexts(storageKeyOf(storageKeyStarts.usedApplications)))
  useBusEvents({ onUpdataRecentUsedIdList: load })
  return recentUsedList
}
