import { isTrustedPage } from '#http'

/** Any other address would start a program of the user's. */
const harmless = ['http:', 'https:', 'mailto:', 'tel:', 'blob:']

/** Whether a hosted page may open the address. Those of the service open what they like. */
export const mayPageOpen = (page: string, url: string) =>
  isTrustedPage(page) || !URL.canParse(url) || harmless.includes(new URL(url).protocol)
