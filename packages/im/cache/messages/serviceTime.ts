import { KWIMCache } from '../cache'

/** Messages carry the time of the service; the clock of this computer may show another one. */
export function serviceTime() {
  let ahead = 0
  return {
    /** What the service says that it is just now. */
    noteServiceTime(time: number): void {
      if (time) ahead = time - KWIMCache.clock.now()
    },
    serviceNow: () => KWIMCache.clock.now() + ahead,
  }
}
