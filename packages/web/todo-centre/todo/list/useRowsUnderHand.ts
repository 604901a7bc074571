import { ref, watch } from 'vue'
import { debounceCall } from '#common/calls'
import { reaction, refusePress } from '#web/base'

/** In ms. A hand that has rested for so long is not about to press. */
const rest = 10_000

interface List {
  scrollOffset: number
  scrollTo: (offset: number) => void
}

/**
 * Rows do not slide away under the hand: while it is over the list, new ones come above, out of sight. Where there is no
 * room for that, a press on a row that has only just come to its place opens nothing.
 */
export function useRowsUnderHand(
  rows: () => readonly { id: string }[],
  box: () => HTMLElement | null,
  list: () => List | null,
) {
  let isHeld = false
  /** What is new came above the top, and nobody has scrolled since. */
  let isPushed = false
  const shift = ref(false)
  /** Where the rows lay before they slid. */
  let places = new Map<string, number>()
  let slidAt = -Infinity

  const shown = () => [...(box()?.querySelectorAll<HTMLElement>('[data-row]') ?? [])]
  const placeOf = (row: HTMLElement) => [row.dataset.row!, row.getBoundingClientRect().top] as const

  function letGo() {
    isHeld = false
    if (isPushed) list()?.scrollTo(0)
    isPushed = false
  }
  const letGoLater = debounceCall(letGo, rest)
  function hold() {
    isHeld = true
    letGoLater()
  }

  watch(rows, (now, before) => {
    const at = before[0] ? now.findIndex(({ id }) => id === before[0]!.id) : -1
    shift.value = isHeld && at > 0 && now.length === before.length + at
    if (!isHeld || !before.length) return
    places = new Map(shown().map(placeOf))
    slidAt = performance.now()
    if (shift.value && !list()?.scrollOffset) isPushed = true
  })

  /** Of a press that began before the eye could follow. */
  let isLate = false
  const hand = {
    onPointermove: hold,
    onPointerleave({ clientX, clientY }: PointerEvent) {
      const { left, right, top, bottom } = box()!.getBoundingClientRect()
      // what covers the page, as while a decision is carried out, takes no hand away
      const isOver = clientX > left && clientX < right && clientY > top && clientY < bottom
      if (!isOver) letGo()
    },
    onWheelPassive: () => void (isPushed = false),
    onPointerdownCapture({ target, timeStamp }: PointerEvent) {
      hold()
      const row = (target as HTMLElement).closest<HTMLElement>('[data-row]')
      // by the bar beside the rows
      if (!row) return void (isPushed = false)
      const [id, top] = placeOf(row)
      const hasMoved = Math.abs((places.get(id) ?? Infinity) - top) > row.offsetHeight / 2
      isLate = hasMoved && timeStamp - slidAt < reaction
    },
    onClickCapture(event: MouseEvent) {
      if (isLate && event.detail) refusePress(event)
    },
  }
  return { shift, hand }
}
