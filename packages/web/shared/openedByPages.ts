import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { isTrustedPage } from '#http'
import { Toast } from '#web/base'

/** Whether a page may have the window that it wants: for a click of the user, and those of the service at any time. */
export const isAsked = ({ byUser, referrer = '' }: { byUser?: boolean; referrer?: string }): boolean =>
  byUser !== false || isTrustedPage(referrer)

/** Any other address would start a program of the user's. */
const harmless = ['http:', 'https:', 'mailto:', 'tel:', 'sms:', 'blob:']

/** Whether a hosted page may open the address. Those of the service open what they like. */
export const mayPageOpen = (page: string, url: string): boolean =>
  isTrustedPage(page) || !URL.canParse(url) || harmless.includes(new URL(url).protocol)

/** What a page asks of the client, as a link of the client's own scheme would. */
export const dispatchForPage = (page: string, params: Record<string, unknown>) =>
  isTrustedPage(page) ? pageActions.dispatchServiceCall(params) : pageActions.dispatchCallParams(params)

/** Who has clicked hears why nothing opens. */
export function refuseProgram({ url, referrer = '' }: { url: string; referrer?: string }): void {
  logger.warn({ message: '拒绝网页打开其他程序', extra: { scheme: new URL(url).protocol } })
  const host = URL.canParse(referrer) ? new URL(referrer).host : ''
  Toast(lang('<%=host%> 不能打开其他程序', { host }))
}
