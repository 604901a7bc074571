/*
 * Finds out whether the user may manage the tenant's applications and whether new ones are
 * waiting. Two independent requests feed the flags, both at set-up and again on events.
 * `isSuperManager` needs the right as well as a known version, so a failed version check takes it
 * away until a later one succeeds.
 */
import { computed, onBeforeUnmount, ref } from 'vue'
import { $eventbus } from '#common/eventbus'
import { newestRequest } from '#common/newestRequest'
import { storage, storageKeyStarts } from '#common/storage'
import { untilAnswered } from '#http/untilAnswered'
import { getTenantVersion, isSuperAdmin } from '#http/callbacks/applications'
import { useBusEvents, useUserStore } from '#web/base'

/** Whether the user looks after the tenant's applications, and whether some of them wait for him. */
export function useZone() {
  const user = useUserStore()
  const isAdministrator = ref(false)
  const isVersionKnown = ref(true)
  const redPointStatus = ref(false)
  const isFirstInstall = ref(false)

  /** The tip is for the first visit alone. */
  function greet() {
    const key = `${storageKeyStarts.moreLoadedOnce}${user.userInfo.member_id}`
    // Read before the mark is written; the other way round no visit would count as the first.
    isFirstInstall.value = !storage.get(key)
    storage.set(key, true)
  }

  const place = () => user.userInfo.qz_id
  const [askingRight, askingVersion] = [newestRequest(place), newestRequest(place)]

  function checkVersion() {
    const isWanted = askingVersion.begin()
    untilAnswered(
      options => void getTenantVersion(options),
      {
        token: user.userInfo.token,
        success(version: { hasNew?: boolean } | undefined) {
          if (!isWanted()) return
          isVersionKnown.value = true
          // A missing version or a missing `hasNew` counts as nothing new.
          redPointStatus.value = !!version?.hasNew
          $eventbus.$emit('refreshIsShowRedPoint', redPointStatus.value)
        },
        // The red point keeps its last value here; only the version becomes unknown.
        error: () => void (isVersionKnown.value = false),
      },
      { event: '企业新应用', isWanted },
    )
  }

  function checkRight(then = () => {}) {
    // Withdrawn at once, so a right from the former space is not shown while the new answer is
    // awaited.
    isAdministrator.value = false
    const isWanted = askingRight.begin()
    untilAnswered(
      options => void isSuperAdmin(options),
      {
        token: user.userInfo.token,
        success(isAllowed: boolean) {
          if (!isWanted()) return
          isAdministrator.value = isAllowed
          if (isAllowed) greet()
          // Runs whether or not the right was granted, but not for an outdated answer.
          then()
        },
      },
      { event: '应用管理权限', isWanted },
    )
  }

  checkRight()
  checkVersion()
  useBusEvents({
    // Here the version is asked for only after the right has been answered, whereas at set-up both
    // go out together.
    refreshIsSuperManageRightOnQzChanged: () => checkRight(checkVersion),
    refreshRedPointStatus: checkVersion,
  })
  onBeforeUnmount(() => {
    askingRight.drop()
    askingVersion.drop()
  })

  return {
    isSuperManager: computed(() => isAdministrator.value && isVersionKnown.value),
    redPointStatus,
    isFirstInstall,
  }
}
