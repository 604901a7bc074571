import { textOf } from '#common/json'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import type { GroupBusinessInfo } from '#http/contactRecords'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { slicesOf } from '#im/database/slices'

/** The service answers for so many groups at once. */
const sliceSize = 200

/** Shows what the services say of groups. */
export function showGroupInfo(groups: GroupBusinessInfo[]): void {
  for (const group of groups) {
    const { imGroupId, gid, groupType, groupLabelId, qzId, ytenantId, businessId, superFlag } = group
    KWIMCache.getGroupManager().updateCache({
      id: imGroupId,
      gid: textOf(gid),
      groupType,
      groupLabelId,
      spaceId: textOf(qzId),
      ytenantId,
      businessId,
      superFlag,
      strong: true,
    })
  }
}

/** Groups that have changed while the answer was on its way are asked for once more. */
async function loadSlice(ids: string[], isAgain = false): Promise<void> {
  const hasChanged = KWIMCache.getGroupManager().changes.begin()
  const groups = await serviceApi.contacts.getGroupInfoByImGroupId({ imGroupIdList: ids })
  if (isError(groups)) {
    return logger.error({ message: '获取群业务信息失败', extra: { ids, message: groups.response.message } })
  }
  if (!groups?.length) return logger.warn({ message: '获取群业务信息为空', extra: { ids } })
  showGroupInfo(groups)
  await DBManager.groupDBManager.updateGroupCate(groups)
  if (isAgain) return
  const changed = groups.flatMap(({ imGroupId }) => (hasChanged(imGroupId) ? imGroupId : []))
  if (changed.length) await loadSlice(changed, true)
}

const listedGroups = () =>
  KWIMCache.getDigestManager()
    .getAllList()
    .filter(({ type }) => type === 'groupchat')
    .map(({ id }) => id)

/** Loads what the services know of these groups; without ids, of every group in the list. */
export async function getGroupInfoByImGroupId(ids = listedGroups()): Promise<void> {
  for (const slice of slicesOf(ids, sliceSize)) {
    await loadSlice(slice).catch((error: unknown) =>
      logger.error({ message: '获取群业务信息失败', extra: { ids: slice, error } }),
    )
  }
}
