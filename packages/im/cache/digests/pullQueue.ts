import { KWIMCache } from '../cache'
import type { VersionSlice } from '../messages/records'
import { currentSession } from '../session'

const TRIES = 3

export type Pull = Pick<
  VersionSlice,
  'id' | 'type' | 'readedVersion' | 'success' | 'error' | 'saveFinish'
> & {
  startVersion: number
  endVersion: number
}

interface Task {
  key: string
  failures: number
  pull: Pull
}

/**
 * Brings missing messages in idle time, one queue for all conversations. A slice that cannot be had is cut off together
 * with everything before it, so that what is stored has no holes. A sign-out ends what waits.
 */
export function createPullQueue() {
  let tasks: Task[] = []
  /** What waits or is under way. */
  let pending = new Set<string>()
  let isCurrent = () => false
  let isPlanned = false

  function plan() {
    if (isPlanned || !tasks.length) return
    isPlanned = true
    KWIMCache.idle(hasTime => {
      isPlanned = false
      while (isCurrent() && tasks.length && hasTime()) start(tasks.shift()!)
      if (isCurrent()) plan()
    })
  }

  function start(task: Task) {
    const { key, pull } = task
    const isOurs = isCurrent
    let isOver = false
    const end = (finish: () => void) => {
      if (isOver || !isOurs()) return
      isOver = true
      finish()
      plan()
    }
    KWIMCache.getMessageManager().getRemoteMessage({
      ...pull,
      updateMode: true,
      success: history =>
        end(() => {
          pending.delete(key)
          pull.success?.(history)
        }),
      error: reason => end(() => fail(task, reason)),
    })
  }

  function fail(task: Task, reason: unknown) {
    const { id, startVersion, error } = task.pull
    task.failures++
    if (task.failures < TRIES) tasks.push(task)
    else {
      pending.delete(task.key)
      const cut = { oppositeId: id, startVersion: 1, endVersion: startVersion }
      void KWIMCache.database.message.deleteMessageByRangeVersion(cut)
    }
    error?.(reason)
  }

  /** A slice that waits already is not asked for twice. */
  return function add(pulls: readonly Pull[]): void {
    if (!isCurrent()) {
      tasks = []
      pending = new Set()
      isCurrent = currentSession()
    }
    for (const pull of pulls) {
      const key = [pull.id, pull.startVersion, pull.endVersion].join(':')
      if (pending.has(key)) continue
      pending.add(key)
      tasks.push({ key, failures: 0, pull })
    }
    plan()
  }
}
