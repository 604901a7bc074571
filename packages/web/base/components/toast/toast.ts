import { nextTick } from 'vue'
import { launch } from '../../launch'
import ToastView from './ToastView.vue'

export interface ToastLook {
  message: string
  position?: 'middle' | 'top' | 'bottom'
  /** A CSS length for the top edge, in place of the position. */
  topValue?: string
  type?: 'info' | 'success' | 'warn' | 'fail'
  /** A click calls `onGoCheck`; for "success" and "warn" a link says so. */
  isGoCheck?: boolean
  onGoCheck?: () => void
  meta?: { title?: string }
}

export interface ToastOptions extends ToastLook {
  /** In ms. */
  duration?: number
}

/** Ends the newest of each place. */
const shown = new Map<string, () => void>()

let showAbove: ((look: ToastLook) => void) | undefined

/** For a page that lies below others, where nobody would see its messages. */
export const showToastsAbove = (show: (look: ToastLook) => void) => void (showAbove = show)

/** Shows a short message over everything else, in the place of an earlier one. An empty one shows nothing. */
export function Toast(options: ToastOptions | string) {
  const { duration = 2500, ...look } = typeof options === 'string' ? { message: options } : options
  if (!look.message) return
  if (showAbove) return void showAbove(look)
  const place = look.topValue || look.position || 'middle'
  shown.get(place)?.()
  const toast = launch(ToastView, { ...look, visible: true })
  const hide = () => toast.update({ visible: false })
  shown.set(place, hide)
  void nextTick(() => setTimeout(hide, duration))
  return { close: toast.close }
}
