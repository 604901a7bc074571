import { untilAnswered } from '#common/untilAnswered'
import { KWIMCache } from './cache'
import { currentSession } from './digests/session'

interface Callbacks {
  success?: (...answer: never[]) => void
  error?: (...reason: never[]) => void
}

/** The newest question of each name. */
const questions = new Map<string, object>()

/**
 * Asks the service until it answers, the user signs out, or a newer question of the same name takes the place of this
 * one. An answer is of no use to the next user.
 */
export function persist<Options extends Callbacks>(
  event: string,
  operation: (options: Options) => void,
  options: NoInfer<Options>,
): void {
  const isCurrent = currentSession()
  const question = {}
  questions.set(event, question)
  untilAnswered(
    operation,
    { ...options, success: (...answer) => isCurrent() && options.success?.(...answer) },
    { event, clock: KWIMCache.clock, isWanted: () => isCurrent() && questions.get(event) === question },
  )
}
