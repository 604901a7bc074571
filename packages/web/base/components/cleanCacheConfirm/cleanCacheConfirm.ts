import { nextTick } from 'vue'
import { launch } from '../../launch'
import { openBoxes } from '../confirm/openBoxes'
import ErrorBoxView from './ErrorBoxView.vue'

export interface ErrorBoxLook {
  title?: string
  /** May carry simple markup. */
  message?: string
  errorCode?: string
  position?: 'middle' | 'top' | 'bottom'
  size?: 'small' | 'large'
  noCancel?: boolean
  /** Any text chooses the second of the two header pictures. */
  icon?: string
  cancelBtnText?: string
  saveBtnText?: string
}

export interface ErrorBoxOptions extends ErrorBoxLook {
  success?: () => void
  error?: () => void
  /** After so many ms the box closes by itself, without an answer. */
  timer?: number
}

/** Tells the user what went wrong, or asks before something is done. */
export function cleanCacheConfirm(options: ErrorBoxOptions | string) {
  const {
    success = () => {},
    error = () => {},
    timer,
    ...look
  } = typeof options === 'string' ? { title: options, message: options } : options

  let isOpen = true
  const box = launch(
    ErrorBoxView,
    { ...look, success, error },
    {
      closed() {
        isOpen = false
        openBoxes.drop(box)
      },
    },
  )
  openBoxes.add(box)

  if (timer !== undefined) void nextTick(() => setTimeout(() => isOpen && openBoxes.closeAll(), timer))
  return { close: openBoxes.closeAll }
}
