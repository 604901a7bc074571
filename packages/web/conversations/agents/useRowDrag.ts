import { onScopeDispose, ref, shallowRef } from 'vue'
import { inPage, pageRect } from '#web/base'
import { followPointer } from '#web/base/followPointer'

/** So near an edge the list scrolls, by so much each time. In px and ms. */
const edge = 50
const step = 2
const pace = 10

interface Options<Row> {
  /** What scrolls. Of its rows only those in sight are there. */
  list: () => HTMLElement | null | undefined
  rows: () => readonly Row[]
  rowHeight: number
  drop: (rows: readonly Row[]) => void
}

/** Lets the user put the rows of a long list into order, one at a time. The others make room as he passes them. */
export function useRowDrag<Row>({ list, rows, rowHeight, drop }: Options<Row>) {
  /** As they stand while one of them is dragged. */
  const held = shallowRef<readonly Row[]>()
  const dragged = shallowRef<Row>()
  /** How far the pointer has it from its place. */
  const shift = ref(0)
  let pointer = 0
  let grip = 0
  let scrolling: ReturnType<typeof setInterval> | undefined

  function place() {
    const box = list()
    const row = dragged.value
    if (!box || !held.value || !row) return
    const { top: above, height } = pageRect(box)
    // it stays in sight while the pointer is beyond an end
    const top = Math.min(Math.max(pointer - grip - above, 0), height - rowHeight) + box.scrollTop
    const at = Math.min(Math.max(Math.round(top / rowHeight), 0), held.value.length - 1)
    if (held.value[at] !== row) held.value = held.value.filter(one => one !== row).toSpliced(at, 0, row)
    shift.value = top - at * rowHeight
  }

  function scroll() {
    const box = list()
    if (!box) return
    const { top, bottom } = pageRect(box)
    if (pointer < top + edge) box.scrollTop -= step
    else if (pointer > bottom - edge) box.scrollTop += step
    else return
    place()
  }

  function end() {
    clearInterval(scrolling)
    const order = held.value
    held.value = dragged.value = undefined
    if (order) drop(order)
  }
  onScopeDispose(() => clearInterval(scrolling))

  return {
    held,
    dragged,
    shift,
    /** The pointer has taken hold of a row. */
    begin(row: Row, { clientY }: PointerEvent) {
      held.value = rows()
      dragged.value = row
      pointer = inPage(clientY)
      const box = list()!
      grip = pointer - pageRect(box).top + box.scrollTop - held.value.indexOf(row) * rowHeight
      shift.value = 0
      scrolling = setInterval(scroll, pace)
      followPointer(event => {
        pointer = inPage(event.clientY)
        place()
      }, end)
    },
  }
}
