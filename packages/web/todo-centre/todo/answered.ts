import { untilAnswered } from '#http/untilAnswered'
import { type ServiceError, isError } from '#http'
import { isRefused } from '#http/serviceError'

interface Waiting<Reply> {
  success: (reply: Reply | ServiceError) => void
  error: (reason: ServiceError) => void
}

/**
 * A reply, asked for until it comes: a service that is busy or away is asked again, one that says no is not. Nothing
 * comes when nobody wants it any more. One that is out of date when it comes, as `watch` says, is asked for again.
 */
export const answered = <Reply>(
  event: string,
  ask: () => Promise<Reply | ServiceError>,
  isWanted: () => boolean,
  watch?: () => () => boolean,
): Promise<Reply | ServiceError> =>
  new Promise(resolve => {
    const send = ({ success, error }: Waiting<Reply>) =>
      void ask().then(reply => (isError(reply) && !isRefused(reply) ? error(reply) : success(reply)))
    untilAnswered<Waiting<Reply>>(
      send,
      { success: reply => isWanted() && resolve(reply), error: () => {} },
      { event, isWanted, watch },
    )
  })
