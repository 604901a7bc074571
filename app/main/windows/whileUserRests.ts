import type { Power } from '#runtime/types'

/** Seconds without a key or a movement. */
const rest = 3

/** For windows that are made before they are needed: each takes the keyboard for a moment, from whoever writes then. */
export function whileUserRests(power: Pick<Power, 'idleTime'>, make: () => Promise<unknown>) {
  let timer: NodeJS.Timeout | undefined
  function plan() {
    clearTimeout(timer)
    timer = setTimeout(() => void check(), rest * 1000).unref()
  }
  async function check() {
    if ((await power.idleTime().catch(() => rest)) < rest) plan()
    else await make()
  }
  return { plan, cancel: () => clearTimeout(timer) }
}
