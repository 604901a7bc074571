import { ref } from 'vue'
import { pageFlags } from '#common/pageFlags'

/** Files that are dragged over the pane. `isOver` while a drop would send them. */
export function useFileDrop(canDrop: () => boolean, take: (event: DragEvent) => void) {
  const isOver = ref(false)

  function onDragover(event: DragEvent): void {
    event.preventDefault()
    const { dataTransfer } = event
    if (!dataTransfer?.types.includes('Files') || pageFlags.isDomDragging) return
    if (canDrop()) isOver.value = true
    else dataTransfer.dropEffect = 'none'
  }

  /** On the way from one part of the pane to another the drag goes on. */
  function onDragleave({ currentTarget, relatedTarget }: DragEvent): void {
    if (!(currentTarget as Node).contains(relatedTarget as Node | null)) isOver.value = false
  }

  function onDrop(event: DragEvent): void {
    event.preventDefault()
    if (isOver.value) take(event)
    isOver.value = false
  }

  return { isOver, onDragover, onDragleave, onDrop }
}
