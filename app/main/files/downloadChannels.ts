import { download } from '#main/files/download'
import { heldByPage } from '#main/files/heldByPage'
import { wholePath } from '#main/files/wholePath'
import type { Shell } from '#main/types'

export function registerDownloadChannels({ router, netProxy }: Pick<Shell, 'router' | 'netProxy'>) {
  const downloadsOf = heldByPage((running: AbortController) => running.abort())

  router.handle('fs-download', async (from, order) => {
    wholePath(order.path)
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
  router.handle('fs-download-stop', (from, id) => downloadsOf(from).get(id)?.abort())
}
