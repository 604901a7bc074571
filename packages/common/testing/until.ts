import { setTimeout as sleep } from 'node:timers/promises'

/** Asks again and again: for what tells itself in no other way. */
export async function until<Found>(what: string, find: () => Found | Promise<Found>) {
  for (const end = Date.now() + 50_000; Date.now() < end; await sleep(20)) {
    const found = await find()
    if (found) return found as Exclude<Found, undefined | null | false | '' | 0>
  }
  throw new Error(`waited in vain for ${what}`)
}
