import { fieldsOf } from '#common/json'
import { logger } from '#common/logger'
import { storage } from '#common/storage'
import { isError, serviceApi } from '#http'
import { type GroupLimits } from '#http/group'
import { KWIMCache } from '#im/cache'
import { type IMGroup } from '#im/cache/groups/group'

/** Making a group reads and writes it, too. */
const storedAs = 'groupUserCountConfig'

/** How many members the group's tenant allows. Without an answer, what the last one said. */
export async function loadGroupLimits(group: IMGroup): Promise<GroupLimits> {
  const { spaceList } = KWIMCache.getDigestManager()
  const tenant = group.ytenantId || group.space?.tenantId || ''
  const ytenantIdList = spaceList.array.flatMap(({ tenantId }) => tenantId ?? [])
  const res = await serviceApi.group.getConfigInfo({ ytenantIdList })
  if (!isError(res)) {
    logger.info({ message: '获取群用户数量配置成功', extra: { res } })
    storage.set(storedAs, res)
    return fieldsOf(fieldsOf(res)[tenant])
  }
  logger.error({ message: '获取群用户数量配置失败', extra: { res } })
  const localData = fieldsOf(storage.get(storedAs))
  logger.info({ message: '获取群用户数量配置失败，从本地获取', extra: { localData } })
  return fieldsOf(localData[tenant])
}
