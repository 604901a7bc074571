import { untilAnswered } from '#http/untilAnswered'
import { isRefused } from '#http/serviceError'
import { KWIMCache } from '../cache'
import type { VersionSlice } from '../messages/records'
import { currentSession } from '../session'

/** After so many refusals the user gets these messages when he scrolls back to them. */
const TRIES = 3
/** So many conversations at a time leave the page room for its user. */
const AT_ONCE = 4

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
  let running = 0
  const isFull = () => running >= AT_ONCE

  function plan() {
    if (isPlanned || !waiting.length || isFull()) return
    isPlanned = true
    KWIMCache.idle(hasTime => {
      isPlanned = false
      while (isCurrent() && waiting.length && !isFull() && hasTime()) start(waiting.shift()!)
      if (isCurrent()) plan()
    })
  }

  function start(pull: Pull) {
    const key = keyOf(pull)
    const isOurs = isCurrent
    let refusals = 0
    let isRunning = true
    running++
    /** One that has to wait makes room for the others. */
    function rest() {
      if (isRunning && isOurs()) running--
      isRunning = false
      plan()
    }
    function end() {
      pending.delete(key)
      rest()
      pull.ended?.()
    }
    untilAnswered(
      KWIMCache.getMessageManager().getRemoteMessage,
      {
        ...pull,
        updateMode: true,
        // whoever opens the conversation asks who has read it
        needStatRead: false,
        success(history) {
          if (!isOurs()) return
          pull.success?.(history)
          end()
        },
        error(reason) {
          pull.error?.(reason)
          if (isRefused(reason) && ++refusals === TRIES) end()
          else rest()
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
      running = 0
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
