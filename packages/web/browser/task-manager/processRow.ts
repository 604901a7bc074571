import { BrowserProcessType, BrowserType } from '#constant/browserKinds'
import type { ProcessInfoRow, ProcessUsage } from '#constant/records'

/** A process as the table shows it: its figures in megabytes, and what its page has measured. */
export interface ProcessRow extends Omit<
  ProcessInfoRow,
  'cpu' | 'virtualMemory' | 'processMemoryInfo' | 'v8HeapMemory'
> {
  cpu: string
  physicalMemory: string
  virtualMemory: string
  processMemoryInfo?: Record<string, number>
  v8HeapMemory?: Record<string, number | boolean>
  blinkMemory?: ProcessUsage['blinkMemory']
  blinkInternalMemory?: ProcessUsage['blinkInternalMemory']
}

const collator = new Intl.Collator('zh-CN')
const kilo = 1024
export const megabytes = (kilobytes = 0) => (kilobytes / kilo).toFixed(1)
const usedBy = ({ private: own = 0, shared = 0 }: Record<string, number>) => megabytes(own + shared)

function virtualMemoryOf({ memory, processMemoryInfo, virtualMemory }: ProcessInfoRow) {
  if (memory.privateBytes) return megabytes(memory.privateBytes)
  if (processMemoryInfo) return usedBy(processMemoryInfo)
  return virtualMemory ? megabytes(virtualMemory / kilo) : ''
}

/** What a page has measured in the last round holds until it answers again. */
export function toRows(found: readonly ProcessInfoRow[], before: readonly ProcessRow[]): ProcessRow[] {
  const known = new Map(before.map(row => [row.pid, row]))
  return found
    .map(info => {
      const { blinkMemory, blinkInternalMemory, v8HeapMemory, processMemoryInfo } = known.get(info.pid) ?? {}
      return {
        blinkMemory,
        blinkInternalMemory,
        v8HeapMemory,
        processMemoryInfo,
        ...info,
        cpu: (Number(info.cpu) || 0).toFixed(1),
        physicalMemory: megabytes(info.memory.workingSetSize),
        virtualMemory: virtualMemoryOf(info),
      }
    })
    .toSorted((a, b) => collator.compare(a.title ?? '', b.title ?? ''))
}

export function mergeUsage(row: ProcessRow, usage: ProcessUsage) {
  const { blinkInternalMemory, blinkMemory, v8HeapMemory, processMemoryInfo } = usage
  if (row.type === BrowserProcessType.Tab) {
    Object.assign(row, { blinkInternalMemory, blinkMemory, v8HeapMemory, processMemoryInfo })
  }
  row.virtualMemory = usedBy(processMemoryInfo)
}

export function totalsOf(rows: readonly ProcessRow[]) {
  const sum = (field: 'physicalMemory' | 'virtualMemory' | 'cpu') =>
    rows.reduce((total, row) => total + (Number(row[field]) || 0), 0)
  return {
    physical: megabytes(sum('physicalMemory')),
    virtual: megabytes(sum('virtualMemory')),
    cpu: sum('cpu').toFixed(1),
  }
}

/** Neither what runs the client nor a window that waits for its use. */
export const mayEnd = (row: ProcessRow | undefined) =>
  row?.type !== BrowserProcessType.Browser && row?.browserType !== BrowserType.BrelBaseWindow
