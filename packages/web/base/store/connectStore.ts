import { vuexBridge } from '#common/vuexBridge'
import { useCommonStore } from './common'
import { useMainStore } from './main'
import { useRecentUseStore } from './recentUse'
import { useTenantStore } from './tenant'
import { useUserStore } from './user'

/**
 * Hands the store to code that knows no component. Every window has the first two modules; the others are made
 * where something reads them.
 */
export function connectStore() {
  const user = useUserStore()
  const common = useCommonStore()
  vuexBridge.connect({
    get userInfo() {
      return user.userInfo
    },
    get userSetting() {
      return user.userSetting
    },
    get language() {
      return common.language
    },
    get tenantInfo() {
      return useTenantStore().tenantInfo
    },
    get navMenu() {
      return useTenantStore().navMenu
    },
    get pendantInfo() {
      return useMainStore().pendantInfo
    },
    mutations: {
      UPDATE_USERINFO: user.update_userinfo,
      UPDATE_USER_SETTING: user.update_user_setting,
      UPDATE_RECENT_USE: lists => useRecentUseStore().updateRecentUse(lists),
    },
  })
}
