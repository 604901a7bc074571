import { readFileSync, readdirSync } from 'node:fs'

/** The process and all that it has started. */
export function family(pid: number): number[] {
  const children = readdirSync(`/proc/${pid}/task`)
    .flatMap(task => readFileSync(`/proc/${pid}/task/${task}/children`, 'utf8').trim().split(' '))
    .filter(Boolean)
  return [pid, ...children.flatMap(child => family(Number(child)))]
}
