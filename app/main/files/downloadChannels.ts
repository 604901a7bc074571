import { download } from '#main/files/download'
import { type Shell } from '#main/types'
import { type Page } from '#runtime/types'

/** Downloads end with the document that asked for them. */
export function registerDownloadChannels({ router, netProxy }: Pick<Shell, 'router' | 'netProxy'>) {
  const running = new Map<Page, Map<string, AbortController>>()

  function downloadsOf(page: Page) {
    const known = running.get(page)
    if (known) return known
    const own = new Map<string, AbortController>()
    running.set(page, own)
    const stopAll = () => own.forEach(each => each.abort())
    page.on('navigated', ({ inPage }) => !inPage && stopAll())
    page.on('crashed', stopAll)
    page.once('closed', () => {
      stopAll()
      running.delete(page)
    })
    return own
  }

  router.handle('fs-download', async (from, order) => {
    const own = downloadsOf(from)
    const stop = new AbortController()
    own.set(order.id, stop)
    try {
      return await download(order, {
        dispatcher: await netProxy.dispatcherFor(order.url),
        signal: stop.signal,
        onProgress: (loaded, total, version) =>
          from.send('fs-download-progress', { id: order.id, loaded, total, version }),
      })
    } finally {
      own.delete(order.id)
    }
  })
  router.handle('fs-download-stop', (from, id) => running.get(from)?.get(id)?.abort())
}
