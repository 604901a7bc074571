import { onBeforeUnmount, ref } from 'vue'
import { dragAddress } from '#common/dragAddress'
import { lang } from '#common/language'
import { pageFlags } from '#common/pageFlags'
import { KWIMCache } from '#im/cache'
import { Toast } from '#web/base'

/** So long a file may be dragged out after the service has allowed it. */
const grantTime = 5 * 60 * 1000

const endDrag = () => void (pageFlags.isDomDragging = false)

/**
 * Lets a file be dragged out of the window, once the service has been asked with a long press. `askAddress` resolves
 * with where the file can be fetched, with nothing when the user may not have it, and with an empty text when the next
 * press may find out.
 */
export function useDragOut(name: () => string, askAddress: () => Promise<string | undefined>) {
  const isAuthLoading = ref(false)
  const isRefused = ref(false)
  let grant: { address: string; until: number } | undefined
  let stopWaiting = () => {}
  let isHeld = false

  const granted = () => (grant && KWIMCache.clock.now() <= grant.until ? grant.address : undefined)

  async function authorise() {
    isHeld = true
    Toast({ message: lang('正在鉴权,请稍后拖拽'), duration: 2000 })
    isAuthLoading.value = true
    const address = await askAddress().catch(() => undefined)
    if (!address) {
      isAuthLoading.value = false
      isRefused.value = address === undefined
      return
    }
    grant = { address, until: KWIMCache.clock.now() + grantTime }
    KWIMCache.clock.after(2000, () => {
      isAuthLoading.value = false
      Toast({ message: lang('鉴权完成，可拖拽下载'), type: 'success', topValue: '60px' })
    })
  }

  onBeforeUnmount(() => stopWaiting())

  return {
    isAuthLoading,
    isRefused,
    /** The end of a long press is no click. */
    wasHeld: () => isHeld,
    onMousedown({ target, button }: MouseEvent) {
      isHeld = false
      if (button !== 0 || isRefused.value || granted()) return
      if (target instanceof Element && target.closest('button')) return
      stopWaiting()
      stopWaiting = KWIMCache.clock.after(500, () => void authorise())
    },
    onMouseUp() {
      stopWaiting()
      isAuthLoading.value = false
    },
    onMouseLeave: () => stopWaiting(),
    onDragStart(event: DragEvent) {
      stopWaiting()
      const address = granted()
      if (!address) return event.preventDefault()
      pageFlags.isDomDragging = true
      event.dataTransfer?.setData('DownloadURL', dragAddress(name(), address))
    },
    onDragEnd: endDrag,
  }
}
