/*
 * Asks the service for the group limits of all the user's tenants at once and gives back a
 * function that looks up one of them. A good answer is stored, and a failed request falls back to
 * it. The function keeps to the answer it was made with.
 */
import { fieldsOf } from '#common/json'
import { logger } from '#common/logger'
import { storage, storageKeys } from '#common/storage'
import { isError, serviceApi } from '#http'
import type { GroupLimits } from '#http/group'
import { KWIMCache } from '#im/cache'

function storedLimits(res: unknown) {
  logger.error({ message: '获取群用户数量配置失败', extra: { res } })
  const localData = fieldsOf(storage.get(storageKeys.groupLimits))
  logger.info({ message: '获取群用户数量配置失败，从本地获取', extra: { localData } })
  return localData
}

/** How large the groups of each of the user's tenants may be. Without an answer, what the last one said. */
export async function loadGroupLimits(): Promise<(tenantId?: string) => GroupLimits> {
  const { spaceList } = KWIMCache.getDigestManager()
  // Spaces without a tenant id vanish here, as `flatMap` flattens the empty array.
  const ytenantIdList = spaceList.array.flatMap(({ tenantId }) => tenantId ?? [])
  const res = await serviceApi.group.getConfigInfo({ ytenantIdList })
  const limits = isError(res) ? storedLimits(res) : fieldsOf(res)
  if (!isError(res)) {
    logger.info({ message: '获取群用户数量配置成功', extra: { res } })
    storage.set(storageKeys.groupLimits, res)
  }
  return (tenantId = '') => fieldsOf(limits[tenantId])
}
