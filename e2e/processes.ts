import { readFileSync, readdirSync } from 'node:fs'

/** Nothing of a process that has ended meanwhile. */
function ifThere<Found>(look: () => Found): Found | undefined {
  try {
    return look()
  } catch {
    return undefined
  }
}

const childrenOf = (pid: number) =>
  readdirSync(`/proc/${pid}/task`)
    .flatMap(task => readFileSync(`/proc/${pid}/task/${task}/children`, 'utf8').trim().split(' '))
    .filter(Boolean)

/** The process and all that it has started. */
export const family = (pid: number): number[] => [
  pid,
  ...(ifThere(() => childrenOf(pid)) ?? []).flatMap(child => family(Number(child))),
]

export const commandOf = (pid: number) => ifThere(() => readFileSync(`/proc/${pid}/cmdline`, 'utf8')) ?? ''

export const tellProcess = (pid: number, signal: NodeJS.Signals) => ifThere(() => process.kill(pid, signal))
