import { logger } from '#common/logger'
import { isRecord } from '#common/json'
import { storage, storageKeyStarts } from '#common/storage'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'

/** Nobody is taken for a stranger because a request failed. */
async function sharesTenant(memberId: string) {
  const reply = await serviceApi.contacts.hasCommonTenant({
    memberId1: KWIMCache.chat.getUserID(),
    memberId2: memberId,
    tenantId: vuexBridge.getTenantId(),
  })
  return isError(reply) ? reply : reply.hasSameTenant
}

/** Whether the member belongs to a tenant of the user's. Who does not, and is no friend, cannot be written to. */
export async function hasCommonTenant(memberId: string): Promise<boolean> {
  const answer = await sharesTenant(memberId)
  if (isError(answer)) return true
  KWIMCache.getRosterManager().updateCommonTenant({ id: memberId, hasCommonTenant: answer })
  return answer
}

async function hasCommonTenantByBatch(ids: string[]) {
  const answers = await Promise.all(
    ids.map(async id => {
      const answer = await sharesTenant(id)
      if (!isError(answer)) return [id, answer] as const
      logger.warn({
        message: '批量验证共同租户失败, 默认可以发送消息',
        extra: { id, reason: answer.message },
      })
      return [id, true] as const
    }),
  )
  KWIMCache.getRosterManager().updateCommonTenantByBatch(undefined, Object.fromEntries(answers))
}

/** Asks again about the contacts who shared no tenant with the user the last time. */
export async function updateContactsNoCommonTenant(): Promise<void> {
  const key = storageKeyStarts.noCommonTenant + (vuexBridge.getLogonUser()?.member_id ?? '')
  const stored = storage.get(key)
  if (!stored) return
  if (!isRecord(stored)) return logger.error({ message: '解析 noCommonTenantRosterId 数据失败' })
  const ids = Object.keys(stored).filter(id => stored[id] === true && KWIMCache.getDigestManager().get(id))
  if (ids.length) return hasCommonTenantByBatch(ids)
  logger.info({ message: '没有需要验证的联系人，清除本地存储' })
  storage.remove(key)
}
