import type { Clock } from '../clock'

/** Real time, so many times as fast: long pauses pass in a moment while sockets and files are real. */
export function fastClock(speed: number): Clock {
  const start = Date.now()
  return {
    now: () => start + (Date.now() - start) * speed,
    after(delay, run) {
      const timer = setTimeout(run, delay / speed)
      return () => clearTimeout(timer)
    },
  }
}
