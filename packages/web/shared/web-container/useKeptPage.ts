import { onBeforeUnmount, watch } from 'vue'
import { useRoute } from 'vue-router'
import { CountDown } from '#common/countDown'
import { useBusEvents } from '#web/base'

/**
 * A page that stays loaded while the user is elsewhere, for half an hour. `arrive` runs at each coming, `goHome` when its
 * entry in the navigation is pressed while it is on show.
 */
export function useKeptPage(
  name: string,
  isItsOwn: (path: string) => boolean,
  arrive: () => void = () => {},
  goHome: () => unknown = () => {},
) {
  const route = useRoute()
  const countDown = new CountDown()
  watch(
    () => route.fullPath,
    () => {
      if (!isItsOwn(route.path)) return countDown.startCountDown(name)
      countDown.clearTimerTask()
      arrive()
    },
    { immediate: true },
  )
  useBusEvents({ entryPressedAgain: () => void (isItsOwn(route.path) && goHome()) })
  onBeforeUnmount(() => countDown.clearTimerTask())
}
