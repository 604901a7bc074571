import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { RecentUseItem } from '#common/vuexBridge'
import { useUserStore } from './user'

/** What the user opened last, apart for each tenant. */
export const useRecentUseStore = defineStore('recentUse', () => {
  const user = useUserStore()
  const recentUseInfo = ref<Record<string, RecentUseItem[]>>({})

  return {
    recentUseInfo,
    recentUseList: computed(() => recentUseInfo.value[user.userInfo.tenant_id ?? ''] ?? []),
    /** Replaces the lists of the given tenants. */
    updateRecentUse: (lists: Record<string, RecentUseItem[]>) =>
      void (recentUseInfo.value = { ...recentUseInfo.value, ...lists }),
  }
})
