import { logger } from '#common/logger'
import type { DatabaseTools } from '../host'
import type { MessageCount } from './messageCount'
import {
  buildDeleteByIdsStatement,
  buildOldestIdsQuery,
  cleanupBatchSize,
  isOverMessageCap,
} from './messageQueries'

/** The worker serves others between two batches. */
const pause = 16
const keptTodos = 10_000

/** Keeps the largest tables from growing for ever. */
export function cleanup({ dbClient, clock }: DatabaseTools, { countMessages }: MessageCount) {
  let cleanupTimer: (() => void) | undefined
  let cleanupRunning = false
  let todoTrimRunning = false

  const wait = (delay: number) => new Promise<void>(done => void clock.after(delay, done))

  /** Asks for a pass; while one is planned or runs, it is asked for already. */
  function scheduleMessageCleanup() {
    if (cleanupRunning || cleanupTimer) return
    cleanupTimer = clock.after(0, () => {
      cleanupTimer = undefined
      void cleanUp()
    })
  }

  async function cleanUp() {
    cleanupRunning = true
    const failed = await deleteOldest().then(
      () => false,
      (err: unknown) => {
        logger.warn({ message: '消息清理任务失败', extra: { err } })
        return true
      },
    )
    cleanupRunning = false
    // What failed would fail again at once: the next stored message asks for the next pass.
    if (failed) return
    try {
      if (isOverMessageCap(await countMessages())) scheduleMessageCleanup()
    } catch (err) {
      logger.warn({ message: '消息清理收尾刷新失败', extra: { err } })
    }
  }

  async function deleteOldest() {
    for (;;) {
      const count = await countMessages()
      if (count === undefined || !isOverMessageCap(count)) return
      const oldest = buildOldestIdsQuery(cleanupBatchSize(count))
      const rows = await dbClient.all<{ id: string | null }>(oldest.sql, oldest.values)
      const ids = rows.flatMap(({ id }) => id || [])
      if (!ids.length) throw new Error('no message to delete')
      const deletion = buildDeleteByIdsStatement(ids)
      await dbClient.execDelete(deletion.sql, deletion.values)
      await wait(pause)
    }
  }

  async function trimTodos() {
    if (todoTrimRunning) return
    todoTrimRunning = true
    await wait(0)
    const oldestKept = 'SELECT createTsLong FROM todoMessage ORDER BY createTsLong DESC LIMIT 1 OFFSET @kept'
    try {
      await dbClient.execDelete(`DELETE FROM todoMessage WHERE createTsLong < (${oldestKept})`, {
        kept: keptTodos,
      })
    } catch (err) {
      logger.warn({ message: '通知清理任务失败', extra: { err } })
    }
    todoTrimRunning = false
  }

  return {
    scheduleMessageCleanup,
    /** Runs at each login. Deletes nothing itself: it plans what is due. */
    async deleteMessages() {
      await countMessages()
      scheduleMessageCleanup()
      void trimTodos()
    },
  }
}

export type Cleanup = ReturnType<typeof cleanup>
