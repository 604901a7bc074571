import { untilAnswered } from '#common/untilAnswered'
import { isRefused } from '#http/serviceError'
import { KWIMCache } from '../cache'
import type { VersionSlice } from '../messages/records'
import { currentSession } from '../session'

/** After so many refusals the user gets these messages when he scrolls back to them. */
const TRIES = 3

export type Pull = Pick<
  VersionSlice,
  'id' | 'type' | 'readedVersion' | 'success' | 'error' | 'saveFinish'
> & {
  startVersion: number
  endVersion: number
  /** The messages are here, or the service refuses them for good. */
  ended?: () => void
}

const keyOf = ({ id, startVersion, endVersion }: Pull) => [id, startVersion, endVersion].join(':')

/**
 * Brings missing messages in idle time, one queue for all conversations. What the service cannot give now is asked for
 * again after longer and longer pauses. A sign-out ends what waits.
 */
export function createPullQueue() {
  let waiting: Pull[] = []
  /** What waits or is under way. */
  let pending = new Set<string>()
  let isCurrent = () => false
  let isPlanned = false

  function plan() {
    if (isPlanned || !waiting.length) return
    isPlanned = true
    KWIMCache.idle(hasTime => {
      isPlanned = false
      while (isCurrent() && waiting.length && hasTime()) start(waiting.shift()!)
      if (isCurrent()) plan()
    })
  }

  function start(pull: Pull) {
    const key = keyOf(pull)
    const isOurs = isCurrent
    let refusals = 0
    function end() {
      pending.delete(key)
      pull.ended?.()
    }
    untilAnswered(
      KWIMCache.getMessageManager().getRemoteMessage,
      {
        ...pull,
        updateMode: true,
        success(history) {
          if (!isOurs()) return
          pull.success?.(history)
          end()
        },
        error(reason) {
          pull.error?.(reason)
          if (isRefused(reason) && ++refusals === TRIES) end()
        },
      },
      { event: `pull ${key}`, clock: KWIMCache.clock, isWanted: () => isOurs() && refusals < TRIES },
    )
  }

  /** A slice that waits already is not asked for twice. */
  return function add(pulls: readonly Pull[]): void {
    if (!isCurrent()) {
      waiting = []
      pending = new Set()
      isCurrent = currentSession()
    }
    for (const pull of pulls) {
      const key = keyOf(pull)
      if (pending.has(key)) continue
      pending.add(key)
      waiting.push(pull)
    }
    plan()
  }
}
