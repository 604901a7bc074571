import { isTrustedPage } from '#http'

/** Whether a page may have the window that it wants: for a click of the user, and those of the service at any time. */
export const isAsked = ({ byUser, referrer = '' }: { byUser?: boolean; referrer?: string }): boolean =>
  byUser !== false || isTrustedPage(referrer)

/** Any other address would start a program of the user's. */
const harmless = ['http:', 'https:', 'mailto:', 'tel:', 'blob:']

/** Whether a hosted page may open the address. Those of the service open what they like. */
export const mayPageOpen = (page: string, url: string): boolean =>
  isTrustedPage(page) || !URL.canParse(url) || harmless.includes(new URL(url).protocol)
