/*
 * Turns the table of `ps` into usage records that still lack the processor's share. The reader
 * asks for columns in a fixed order, and the pattern takes them apart in that same order, so both
 * must change together.
 */
import type { runTool } from '#runtime/desktop/runTool'
import type { ProcessUsage } from '#runtime/types'

/** '0:12.34', '04:05', '03:04:05' or '02-03:04:05', in milliseconds. */
export function readTime(text: string) {
  const [days, clock] = text.includes('-') ? text.split('-') : ['0', text]
  // Each part moves the sum up by sixty: '02-03:04:05' gives 11045 seconds, and two days make it
  // 183845000 milliseconds.
  const seconds = clock!.split(':').reduce((sum, part) => sum * 60 + Number(part), 0)
  return Math.round((Number(days) * 86_400 + seconds) * 1000)
}

export function readProcesses(lines: string): Omit<ProcessUsage, 'cpu'>[] {
  // The program comes last because its path may hold spaces.
  const found = lines.matchAll(/^ *(\d+) +(\d+) +([\d:.-]+) +([\d:-]+) +(\d+) +(\d+) +(.*)$/gm)
  return [...found].map(([, pid, parent, time, elapsed, resident, whole, program]) => {
    const memory = Number(resident) * 1024
    return {
      pid: Number(pid),
      parent: Number(parent),
      title: program!.trim().replace(/^.*\//, ''),
      cpuTime: readTime(time!),
      elapsed: readTime(elapsed!),
      physicalMemory: memory,
      // The tool tells neither what it had before nor whose it is.
      peakMemory: memory,
      privateMemory: memory,
      sharedMemory: 0,
      virtualMemory: Number(whole) * 1024,
    }
  })
}

export const createReader = (run: typeof runTool) => async (pids: readonly number[]) => {
  const columns = 'pid=,ppid=,time=,etime=,rss=,vsz=,comm='
  const { stdout } = await run('/bin/ps', ['-o', columns, '-p', pids.join()])
  return readProcesses(stdout)
}
