import { createWriteStream } from 'node:fs'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { getHeapSnapshot } from 'node:v8'
import { BrowserProcessType } from '#constant/browserKinds'
import { pageUsage } from '#main/browser/pageUsage'
import { processRows } from '#main/browser/processRows'
import type { Shell } from '#main/types'

const longestTitle = 30
const inFileName = (text: string) => text.replace(/[/\\:*?"<>|]/g, '-')
const dateText = () => inFileName(new Date().toLocaleString('zh-CN', { hour12: false }))

/** For whoever chases a leak or a hang: what the client's processes hold and do. */
export function registerDiagnostics(shell: Shell) {
  const { router, runtime, loggers } = shell
  const inDownloads = (name: string) => join(runtime.desktop.application.folder('downloads'), name)
  let endTrace: Promise<() => Promise<void>> | undefined

  router.handle('browser.getAllProcessInfo', () => processRows(shell))
  router.handle('browser.measurePage', from => pageUsage(shell, from))
  router.handle('browser.freeMemory', from => from.freeMemory())
  // Pages free their own memory.
  router.handle('browser.garbageCollect', () => {})

  router.handle('browser.takeHeapSnapshot', async (_from, { webContentsId, title, pid }) => {
    if (Number.isInteger(webContentsId) && title) {
      const name = inFileName([...title.trim()].slice(0, longestTitle).join(''))
      const file = inDownloads(`${name}-${dateText()}.heapsnapshot`)
      await runtime.page(webContentsId!)?.heapSnapshot(file)
    } else if (pid === process.pid) {
      await pipeline(getHeapSnapshot(), createWriteStream(inDownloads(`主进程-${dateText()}.heapsnapshot`)))
    }
  })

  router.handle('browser.startProfiling', async () => {
    endTrace ??= runtime.trace(inDownloads(`${dateText()}.trace.json`))
    try {
      await endTrace
    } catch (error) {
      endTrace = undefined
      throw error
    }
  })
  router.handle('browser.stopProfiling', async () => {
    const end = endTrace
    endTrace = undefined
    await (
      await end
    )?.()
  })

  router.handle('browser.kill', async (_from, pid) => {
    try {
      const own = (await runtime.processes()).find(each => each.pid === pid)
      // Without the browser's main process there is no client.
      if (own && own.type !== BrowserProcessType.Browser) process.kill(pid, 'SIGTERM')
      else loggers.logger.warn('拒绝结束进程', { pid })
    } catch (err) {
      loggers.logger.error('browser.kill', { pid, err })
    }
  })
}
