import { logger } from './logger'

/** Runs one of several steps. Its failure is logged and costs the others nothing. */
export async function attempt(step: string, run: () => unknown): Promise<void> {
  try {
    await run()
  } catch (error) {
    logger.error({ message: `${step}失败`, extra: { error } })
  }
}
