import { computed, ref } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { isError } from '#http'
import { getTenantVersion } from '#http/callbacks/applications'
import { KWIMCache } from '#im/cache'
import { follow, useBusEvents, useUserStore } from '#web/base'
import { admitted } from '#web/base/store/session'

/** Requests of people who want to be the user's contacts, as long as the user has not looked at them. */
export function useFriendRequests() {
  const user = useUserStore()
  return computed(() => {
    const received = follow(KWIMCache.getRosterManager().relations.get('recv'))
    return (received?.getAll().length ?? 0) - (user.userSetting.readedFriendRecv ?? 0)
  })
}

/** Whether the tenant has applications that the user does not know yet. */
export function useNewApplications() {
  const user = useUserStore()
  const isNew = ref(false)
  const show = (isShown: boolean) => void (isNew.value = isShown)

  const asking = newestRequest()
  async function ask() {
    const isWanted = asking.begin()
    const reply = await getTenantVersion({ token: user.userInfo.token })
    if (isWanted() && !isError(reply)) show(!!reply?.hasNew)
  }
  function askAgain() {
    show(false)
    void ask()
  }

  void admitted().then(ask)
  useBusEvents({ refreshIsShowRedPoint: show, onSpaceChanged: askAgain })
  return isNew
}
