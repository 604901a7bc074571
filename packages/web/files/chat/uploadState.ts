import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import { Toast } from '#web/base'

/** The row then offers to try again. */
export const markFailed = (id: string, errorMessage?: string) =>
  void KWIMCache.getMessageManager().updateCache({ id, sendState: 'uploadError', errorMessage })

/** The client ended before it had written down what the message is made of. */
export function markUnreadable(id: string) {
  markFailed(id)
  Toast(lang('文件不存在或无法读取'))
}
