import { onScopeDispose } from 'vue'
import { isError } from '#http'
import { isUnreachable } from '../signIn/outcome'

const pause = 1000

interface Question<Answer> {
  ask: (code: string) => Promise<Answer>
  /** The service's error code while nothing has happened on the phone. */
  notYet: number
  answered?: (answer: Answer, code: string) => void
}

/** Waits for what the user does on the phone: asks the service, and again a second after each "not yet". */
export function usePhoneAnswer<Answer>({ ask, notYet, answered }: Question<Answer>) {
  let round: { code: string; isAsking: boolean } | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  let isPaused = false

  async function poll() {
    const own = round
    if (!own || own.isAsking || isPaused) return
    clearTimeout(timer)
    own.isAsking = true
    const answer = await ask(own.code)
    own.isAsking = false
    // the code has expired meanwhile, or a newer one took its place
    if (own !== round) return
    // a network that fails once must not lose what the user is doing on the phone
    if (isError(answer) && (Number(answer.code) === notYet || isUnreachable(answer))) {
      timer = setTimeout(() => void poll(), pause)
      return
    }
    round = undefined
    answered?.(answer, own.code)
  }

  function stop() {
    clearTimeout(timer)
    round = undefined
  }

  function start(code: string) {
    stop()
    round = { code, isAsking: false }
    void poll()
  }

  onScopeDispose(stop)

  return {
    start,
    stop,
    pause: () => void (isPaused = true),
    resume() {
      isPaused = false
      void poll()
    },
  }
}
