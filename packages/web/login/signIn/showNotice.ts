import type { ExtendErrorMsg, NoticeButton } from '#http/loginRecords'
import { cleanCacheConfirm } from '#web/base'
import { noticeMarkup } from './noticeMarkup'

/** Shows a dialog that the service asks for. Its two buttons are the last main one and the last other one. */
export function showNotice(notice: ExtendErrorMsg, press: (button: NoticeButton) => void) {
  const buttons = notice.button ?? []
  const main = buttons.findLast(({ isMain }) => isMain)
  const other = buttons.findLast(({ isMain }) => !isMain)
  cleanCacheConfirm({
    title: notice.title,
    message: noticeMarkup(notice),
    saveBtnText: main?.name,
    cancelBtnText: other?.name,
    success: () => main && press(main),
    error: () => other && press(other),
  })
}
