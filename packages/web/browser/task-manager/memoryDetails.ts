import { megabytes, type ProcessRow } from './processRow'

export interface MemoryDetail {
  heading?: string
  lines: [label: string, value: string][]
}

const unit = (kilobytes: unknown) => `${megabytes(Number(kilobytes) || 0)} MB`
const lineOf =
  (record: Record<string, unknown>) =>
  ([label, field]: readonly [string, string]): [string, string] => [label, unit(record[field])]

const heapLines = [
  ['totalHeapSizeExecutable:', 'totalHeapSizeExecutable'],
  ['totalPhysicalSize :', 'totalPhysicalSize'],
  ['totalAvailableSize :', 'totalAvailableSize'],
  ['usedHeapSize:', 'usedHeapSize'],
  ['heapSizeLimit:', 'heapSizeLimit'],
  ['mallocedMemory :', 'mallocedMemory'],
  ['peakMallocedMemory :', 'peakMallocedMemory'],
] as const
const caches = ['images', 'scripts', 'cssStyleSheets', 'xslStyleSheets', 'fonts', 'other'] as const

/** What is known of a process's memory, as groups of lines. */
export function memoryDetails(row: ProcessRow): MemoryDetail[] {
  const { processMemoryInfo, memory, blinkMemory, blinkInternalMemory, v8HeapMemory } = row
  const cached = Object.fromEntries(
    caches.map(name => [name, (blinkInternalMemory?.[name]?.size ?? 0) / 1024]),
  )
  const allCached = Object.values(cached).reduce((total, size) => total + size, 0)
  const details: MemoryDetail[] = []
  if (processMemoryInfo) {
    details.push({
      heading: 'MemoryInfo',
      lines: ['private', 'shared'].map(name => [`${name}:`, unit(processMemoryInfo[name])]),
    })
  }
  details.push({ lines: [['peakPhysicalMemory :', unit(memory.peakWorkingSetSize)]] })
  if (blinkMemory) {
    details.push({
      heading: `Blink（${unit(blinkMemory.total)}）`,
      lines: [['allocated:', unit(blinkMemory.allocated)]],
    })
  }
  if (blinkInternalMemory) {
    details.push({
      heading: `Blink Internal（${megabytes(allCached)}MB）`,
      lines: caches.map(name => [`${name}:`, unit(cached[name])]),
    })
  }
  if (v8HeapMemory) {
    details.push({
      heading: `V8 Heap（${unit(v8HeapMemory.totalHeapSize)}）`,
      lines: [
        ...heapLines.map(lineOf(v8HeapMemory)),
        ['doesZapGarbage :', String(v8HeapMemory.doesZapGarbage ?? false)],
      ],
    })
  }
  if (blinkMemory && blinkInternalMemory && v8HeapMemory) {
    const all = allCached + blinkMemory.total + Number(v8HeapMemory.totalHeapSize)
    details.push({ heading: `blink + blink internal + v8 Heap = ${unit(all)}`, lines: [] })
  }
  return details
}
