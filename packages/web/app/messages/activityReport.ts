/*
 * Answers the shell's request for details with the size of the local storage, the number of timers
 * and a line for each manager of the cache. The answer goes to the number that came with the
 * request.
 */
import { bridge, hearShell } from '#common/shell'
import { onScopeDispose } from 'vue'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import type { BaseList } from '#im/client'

/**
 * The accessors are methods of the class, so they are found on the prototype. A method with
 * 'Manager' in its name is called without arguments by reportDetails.
 */
const managerNames = () =>
  Object.getOwnPropertyNames(Object.getPrototypeOf(KWIMCache)).filter(name => name.includes('Manager'))

/** What the page holds: for the activity monitor, which measures every page. */
export function reportDetails(answerTo: number): void {
  const { diagnostor, sendTo } = bridge()!
  const accessors = KWIMCache as unknown as Record<string, () => Partial<BaseList<unknown>>>
  const managers = managerNames().map(name => {
    // A manager without a list is measured as an empty array.
    const { length, list } = accessors[name]!()
    return { name, content: length, size: diagnostor.sizeof([...(list?.values() ?? [])], true) }
  })
  sendTo(answerTo, 'taskManager.getDetailInfoDone', [
    diagnostor.getStorageSize('localStorage'),
    diagnostor.getTimerCount(),
    ...managers,
  ])
}

/**
 * A failure ends here in the log.
 */
function onGetDetailInfo(answerTo: number) {
  try {
    reportDetails(answerTo)
  } catch (error) {
    logger.warn({ message: '获取页面详情失败', extra: { error } })
  }
}

export function useActivityReport(): void {
  onScopeDispose(hearShell({ 'taskManager.getDetailInfo': onGetDetailInfo }))
}
