/** What a widget may show: web pages, and the client's own files. */
export const isPageAddress = (url: string): boolean => /^(https?|file):/i.test(url)

const failures = ['commonErrorPage', '/load-error', 'errorCode=', 'about:blank', 'chrome-error:']

/** A page that says why another one is not there, or nothing at all. */
export function isWidgetErrorOrBlankUrl(url: string): boolean {
  const lower = url.toLowerCase()
  return !url || failures.some(part => lower.includes(part.toLowerCase()))
}

/** The schedule's page asks so to be loaded anew, with the log-ins of this moment. */
export const isH5WidgetReloadUrl = (url: string): boolean =>
  /widgets-day/i.test(url) && /[?&]type=reload(?=[&#]|$)/.test(url)

/** Without the wish: the page would ask for ever. */
export const stripTypeReloadParam = (url: string): string =>
  url
    .replace(/([?&])type=reload&/, '$1')
    .replace(/[?&]type=reload(?=#|$)/, '')
    .replace(/\?(?=#|$)/, '')

/** New values for what tells one load from the next, where the address has them. */
export function withRefreshCacheBust(address: string, now = Date.now()): string {
  if (!URL.canParse(address)) return address
  const url = new URL(address)
  for (const name of ['t', 'timesp']) if (url.searchParams.has(name)) url.searchParams.set(name, String(now))
  return url.href
}
