import { type LogRecord, logger } from '#common/logger'

export interface Outcome<Result = unknown> {
  success?: (result: Result) => void
  error?: (failure: unknown) => void
}

/**
 * Runs what nobody needs to wait for. Callers that gave callbacks learn how it ended; a failure that nobody takes is
 * logged, and the result is then nothing. The work begins at once: its first statement leaves in the turn of the call.
 */
export async function report<Result>(
  work: () => Promise<Result>,
  { success, error }: Outcome<Result> = {},
  { message, extra }: LogRecord = { message: '写入本地数据库失败' },
) {
  let result: Result
  try {
    result = await work()
  } catch (err) {
    if (error) error(err)
    else logger.warn({ message, extra: { ...(extra as object), err } })
    return
  }
  success?.(result)
  return result
}

/** Takes a failure that belongs in the log as an error, and hands it on. */
export const logged =
  ({ message, extra }: LogRecord, error?: Outcome['error']) =>
  (err: unknown) => {
    logger.error({ message, extra: { ...(extra as object), err } })
    error?.(err)
  }
