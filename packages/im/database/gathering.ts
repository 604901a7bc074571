import type { Invoke } from '#preload/signatures'

/** More rows at once would keep the page busy for too long. */
const MOST = 200

/**
 * Lets rows that come one by one in a burst be written together. They wait only while their predecessors are being
 * written, and leave before any other statement does: whatever the page sends after a row finds it there.
 */
export function gathering(send: Invoke) {
  const waiting = new Set<() => void>()
  let isLeaving = false

  const invoke: Invoke = (channel, ...args) => {
    if (!isLeaving) for (const leave of waiting) leave()
    return send(channel, ...args)
  }

  /** `write` sends its statements before it returns, and does not throw. Each row gets the outcome of all that were written with it. */
  function gathered<Row, Result>(write: (rows: Row[]) => Promise<Result>): (row: Row) => Promise<Result> {
    let next: { rows: Row[]; written: Promise<Result>; take: (writing: Promise<Result>) => void } | undefined
    let underWay = 0

    function leave(): void {
      if (!next) return
      const { rows, take } = next
      next = undefined
      waiting.delete(leave)
      underWay++
      isLeaving = true
      take(write(rows).finally(() => --underWay || leave()))
      isLeaving = false
    }

    return row => {
      if (!next) {
        let take!: (writing: Promise<Result>) => void
        const written = new Promise<Result>(done => (take = done))
        next = { rows: [], written, take }
        waiting.add(leave)
      }
      const { rows, written } = next
      if (rows.push(row) === MOST || !underWay) leave()
      return written
    }
  }

  return { invoke, gathered }
}
