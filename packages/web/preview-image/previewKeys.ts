import { onMounted, onScopeDispose } from 'vue'
import { runCommand } from '#common/shell'
import { escapeTopmost, isEscapeTaken } from '#web/base'
import { copyText } from './pictureRequests'

interface Commands {
  page(step: 1 | -1): void
  zoomBy(percent: number): void
  copy(): void
  saveAs(): void
}

/** The window's keys. While somebody draws they belong to the drawing, and Escape alone closes the window. */
export function usePreviewKeys(commands: Commands, isEditing = () => false) {
  const keys: Record<string, () => void> = {
    ArrowLeft: () => commands.page(-1),
    ArrowRight: () => commands.page(1),
  }
  const withModifier: Record<string, () => void> = {
    c() {
      const text = getSelection()?.toString()
      if (text) copyText(text)
      else commands.copy()
    },
    s: commands.saveAs,
    '-': () => commands.zoomBy(-25),
    '=': () => commands.zoomBy(25),
    '+': () => commands.zoomBy(25),
  }

  function press(event: KeyboardEvent) {
    const hasModifier = event.ctrlKey || event.metaKey
    // of those with a modifier the browser's own are taken from it before any page hears them
    if (event.defaultPrevented && !hasModifier) return
    if (event.key === 'Escape') return isEscapeTaken() ? escapeTopmost() : runCommand('win-close')
    if (isEditing()) return
    const run = keys[event.key] ?? (hasModifier ? withModifier[event.key] : undefined)
    if (!run) return
    event.preventDefault()
    run()
  }
  onMounted(() => addEventListener('keydown', press))
  onScopeDispose(() => removeEventListener('keydown', press))
}
