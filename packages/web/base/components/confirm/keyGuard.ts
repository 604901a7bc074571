import { type Ref, onBeforeUnmount } from 'vue'
import { escapeTopOverlay } from '../../overlays'

/** What is typed in a box is not for the page's shortcuts. The key press that raised the box still is. */
export function useKeyGuard(layer: Ref<HTMLElement | null>) {
  function keepKeys(event: KeyboardEvent) {
    event.stopPropagation()
    if (event.key === 'Escape') escapeTopOverlay()
  }
  const guard = setTimeout(() => layer.value?.addEventListener('keydown', keepKeys), 500)
  onBeforeUnmount(() => clearTimeout(guard))
}
