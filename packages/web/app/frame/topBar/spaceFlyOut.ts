import { onBeforeUnmount, ref } from 'vue'
import type { SpaceRecord } from '#common/records'

const delay = 300

/** The list of spaces beside the card: open while the pointer is there, or the user searches in it. */
export function useSpaceFlyOut(switchTo: (space: SpaceRecord) => void) {
  const isShowSpace = ref(false)
  const isSpaceSearchActive = ref(false)
  let showSpaceTimer: ReturnType<typeof setTimeout> | undefined

  /** Takes effect a moment later, so that the pointer can cross the gap; the newest request counts. */
  function toggleShowSpace(isShown?: boolean) {
    clearTimeout(showSpaceTimer)
    showSpaceTimer = setTimeout(() => void (isShowSpace.value = isShown ?? !isShowSpace.value), delay)
  }
  onBeforeUnmount(() => clearTimeout(showSpaceTimer))

  return {
    isShowSpace,
    isSpaceSearchActive,
    toggleShowSpace,
    leaveList: () => void (isSpaceSearchActive.value || toggleShowSpace(false)),
    switchSpace(space: SpaceRecord) {
      isSpaceSearchActive.value = false
      toggleShowSpace(false)
      // the service says whether the other space wants a second proof
      switchTo({ ...space, doubleCheckFlag: true })
    },
  }
}
