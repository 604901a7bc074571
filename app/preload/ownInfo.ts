import type { PageRuntime } from '#constant/pageRuntime'
import type { BrowserInfo } from '#constant/records'

/** What the page is, asked when somebody first wants to know: a call that the page waits for costs its start. */
export function createOwnInfo({ sendSync }: Pick<PageRuntime, 'sendSync'>) {
  let info: BrowserInfo | undefined
  return {
    get: () => (info ??= sendSync('browser.getBrowserInfoWhenPreload') as BrowserInfo),
    /** The page has become another one. */
    forget: () => void (info = undefined),
  }
}
