/*
 * Gives the member's own status as a live value and fetches the things that the own card shows.
 * The status is read from the roster record in the cache. refreshOwnCard brings the ornaments into
 * the main store, then the photo into the user store, then the status; the requests run one after
 * the other, and a step that throws ends the run.
 */
import { computed, shallowRef, watch } from 'vue'
import { isError, serviceApi } from '#http'
import { KWIMCache, type WorkStatus } from '#im/cache'
import type { IMRoster } from '#im/cache/rosters/roster'
import { follow, refreshPendants, useMainStore, useUserStore } from '#web/base'
import { attempt } from '#common/attempt'
import { refreshOwnStatus } from '#web/work-status/refreshWorkStatus'

/** What the signed-in member is doing, as the contacts have it. */
export function useOwnStatus() {
  const user = useUserStore()
  // Holds the record and not its status, so a later change of the record can show.
  const currentUser = shallowRef<IMRoster>()
  watch(
    () => user.userInfo.member_id,
    id => {
      currentUser.value = id ? KWIMCache.getRosterManager().updateCache({ id: String(id) }) : undefined
    },
    { immediate: true },
  )
  return computed((): WorkStatus => follow(currentUser.value)?.workStatus ?? {})
}

/** Who wears which ornament in the user's space. */
export async function refreshOwnPendant() {
  const pendants = await refreshPendants({ qzId: useUserStore().userInfo.qz_id })
  if (pendants) useMainStore().update_pendant_info(pendants)
}

async function refreshPhoto() {
  const store = useUserStore()
  const { tenant_id: tenantId, vlt_user_id: vltUserId, member_id: memberId } = store.userInfo
  const reply = await serviceApi.contacts.getUserInfo({ tenantId, vltUserId, memberId })
  // The user may have changed member or tenant during the request, and the photo must not land on
  // somebody else.
  const isStillHere = store.userInfo.member_id === memberId && store.userInfo.tenant_id === tenantId
  if (isError(reply) || !memberId || !isStillHere) return
  store.update_userinfo({ userInfo: { ...store.userInfo, photo: reply?.staffInfo?.avatar } })
  KWIMCache.getRosterManager().updateCache({ id: String(memberId), force: true })
}

/** Everything that the member's own card shows. */
export const refreshOwnCard = () =>
  attempt('刷新个人信息', async () => {
    await refreshOwnPendant()
    await refreshPhoto()
    await refreshOwnStatus()
  })
