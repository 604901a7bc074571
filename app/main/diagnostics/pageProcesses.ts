import { browserTypeTitles, BrowserType, kindName } from '#constant/browserKinds'
import type { Shell } from '#main/types'

export interface PageProcess {
  webContentsId: number
  pid: number
  /** The kind's title, and the page's in parentheses. */
  title: string
  browserType: number
  partition: string
}

/** Every page of the client with the process that shows it. */
export async function getAllProcessInfo({
  runtime,
  windowManager,
  viewManager,
}: Shell): Promise<PageProcess[]> {
  const rows = runtime.pages().map(async page => {
    const wrapper = viewManager.fromWebContentsId(page.id) ?? windowManager.fromWebContentsId(page.id)
    const isWrapped = wrapper?.webContents === page
    const browserType = isWrapped
      ? wrapper.browserType
      : wrapper
        ? BrowserType.WebView
        : BrowserType.BrelBaseWindow
    const kind = isWrapped ? kindName(browserType) : wrapper ? 'WebView' : 'BrelBaseWindow'
    const title = browserTypeTitles[kind ?? 'BrelWindow']
    return {
      webContentsId: page.id,
      pid: await page.processId(),
      title: page.title ? `${title} (${page.title})` : title,
      browserType,
      partition: page.session.partition,
    }
  })
  // One may close meanwhile, and a web view that is still being made has no process.
  const known = await Promise.allSettled(rows)
  return known.flatMap(row => (row.status === 'fulfilled' ? [row.value] : []))
}
