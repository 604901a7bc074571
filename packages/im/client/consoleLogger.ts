import type { Logger } from '#common/logger'

/** 0 error, 1 warning, from 2 on information. What is above the logger's level is not written. */
export class KWIMConsoleLogger {
  constructor(
    private readonly logger: Logger,
    private readonly isEnabled: () => boolean,
    private level = 3,
  ) {}

  log(message: string, level = 3, ...values: unknown[]): void {
    if (!this.isEnabled() || level > this.level) return
    const method = level === 0 ? 'error' : level === 1 ? 'warn' : 'info'
    this.logger[method]({ message })
    for (const obj of values) if (obj !== undefined) this.logger.info({ message, extra: { obj } })
  }

  setLevel(level: number): this {
    this.level = level
    return this
  }

  getLevel(): number {
    return this.level
  }
}
