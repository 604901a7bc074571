interface Waiting {
  due: number
  run: () => void
}

/** Lets things happen after a delay that may change meanwhile, and always in their order. */
export class SlowLink {
  delay = 0
  private readonly waiting: Waiting[] = []
  private timer?: NodeJS.Timeout

  pass(run: () => void): void {
    if (!this.delay && !this.waiting.length) return run()
    this.waiting.push({ due: performance.now() + this.delay, run })
    this.timer ??= this.plan()
  }

  private plan(): NodeJS.Timeout | undefined {
    const next = this.waiting[0]
    return next && setTimeout(() => this.drain(), Math.max(0, next.due - performance.now())).unref()
  }

  private drain() {
    while (this.waiting[0] && this.waiting[0].due <= performance.now() + 1) this.waiting.shift()?.run()
    this.timer = this.plan()
  }
}
