import { computed, ref } from 'vue'
import { formatMsgTime, useBusEvents } from '#web/base'

/** When something was, told from today: it changes with the day. */
export function useTimeText(time: () => number | undefined, isBrief = true) {
  const day = ref(0)
  useBusEvents({ onUpdateFormateTime: () => void day.value++ })
  return computed(() => {
    void day.value
    return formatMsgTime(time() ?? 0, isBrief)
  })
}
