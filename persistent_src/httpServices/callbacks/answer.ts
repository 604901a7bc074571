import { lang } from '#common/language'
import { logger } from '#common/logger'
import { httpStatusMessages } from '../failure'
import { ServiceError, isError } from '../serviceError'

/** How a caller hears of the result. Without an argument, `error` says that a needed field was missing. */
export interface Callbacks<Result = void, Failure = ServiceError> {
  success?: (result: Result) => void
  error?: (failure?: Failure) => void
}

/** A caller's own fault is logged: the request itself has ended well. */
export function run(callback: () => void) {
  try {
    callback()
  } catch (error) {
    logger.error({ message: '接口回调异常', extra: { error } })
  }
}

/** Without what the caller needs of it, a good reply is a failure as well. */
function read<Data, Result>(data: Data, resultOf: (data: Data) => Result) {
  try {
    return resultOf(data)
  } catch (error) {
    logger.error({ message: '接口返回数据异常', extra: { error } })
    return new ServiceError({ code: 'ERR_REPLY', message: lang(httpStatusMessages[500]!) })
  }
}

/** Hands a reply to one of the callbacks, and gives the same to whoever waits for the call instead. */
export async function answer<Data, Result>(
  request: Promise<Data | ServiceError>,
  { success, error }: Callbacks<Result>,
  resultOf: (data: Data) => Result,
) {
  const reply = await request
  const result = isError(reply) ? reply : read(reply, resultOf)
  run(() => (isError(result) ? error?.(result) : success?.(result)))
  return result
}

/** The reply as it came. */
export const asItIs = <Data>(data: Data) => data

export async function refuse({ error }: Callbacks<never, never>) {
  run(() => error?.())
}
