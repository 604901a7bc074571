import { computed, ref } from 'vue'
import { debounceCall } from '#common/calls'
import { isAiNavServiceCode } from '#common/constants'
import { isTenantAssistant } from '#common/ids'
import { type NavMenuItem, assignRoutePaths } from '#common/navMenu'
import type { RecentUseItem } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { useBusEvents, useRecentUseStore, useUserStore } from '#web/base'
import { filterRecentUseByNav, getRecentApplications } from '#web/shared/recentUse'
import { AppCache } from '#web/shared/applications/appCache'
import { getAppName } from '#web/shared/applications/appList'

const assistantType = 'AIAgent'

/** An assistant that the user may no longer write to has no entry. */
function assistantEntry({ id, type, serviceCode = '' }: RecentUseItem): NavMenuItem[] {
  const account = KWIMCache.getPubAccountManager().get(id)
  if (!account || !KWIMCache.getDigestManager().secretaryList.includes(id)) return []
  return [{ id: account.id, name: account.name || '智能体', icon: account.photo, serviceCode, type }]
}

function applicationEntry(item: RecentUseItem): NavMenuItem[] {
  const app = AppCache.get(item.serviceCode || item.id)
  if (!app) return []
  const serviceCode = app.serviceCode || item.serviceCode || ''
  return [{ id: app.id, name: getAppName(app) || '应用', icon: app.logo || app.icon, serviceCode }]
}

/** What the user opened last in this tenant and can open again, the latest first. */
export function useRecentEntries() {
  const recentUse = useRecentUseStore()
  const user = useUserStore()

  /** Counts the times that other applications or assistants became known: their records are no state of the store. */
  const knownChanges = ref(0)
  const readAgain = debounceCall(() => void knownChanges.value++, 200)

  async function load() {
    const { tenant_id: tenantId } = user.userInfo
    if (!tenantId) return
    const items = await getRecentApplications(tenantId)
    recentUse.updateRecentUse({ [tenantId]: filterRecentUseByNav(items) })
  }

  const onSpace = () => void load()
  onSpace()
  useBusEvents({ updateRecentUse: readAgain, onSpaceChanged: onSpace })

  return computed(() => {
    void knownChanges.value
    const entries = filterRecentUseByNav(recentUse.recentUseList).flatMap(item =>
      item.type === assistantType ? assistantEntry(item) : applicationEntry(item),
    )
    assignRoutePaths(entries)
    return entries
  })
}

/** Assistants open in a page of their own, at once. */
export const isAssistantEntry = ({ id, type, serviceCode }: NavMenuItem) =>
  !!id && (type === assistantType || isAiNavServiceCode(serviceCode) || isTenantAssistant(id))
