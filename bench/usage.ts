import { readFileSync } from 'node:fs'
import { family } from '../e2e/processes'

const read = (pid: number, name: string) => readFileSync(`/proc/${pid}/${name}`, 'utf8')
const sum = (figures: number[]) => figures.reduce((total, figure) => total + figure, 0)

/** Megabytes that a process shares with no other, as the kernel counts them. */
export function privateMemory(pid: number) {
  const lines = [...read(pid, 'smaps_rollup').matchAll(/^Private_\w+:\s+(\d+) kB/gm)]
  return sum(lines.map(([, size]) => Number(size))) / 1024
}

/** Hundredths of a second that a process has computed, with those of its children that have ended. */
const work = (pid: number) => sum(read(pid, 'stat').split(') ')[1]!.split(' ').slice(11, 15).map(Number))

/** Of a client with all that it has started. */
export const memoryOf = (pid: number) => sum(family(pid).map(privateMemory))

/** Answers how much of one core the client has used from now on, in percent. */
export function watchWork(pid: number) {
  const worked = () => sum(family(pid).map(work))
  const [before, begin] = [worked(), performance.now()]
  return () => (worked() - before) / ((performance.now() - begin) / 1000)
}
