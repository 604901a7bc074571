/*
 * Keeps one flag that two sources set: the server's reply, asked for after admission and after a
 * change of space, and the event that brings a newer value. Both go through `asking`, so an
 * overtaken reply cannot undo what came later.
 */
import { ref } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { isError } from '#http'
import { getTenantVersion } from '#http/callbacks/applications'
import { useBusEvents, useUserStore } from '#web/base'
import { admitted } from '#web/base/store/session'

/** Whether the tenant has applications that the user does not know yet. */
export function useNewApplications() {
  const user = useUserStore()
  const isNew = ref(false)
  const show = (isShown: boolean) => void (isNew.value = isShown)

  const asking = newestRequest()
  async function ask() {
    const isWanted = asking.begin()
    const reply = await getTenantVersion({ token: user.userInfo.token })
    // A failed request leaves the flag as it was.
    if (isWanted() && !isError(reply)) show(!!reply?.hasNew)
  }
  function askAgain() {
    // Cleared before asking, so that the former space's mark does not stay during the request.
    show(false)
    void ask()
  }

  /** The application centre has asked since. */
  function take(isShown: boolean) {
    // Must come along with the new value: a reply still under way would otherwise overwrite it.
    asking.drop()
    show(isShown)
  }

  void admitted().then(ask)
  useBusEvents({ refreshIsShowRedPoint: take, onSpaceChanged: askAgain })
  return isNew
}
