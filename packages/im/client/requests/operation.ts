import { errorText } from '#constant/errorText'
import { logger } from '#common/logger'
import type { Callbacks } from '../types'

type Nothing = undefined | null | false | '' | 0

/** What `run` resolves with when its answer says nothing: then no callback is called. */
export const silence = Symbol('silence')

/**
 * An operation of the client. It takes its arguments and its callbacks in one record, and reports to these
 * alone. `run` gives no request for arguments that it cannot use: `error` is then called without a reason. It also hears
 * of an answer that `success` could not take in.
 */
export function operation<Options, Result>(
  run: (options: Options) => Promise<Result | typeof silence> | Nothing,
) {
  return (options: Options & Callbacks<Result>): void => {
    const { success, error } = options
    const fail = (reason: unknown) => {
      // Of requests that ran side by side, each failure is told as it is.
      if (reason instanceof AggregateError) for (const failure of reason.errors) error?.(failure)
      else error?.(errorText(reason))
    }
    function tell(result: Result | typeof silence) {
      try {
        if (result !== silence) success?.(result)
      } catch (reason) {
        logger.error({ message: '接口回调异常', extra: { error: reason } })
        throw reason
      }
    }
    let request
    try {
      request = run(options)
    } catch (reason) {
      return fail(reason)
    }
    if (!request) return error?.()
    void request.then(tell).catch(fail)
  }
}

/** For operations whose callers want the whole error, not its message alone. */
export const tellWholeError = (reason: unknown): never => {
  throw new AggregateError([reason])
}
