import { logger } from '#common/logger'
import type { SpaceRecord } from '#common/records'
import { askShell } from '#common/shell'
import { untilDone } from '#http/untilAnswered'
import { type ServiceError, isError, serviceApi } from '#http'
import { findNewDataCentres } from '#http/domainUpdates'
import { KWIMCache } from '#im/cache'
import { useTenantStore } from '#web/base'

type Take = (spaces: SpaceRecord[]) => void

/**
 * Loads the user's spaces; done when they came. After a failure `callback` is not called, and whoever asked keeps
 * what is there.
 */
export async function getQzList(callback?: Take): Promise<boolean | ServiceError> {
  const reply = await serviceApi.common.getQzList()
  if (isError(reply) || !Array.isArray(reply)) {
    const message = isError(reply) ? reply.response.message : '返回的不是列表'
    logger.error({ message: '空间拉取失败', extra: { message } })
    return isError(reply) && reply
  }
  const spaces = reply.map(space => ({
    name: space.shortName || space.qzName,
    id: String(space.qzId),
    plovikType: space.plovikType,
    qz_role_type: space.qzRoleType,
    tenantId: space.ytenantId,
  }))
  KWIMCache.getDigestManager().updateSpaceCache(spaces)
  useTenantStore().update_tenantinfo(Object.fromEntries(spaces.map(({ id, tenantId }) => [id, tenantId])))
  void findNewDataCentres()
  callback?.(spaces)
  // the shell opens the widgets of every space
  await askShell('korvane.setContext', { spaceList: { array: spaces } }).catch((error: unknown) =>
    logger.error({ message: '同步空间列表失败', extra: { error } }),
  )
  return true
}

/** For a session that begins: what is asked for a space goes to its tenant, which only this list tells. */
export function getFirstQzList(callback: Take): void {
  untilDone(() => getQzList(callback), { event: '空间列表', clock: KWIMCache.clock })
}
