import { newestRequest } from '#common/newestRequest'
import { untilAnswered } from '#http/untilAnswered'
import { KWIMCache } from './cache'

interface Callbacks {
  success?: (...answer: never[]) => void
  error?: (...reason: never[]) => void
}

interface Watched {
  /** Begins with each question. What it returns says whether its answer is out of date: then it is asked for again. */
  watch?: () => () => boolean
}

const questions = new Map<string, ReturnType<typeof newestRequest>>()

/**
 * Asks the service until it answers, the user signs out, or a newer question of the same name takes the place of this
 * one.
 */
export function persist<Options extends Callbacks>(
  name: string,
  operation: (options: Options) => void,
  { watch, ...given }: NoInfer<Options> & Watched,
): void {
  const options = given as Options
  const question = questions.get(name) ?? newestRequest(() => KWIMCache.getDigestManager().session)
  questions.set(name, question)
  const isWanted = question.begin()
  function success(...answer: never[]) {
    if (!isWanted()) return
    options.success?.(...answer)
    // unless the answer has led to the next question
    if (isWanted()) questions.delete(name)
  }
  untilAnswered(operation, { ...options, success }, { event: name, clock: KWIMCache.clock, isWanted, watch })
}
