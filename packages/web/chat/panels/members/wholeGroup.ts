import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import type { IMGroup } from '#im/cache/groups/group'

/** The count may run ahead of the list by somebody who has just left. */
const isAlmostWhole = (group: IMGroup) => group.length >= group.numberOfMembers * 0.95

/**
 * An open chat begins with a few of its members in memory. Resolves when all are there, or cannot be had: then with
 * false.
 */
export async function wholeGroup(group: IMGroup): Promise<boolean> {
  const { id } = group
  if (group.length >= group.numberOfMembers) return true
  await new Promise<void>(done => {
    function fail(error?: unknown) {
      logger.error({ message: '获取群成员失败', extra: { id, error } })
      done()
    }
    KWIMCache.getGroupManager()
      .getGroupMembers({
        id,
        success({ array }) {
          // stored ones come in a list of their own
          if (array !== group.array) group.updateMemberList({ members: array, loadDB: true })
          done()
        },
        error: fail,
      })
      .catch(fail)
  })
  return isAlmostWhole(group)
}
