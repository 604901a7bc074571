import { lang } from '#common/language'
import { logger } from '#common/logger'
import { openAddress } from '#common/openAddress'
import { pageActions } from '#common/pageActions'
import { isTrustedPage } from '#http'
import { Toast } from '#web/base'

/** Whether a page may have the window that it wants: for a click of the user, and those of the service at any time. */
export const isAsked = ({ byUser, referrer = '' }: { byUser?: boolean; referrer?: string }): boolean =>
  byUser !== false || isTrustedPage(referrer)

/** Also of an address that is none. */
const schemeOf = (url: string) => /^\s*([a-z][\w+.-]*:)/i.exec(url)?.[1]?.toLowerCase()

/** Whether a hosted page may open the address. Those of the service open what they like. */
export function mayPageOpen(page: string, url: string): boolean {
  return openAddress(url) !== undefined || /^(blob:|about:blank)/i.test(url.trim()) || isTrustedPage(page)
}

/** What a page asks of the client, as a link of the client's own scheme would. */
export const dispatchForPage = (page: string, params: Record<string, unknown>) =>
  isTrustedPage(page) ? pageActions.dispatchServiceCall(params) : pageActions.dispatchCallParams(params)

/** Who has clicked hears why nothing opens. */
export function refuseProgram({ url, referrer = '' }: { url: string; referrer?: string }): void {
  logger.warn({ message: '拒绝网页打开其他程序', extra: { scheme: schemeOf(url) } })
  const host = URL.canParse(referrer) ? new URL(referrer).host : ''
  Toast(lang('<%=host%> 不能打开其他程序', { host }))
}
