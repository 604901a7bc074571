import { onBeforeUnmount, ref } from 'vue'
import { systemClock } from '#common/clock'

/** Today's day of the month. `update` is for a computer that slept over midnight: timers sleep too. */
export function useDayOfMonth(clock = systemClock) {
  const day = ref(0)
  let cancel = () => {}

  function update() {
    cancel()
    const now = new Date(clock.now())
    day.value = now.getDate()
    const midnight = new Date(now.getFullYear(), now.getMonth(), day.value + 1)
    cancel = clock.after(midnight.getTime() - now.getTime(), update)
  }
  update()
  onBeforeUnmount(() => cancel())
  return { day, update }
}
