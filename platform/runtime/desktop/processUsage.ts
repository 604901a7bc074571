import { readFile } from 'node:fs/promises'
import type { ProcessUsage } from '#runtime/types'

/** The kernel counts the time of processes in hundredths of a second. */
const tick = 10

type Reading = Omit<ProcessUsage, 'cpu'>

async function read(pid: number, uptime: number): Promise<Reading | undefined> {
  try {
    const [stat, status] = await Promise.all(
      ['stat', 'status'].map(name => readFile(`/proc/${pid}/${name}`, 'utf8')),
    )
    // The name may hold anything, so the numbers are counted from its closing bracket.
    const fields = stat!.slice(stat!.lastIndexOf(')') + 2).split(' ')
    const kilobytes = (name: string) => Number(new RegExp(`^${name}:\\s+(\\d+)`, 'm').exec(status!)?.[1] ?? 0)
    return {
      pid,
      parent: Number(fields[1]),
      title: stat!.slice(stat!.indexOf('(') + 1, stat!.lastIndexOf(')')),
      cpuTime: (Number(fields[11]) + Number(fields[12])) * tick,
      elapsed: uptime - Number(fields[19]) * tick,
      physicalMemory: kilobytes('VmRSS') * 1024,
      peakMemory: kilobytes('VmHWM') * 1024,
      privateMemory: (kilobytes('RssAnon') + kilobytes('VmSwap')) * 1024,
      sharedMemory: (kilobytes('RssFile') + kilobytes('RssShmem')) * 1024,
      virtualMemory: kilobytes('VmSize') * 1024,
    }
  } catch {
    return undefined
  }
}

/** How long the last look at a process counts, in milliseconds. */
const memory = 60_000

async function readLinux(pids: readonly number[]) {
  const uptime = Number.parseFloat(await readFile('/proc/uptime', 'utf8').catch(() => '0')) * 1000
  return (await Promise.all(pids.map(pid => read(pid, uptime)))).filter(usage => usage !== undefined)
}

/** Asked again, it tells the processor's share since the last time; at first that since the process began. */
export function createUsageSampler(readAll: (pids: readonly number[]) => Promise<Reading[]> = readLinux) {
  const last = new Map<number, Pick<ProcessUsage, 'cpuTime' | 'elapsed'> & { seen: number }>()
  return async (pids: readonly number[]): Promise<ProcessUsage[]> => {
    const found = await readAll(pids)
    const now = performance.now()
    // others may ask about other processes meanwhile
    for (const [pid, { seen }] of last) if (now - seen > memory) last.delete(pid)
    return found.map(usage => {
      const { pid, cpuTime, elapsed } = usage
      const known = last.get(pid)
      last.set(pid, { cpuTime, elapsed, seen: now })
      // Another process may have the number by now.
      const since = known && known.elapsed < elapsed ? known : { cpuTime: 0, elapsed: 0 }
      const cpu = (100 * (cpuTime - since.cpuTime)) / Math.max(tick, elapsed - since.elapsed)
      return { ...usage, cpu }
    })
  }
}
