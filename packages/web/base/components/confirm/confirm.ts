import { nextTick } from 'vue'
import { launch } from '../../launch'
import ConfirmView from './ConfirmView.vue'
import { openBoxes } from './openBoxes'

/** What dismissed the question: the backdrop, the close icon (or Escape), the cancel button. */
export type CancelCause = 1 | 2 | 3

export interface ConfirmLook {
  title?: string
  message?: string
  message2?: string
  position?: 'middle' | 'top' | 'bottom'
  size?: 'small' | 'large' | 'auto'
  noCancel?: boolean
  /** The answer is then whether "do not remind me again" is ticked. */
  isShowNoMoreTip?: boolean
  btnCancelText?: string
  btnOkText?: string
  /** The answer is then the text of the reason. */
  requireReason?: boolean
  isRequired?: boolean
  editorTitle?: string
  editorPlaceholder?: string
  /** Stands in the reason's field from the beginning. */
  editorText?: string
}

export interface ConfirmOptions extends ConfirmLook {
  success?: (answer?: boolean | string) => void
  error?: (cause: CancelCause) => void
  /** After so many ms `success` runs by itself, even when the user has answered before. */
  timer?: number
  saveBtnText?: string
  cancelBtnText?: string
  /** Callers of the error box pass it here too; a confirmation has none. */
  icon?: string
  /** It has gone, answered or not. */
  closed?: () => void
}

/** Asks the user a question. */
export function confirm(options: ConfirmOptions | string) {
  const {
    success = () => {},
    error = () => {},
    timer,
    saveBtnText,
    cancelBtnText,
    icon: _,
    closed,
    ...look
  } = typeof options === 'string' ? { message: options } : options

  const box = launch(
    ConfirmView,
    {
      ...look,
      btnOkText: look.btnOkText || saveBtnText,
      btnCancelText: look.btnCancelText || cancelBtnText,
      success,
      error,
    },
    {
      closed() {
        openBoxes.drop(box)
        closed?.()
      },
    },
  )
  openBoxes.add(box)

  if (timer !== undefined) {
    void nextTick(() =>
      setTimeout(() => {
        // first, so that a box which the answer opens stays
        openBoxes.closeAll()
        success()
      }, timer),
    )
  }
  return { close: openBoxes.closeAll }
}

/** Whether the user says yes. */
export const isAgreed = (question: ConfirmLook & { message: string }) =>
  new Promise<boolean>(done => {
    confirm({ ...question, success: () => done(true), error: () => done(false), closed: () => done(false) })
  })
