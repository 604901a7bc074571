import { join } from 'node:path'
import { download, partOf } from '#main/files/download'
import { heldByPage } from '#main/heldByPage'
import { createLeftParts } from '#main/files/leftParts'
import { wholePath } from '#main/files/wholePath'
import type { Shell } from '#main/types'

type Parts = Pick<Shell, 'router' | 'netProxy' | 'runtime' | 'loggers'>

export function registerDownloadChannels({ router, netProxy, runtime, loggers }: Parts) {
  const downloadsOf = heldByPage((running: AbortController) => running.abort())
  const leftParts = createLeftParts(join(runtime.desktop.application.folder('userData'), 'unfinished'))
  // the file itself comes all the same
  const logUnnoted = (error: unknown) => loggers.logger.warn('无法记录未完成的下载', error)

  router.handle('fs-download', async (from, order) => {
    wholePath(order.path)
    const own = downloadsOf(from)
    const stop = new AbortController()
    own.set(order.id, stop)
    const part = partOf(order)
    try {
      if (!order.keep) await leftParts.note(part).catch(logUnnoted)
      return await download(order, {
        dispatcher: await netProxy.dispatcherFor(order.url),
        signal: stop.signal,
        onProgress: (loaded, total, version) =>
          from.send('fs-download-progress', { id: order.id, loaded, total, version }),
      })
    } finally {
      own.delete(order.id)
      if (!order.keep) await leftParts.ended(part).catch(logUnnoted)
    }
  })
  router.handle('fs-download-stop', (from, id) => downloadsOf(from).get(id)?.abort())
}
