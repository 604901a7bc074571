/*
 * Takes V8's heap statistics, which come in bytes, and passes the sizes through kilobytes one by
 * one, leaving out the plain counts that V8 reports beside them, such as the number of contexts.
 */
import { getHeapStatistics } from 'node:v8'
import { kilobytes } from '#main/browser/kilobytes'

/** What the shell's own scripts hold, in kilobytes. */
export function shellHeap(): Record<string, number> {
  const heap = getHeapStatistics()
  return {
    totalHeapSize: kilobytes(heap.total_heap_size),
    totalHeapSizeExecutable: kilobytes(heap.total_heap_size_executable),
    totalPhysicalSize: kilobytes(heap.total_physical_size),
    totalAvailableSize: kilobytes(heap.total_available_size),
    usedHeapSize: kilobytes(heap.used_heap_size),
    heapSizeLimit: kilobytes(heap.heap_size_limit),
    mallocedMemory: kilobytes(heap.malloced_memory),
    peakMallocedMemory: kilobytes(heap.peak_malloced_memory),
  }
}
