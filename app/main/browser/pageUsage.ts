import type { ProcessUsage } from '#constant/records'
import { kilobytes } from '#main/browser/kilobytes'
import type { Shell } from '#main/types'
import type { Page } from '#runtime/types'

/** What a page would measure of itself if it could. Figures that the browser does not tell are 0. */
export async function pageUsage({ runtime }: Pick<Shell, 'runtime'>, page: Page): Promise<ProcessUsage> {
  const pid = await page.processId()
  const [{ scripts, document, caches }, [usage]] = await Promise.all([
    page.memory(),
    runtime.desktop.usageOf([pid]),
  ])
  const { images, scripts: scriptCache, styles } = caches
  return {
    pid,
    webContentsId: page.id,
    blinkInternalMemory: {
      images: { size: images },
      scripts: { size: scriptCache },
      cssStyleSheets: { size: styles },
      xslStyleSheets: { size: 0 },
      fonts: { size: 0 },
      other: { size: 0 },
    },
    blinkMemory: { allocated: kilobytes(document), total: kilobytes(document) },
    v8HeapMemory: {
      totalHeapSize: kilobytes(scripts.total),
      totalHeapSizeExecutable: 0,
      totalPhysicalSize: 0,
      totalAvailableSize: 0,
      usedHeapSize: kilobytes(scripts.used),
      heapSizeLimit: 0,
      mallocedMemory: 0,
      peakMallocedMemory: 0,
      doesZapGarbage: false,
    },
    cpuUsage: { percentCPUUsage: usage?.cpu ?? 0, idleWakeupsPerSecond: 0 },
    processMemoryInfo: {
      private: kilobytes(usage?.privateMemory ?? 0),
      shared: kilobytes(usage?.sharedMemory ?? 0),
      residentSet: kilobytes(usage?.physicalMemory ?? 0),
    },
    creationTime: usage ? Date.now() - usage.elapsed : null,
  }
}
