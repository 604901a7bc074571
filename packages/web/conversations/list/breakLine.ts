import { onScopeDispose, ref } from 'vue'
import { systemClock } from '#common/clock'
import { useBusEvents, useCommonStore } from '#web/base'

/** Most breaks are over before anybody needs to know. */
const patience = 1000
const mostPatient = 3

/** Whether the list says that the connection is broken. */
export function useBreakLine(clock = systemClock) {
  const isShown = ref(false)
  let breaks = 0
  let cancel = () => {}

  function toggleBreakLine(isBroken: boolean) {
    cancel()
    breaks = isBroken ? breaks + 1 : 0
    if (breaks > mostPatient) {
      breaks = 0
      isShown.value = true
    } else if (isBroken) cancel = clock.after(patience, () => (isShown.value = true))
    else isShown.value = false
  }

  useBusEvents({ toggleBreakLine })
  // broken before there was a list
  if (!useCommonStore().onLine) toggleBreakLine(true)
  onScopeDispose(() => cancel())
  return isShown
}
