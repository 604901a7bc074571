import { lang } from '#common/language'
import { htmlEscape } from '#common/text'
import { cleanCacheConfirm } from '#web/base'

const place = 'signOutReason'

/** Why somebody who did not ask for it was signed out. It outlives the client that signed him out, and is told once. */
export const signOutReason = {
  keep: (reason: string) => localStorage.setItem(place, reason),
  tell() {
    const reason = localStorage.getItem(place)
    localStorage.removeItem(place)
    if (reason) cleanCacheConfirm({ title: lang('已退出登录'), message: htmlEscape(reason), noCancel: true })
  },
}
