import { computed, onBeforeUnmount, ref, watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { storage, storageKeys } from '#common/storage'
import { inPage } from '../../pageLengths'

/** In px. */
const max = 430
const savedAfter = 1000

interface DeviceSettings {
  digestWidth?: number
}

const readSettings = () => storage.get<DeviceSettings>(storageKeys.deviceSettings, {})

/** The width of the frame's column: where it can be dragged it stays between `min` and 430 px and is remembered. */
export function useColumnWidth(min: () => number, isResizable: () => boolean) {
  const width = ref((isResizable() && readSettings().digestWidth) || min())
  $eventbus.$emit('onframeWith', width.value)

  let saving: ReturnType<typeof setTimeout> | undefined

  function setWidth(wanted: number) {
    width.value = Math.min(Math.max(wanted, min()), max)
    $eventbus.$emit('onframeWith', width.value)
    clearTimeout(saving)
    // other features keep their fields in the same record
    saving = setTimeout(
      () => storage.set(storageKeys.deviceSettings, { ...readSettings(), digestWidth: width.value }),
      savedAfter,
    )
  }

  if (isResizable()) setWidth(width.value)
  watch(min, now => (isResizable() ? setWidth(width.value) : (width.value = now)))

  /** The cursor tells which way the edge can still go. */
  const cursor = computed(() => {
    if (width.value <= min()) return 'e-resize'
    return width.value >= max ? 'w-resize' : 'col-resize'
  })

  const isDragging = ref(false)
  let drag: AbortController | undefined

  /** Follows the pointer until its button is released, wherever that is. */
  function startDrag(event: MouseEvent) {
    // another button may be down already
    drag?.abort()
    const { signal } = (drag = new AbortController())
    const grabbedAt = inPage(event.clientX) - width.value
    isDragging.value = true
    document.addEventListener('mousemove', move => setWidth(inPage(move.clientX) - grabbedAt), { signal })
    document.addEventListener('mouseup', endDrag, { signal })
  }

  function endDrag() {
    drag?.abort()
    isDragging.value = false
  }

  onBeforeUnmount(endDrag)

  return { width, cursor, isDragging, startDrag }
}
