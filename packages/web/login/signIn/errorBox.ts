import { lang } from '#common/language'
import { htmlEscape } from '#common/text'
import type { ServiceError } from '#http'
import { cleanCacheConfirm } from '#web/base'

/** Tells why nobody was signed in. The texts come from the service, and are shown as texts. */
export function showFailure(message: string | undefined, code: unknown, success?: () => void) {
  cleanCacheConfirm({
    title: lang('登录失败'),
    message: htmlEscape(message ?? ''),
    errorCode: `${lang('错误码：')}${String(code)}`,
    noCancel: true,
    success,
  })
}

export const showRefusal = ({ response }: ServiceError, success?: () => void) =>
  showFailure(response.message, response.code, success)
