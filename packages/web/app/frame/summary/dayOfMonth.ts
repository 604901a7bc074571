import { onBeforeUnmount, ref } from 'vue'
import { systemClock } from '#common/clock'
import { $eventbus } from '#common/eventbus'

/**
 * Today's day of the month. With a new one, all times that are told from today are drawn anew. `update` is for a
 * computer that slept over midnight: timers sleep too.
 */
export function useDayOfMonth(clock = systemClock) {
  const day = ref(0)
  let cancel = () => {}

  function update() {
    cancel()
    const now = new Date(clock.now())
    const isNew = day.value && day.value !== now.getDate()
    day.value = now.getDate()
    if (isNew) $eventbus.$emit('onUpdateFormateTime')
    const midnight = new Date(now.getFullYear(), now.getMonth(), day.value + 1)
    cancel = clock.after(midnight.getTime() - now.getTime(), update)
  }
  update()
  onBeforeUnmount(() => cancel())
  return { day, update }
}
