import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { useUserStore } from '#web/base'

/** So many of the list are asked about at once. */
const mostPeople = 200

const peopleInList = () =>
  KWIMCache.getDigestManager()
    .getChatList()
    .slice(0, mostPeople)
    .map(({ id }) => id)

/** Asks the service what these members are doing; without ids, everyone with a single chat in the list. */
export async function refreshWorkStatus(memberIds?: string[]): Promise<void> {
  const rosters = KWIMCache.getRosterManager()
  const withLaterChanges = rosters.changes.begin()
  const reply = await serviceApi.workStatus.getActualWorkStatus(
    memberIds?.length ? memberIds : peopleInList(),
  )
  if (!isError(reply)) return rosters.takeWorkStatuses(reply, withLaterChanges)
  logger.error({
    message: '更新个人工作状态失败',
    extra: { res: { code: reply.code, message: reply.message } },
  })
}

export function refreshOwnStatus() {
  const { member_id: id } = useUserStore().userInfo
  return id ? refreshWorkStatus([String(id)]) : undefined
}
