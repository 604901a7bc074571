interface Waiting {
  due: number
  run: () => void
}

/** Lets things happen after a delay that may change meanwhile, and always in their order. */
export class SlowLink {
  delay = 0
  private readonly waiting: Waiting[] = []

  pass(run: () => void): void {
    if (!this.delay && !this.waiting.length) return run()
    this.waiting.push({ due: performance.now() + this.delay, run })
    if (this.waiting.length === 1) this.plan()
  }

  private plan() {
    const wait = Math.max(0, (this.waiting[0]?.due ?? 0) - performance.now())
    setTimeout(() => this.drain(), wait).unref()
  }

  private drain() {
    // one stays in the line until it has run, so that what it causes queues behind it
    while (this.waiting[0] && this.waiting[0].due <= performance.now() + 1) {
      this.waiting[0].run()
      this.waiting.shift()
    }
    if (this.waiting.length) this.plan()
  }
}
