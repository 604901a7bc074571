import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { UserInfo } from '#common/userInfo'
import type { UserSetting } from '#common/userSetting'

/** Who is signed in, and what that member chose in the settings. Both are empty records at first. */
export const useUserStore = defineStore('user', () => {
  const userInfo = ref<UserInfo>({})
  const userSetting = ref<UserSetting>({})

  return {
    userInfo,
    userSetting,
    getUserInfo: computed(() => userInfo.value),
    update_userinfo: (change: { userInfo: UserInfo }) => void (userInfo.value = change.userInfo),
    /** Shows new settings. `saveUserSettings` calls this; whoever changes a setting calls that. */
    update_user_setting: (settings: UserSetting) => void (userSetting.value = settings),
  }
})
