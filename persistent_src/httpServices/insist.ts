import { isError, isUnanswered } from './serviceError'

/** Somebody who has clicked waits so long. */
const whileWatched = [500, 1000, 2000]
/** So long it rings at the other side. */
export const whileRinging = [500, 1000, 2000, 4000, 8000, 16_000]

const isBusy = ({ code }: { code: string | number }) => Number(code) === 408 || Number(code) === 429

/** For requests that may arrive twice: asks again, after growing pauses, what the service could not answer. */
export async function insist<Reply>(ask: () => Promise<Reply>, pauses = whileWatched): Promise<Reply> {
  for (const pause of pauses) {
    const reply = await ask()
    // who has waited for a whole request has waited enough
    const isWorthIt =
      isError(reply) && reply.code !== 'ECONNABORTED' && (isUnanswered(reply) || isBusy(reply))
    if (!isWorthIt) return reply
    await new Promise(done => setTimeout(done, pause))
  }
  return ask()
}
