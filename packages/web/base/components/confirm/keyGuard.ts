import { type Ref, onBeforeUnmount } from 'vue'
import { escapeTopmost } from '../../escape'

/** What is typed in a box is not for the page's shortcuts. The key press that raised the box still is. */
export function useKeyGuard(layer: Ref<HTMLElement | null>) {
  function keepKeys(event: KeyboardEvent) {
    event.stopPropagation()
    // the input method's own Escape gives up a word, not the box
    if (event.key === 'Escape' && !event.isComposing) escapeTopmost()
  }
  const guard = setTimeout(() => layer.value?.addEventListener('keydown', keepKeys), 500)
  onBeforeUnmount(() => clearTimeout(guard))
}
