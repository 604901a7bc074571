/*
 * Builds a table of processes by joining three sources on the process id: the runtime's process
 * list, the pages from the diagnostics and the desktop's usage figures. The first two are fetched
 * together, the usages after them, because they are asked for by pid. Where the desktop knows a
 * process its figures win, and otherwise the runtime's cpu and memory stand in. The row of this
 * process is put together apart, from Node's own figures, and then sorted in among the others.
 */
import { BrowserProcessType, kindName } from '#constant/browserKinds'
import type { ProcessInfoRow } from '#constant/records'
import { kilobytes } from '#main/browser/kilobytes'
import { shellHeap } from '#main/browser/shellHeap'
import { getAllProcessInfo, type PageProcess } from '#main/diagnostics/pageProcesses'
import type { Shell } from '#main/types'
import type { ProcessInfo, ProcessUsage } from '#runtime/types'

const mainTitle = 'Main Process'

/** The title of a process, as far as a page of the client does not give it. */
function titleOf({ type, title }: ProcessInfo, usage: ProcessUsage | undefined) {
  const program = usage?.title ?? ''
  if (type === 'Browser') return `${mainTitle} (${program || 'browser'})`
  if (type === 'GPU' || type === 'Utility') return [program, title && `(${title})`].filter(Boolean).join(' ')
  // A lone program or a lone title stands bare here, while for the kinds above a lone title keeps
  // its brackets: "(Network)".
  return title && program ? `${program} (${title})` : program || title
}

/** Every process of the client: this one, the browser's own, and those that the browser has for pages and services. */
export async function processRows(shell: Shell): Promise<ProcessInfoRow[]> {
  const { runtime } = shell
  const [found, pages] = await Promise.all([runtime.processes(), getAllProcessInfo(shell)])
  const usages = await runtime.desktop.usageOf([process.pid, ...found.map(({ pid }) => pid)])
  const usageOf = new Map(usages.map(usage => [usage.pid, usage]))
  const pageOf = new Map<number, PageProcess>()
  // Several pages can share one process, and the first of them in the list gives the row its data.
  for (const page of pages) if (!pageOf.has(page.pid)) pageOf.set(page.pid, page)

  const figures = (pid: number, memory: number) => {
    const usage = usageOf.get(pid)
    return {
      memory: {
        workingSetSize: kilobytes(usage?.physicalMemory ?? memory),
        peakWorkingSetSize: kilobytes(usage?.peakMemory ?? 0),
      },
      creationTime: usage ? Date.now() - usage.elapsed : 0,
      // Address space says nothing: the browser's processes set terabytes of it aside.
      ...(usage && { virtualMemory: usage.privateMemory + usage.sharedMemory }),
    }
  }

  const shellMemory = process.memoryUsage()
  const own = usageOf.get(process.pid)
  const ownRow: ProcessInfoRow = {
    pid: process.pid,
    type: BrowserProcessType.Browser,
    title: mainTitle,
    cpu: own?.cpu ?? 0,
    ...figures(process.pid, shellMemory.rss),
    processMemoryInfo: {
      private: kilobytes(own?.privateMemory ?? shellMemory.rss),
      shared: kilobytes(own?.sharedMemory ?? 0),
    },
    v8HeapMemory: shellHeap(),
  }
  const others = found.map((info): ProcessInfoRow => {
    const { pid, type, cpu, memory } = info
    const page = pageOf.get(pid)
    const usage = usageOf.get(pid)
    const hasKind = page !== undefined && kindName(page.browserType) !== undefined
    // Later keys win: a page's fields replace the type and the figures of the same name, so pid
    // and title must come after it.
    return {
      type,
      cpu: usage?.cpu ?? cpu,
      ...figures(pid, memory),
      ...page,
      pid,
      title: hasKind ? page.title : titleOf({ ...info, title: page?.title ?? info.title }, usage),
    }
  })
  return [ownRow, ...others].toSorted((a, b) => a.pid - b.pid)
}
