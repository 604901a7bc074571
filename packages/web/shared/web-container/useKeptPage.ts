import { onBeforeUnmount, watch } from 'vue'
import { useRoute } from 'vue-router'
import { CountDown } from '#common/countDown'

/** A page that stays loaded while the user is elsewhere, for half an hour. `arrive` runs at each coming. */
export function useKeptPage(
  name: string,
  isItsOwn: (path: string) => boolean,
  arrive: () => void = () => {},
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
  onBeforeUnmount(() => countDown.clearTimerTask())
}
