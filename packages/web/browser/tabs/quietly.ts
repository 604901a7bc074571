import { logger } from '#common/logger'

/** A tab that is gone or a window that closes fails many a request, and nothing is lost by it. */
export const quietly = <Answer>(asked: Promise<Answer>, failure: string): Promise<Answer | undefined> =>
  asked.catch((error: unknown) => {
    logger.info({ message: failure, extra: { error } })
    return undefined
  })
