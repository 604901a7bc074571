import { onBeforeUnmount, ref } from 'vue'
import { storage, storageKeys } from '#common/storage'
import { inPage, pageSize } from '#web/base'

const lowest = 150
/** The window's bar and the pane's head stay free. */
const bars = 92
const savedAfter = 1000

const stored = () => storage.get<{ editorHeight?: number }>(storageKeys.deviceSettings) ?? {}

/** The user drags the composer's upper edge. Its height is kept for the next start. */
export function useComposerHeight() {
  const height = ref(stored().editorHeight ?? lowest)
  const isResizeAble = ref(false)
  let saving: ReturnType<typeof setTimeout> | undefined

  const highest = () => Math.max(Math.round((5 * (pageSize().height - bars)) / 6), lowest)
  /** A window that became lower shows less of it. */
  const shown = () => Math.min(height.value, highest())

  function set(wanted: number) {
    height.value = Math.min(Math.max(wanted, lowest), highest())
    clearTimeout(saving)
    saving = setTimeout(
      () => storage.set(storageKeys.deviceSettings, { ...stored(), editorHeight: height.value }),
      savedAfter,
    )
  }

  function startResize(start: PointerEvent) {
    const startHeight = shown()
    const line = start.currentTarget as HTMLElement
    line.setPointerCapture(start.pointerId)
    isResizeAble.value = true
    line.onpointermove = ({ clientY }) => set(startHeight + inPage(start.clientY - clientY))
    line.onlostpointercapture = () => {
      line.onpointermove = null
      isResizeAble.value = false
    }
  }

  onBeforeUnmount(() => clearTimeout(saving))
  return { height, isResizeAble, startResize, stepHeight: (by: number) => set(shown() + by) }
}
