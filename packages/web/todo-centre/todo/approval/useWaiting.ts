import { onScopeDispose, ref } from 'vue'
import { systemClock } from '#common/clock'
import { useBusEvents } from '#web/base'

/** The longest that a decision keeps the user from working on, in ms. Its outcome comes all the same. */
const patience = 30_000

/** Whether a decision is being carried out that the user waits for. */
export function useWaiting() {
  const isWaiting = ref(false)
  let cancel = () => {}
  onScopeDispose(() => cancel())
  useBusEvents({
    todoResult(waits) {
      cancel()
      isWaiting.value = waits
      if (waits) cancel = systemClock.after(patience, () => void (isWaiting.value = false))
    },
  })
  return isWaiting
}
