import type { Clock } from '../clock'

/** Time that passes when a test says so. */
export class FakeClock implements Clock {
  private timers: { at: number; run: () => void }[] = []

  constructor(private time = new Date(2025, 2, 14, 9).getTime()) {}

  now(): number {
    return this.time
  }

  after(delay: number, run: () => void): () => void {
    const timer = { at: this.time + delay, run }
    this.timers.push(timer)
    return () => {
      this.timers = this.timers.filter(other => other !== timer)
    }
  }

  /** Lets `duration` ms pass and calls what falls due, each at its own time. */
  advance(duration: number): void {
    const end = this.time + duration
    for (;;) {
      const next = this.timers.reduce<(typeof this.timers)[number] | undefined>(
        (first, timer) => (timer.at <= end && (!first || timer.at < first.at) ? timer : first),
        undefined,
      )
      if (!next) break
      this.timers = this.timers.filter(timer => timer !== next)
      this.time = Math.max(this.time, next.at)
      next.run()
    }
    this.time = end
  }
}
