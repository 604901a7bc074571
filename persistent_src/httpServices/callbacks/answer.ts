import { logger } from '#common/logger'
import { type ServiceError, isError } from '../serviceError'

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

/** Hands a reply to one of the callbacks, and ends when that has run. */
export async function answer<Data, Result>(
  request: Promise<Data | ServiceError>,
  { success, error }: Callbacks<Result>,
  resultOf: (data: Data) => Result,
) {
  const reply = await request
  run(() => (isError(reply) ? error?.(reply) : success?.(resultOf(reply))))
}

/** The reply as it came. */
export const asItIs = <Data>(data: Data) => data

export async function refuse({ error }: Callbacks<never, never>) {
  run(() => error?.())
}
