import Sortable from 'sortablejs'
import { onBeforeUnmount, onMounted } from 'vue'

interface Place {
  /** Which of the lists. */
  list: number
  index: number
}

interface DragSort {
  /** The lists between which rows can be dragged. */
  boxes: () => (HTMLElement | null)[]
  /** A selector for the rows that can be dragged. */
  rows: string
  move: (from: Place, to: Place) => void
}

/** Sorts rows by dragging. The order is the data's: the dragged element goes back to where the framework knows it. */
export function useDragSort({ boxes, rows, move }: DragSort) {
  const sortables: Sortable[] = []
  let after: Node | null = null

  onMounted(() => {
    const all = boxes().flatMap(box => box ?? [])
    const group = crypto.randomUUID()
    for (const box of all) {
      const sortable = Sortable.create(box, {
        group,
        draggable: rows,
        animation: 100,
        ghostClass: 'drag-place',
        dragClass: 'dragged',
        forceAutoScrollFallback: true,
        scrollSensitivity: 50,
        scrollSpeed: 6,
        onStart: ({ item }) => void (after = item.nextSibling),
        onEnd({ item, from, to, oldDraggableIndex = -1, newDraggableIndex = -1 }) {
          from.insertBefore(item, after)
          const places = [from, to].map(box => all.indexOf(box))
          move({ list: places[0]!, index: oldDraggableIndex }, { list: places[1]!, index: newDraggableIndex })
        },
      })
      sortables.push(sortable)
    }
  })
  onBeforeUnmount(() => sortables.forEach(sortable => sortable.destroy()))
}
