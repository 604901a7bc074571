import { fieldsOf, numberIn, recordsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import type { SpaceIdentity } from '#common/records'

const longIds = /("(?:[^"\\]|\\.)*"\s*:\s*)(\d{16,})(?=\s*[,}])/g

const identityOf = (record: ReturnType<typeof fieldsOf>): SpaceIdentity => ({
  id: textOf(record.id),
  name: textOf(record.name),
  current: numberIn(record.current),
  userType: numberIn(record.userType),
  userTypeName: textOf(record.userTypeName),
})

/** Tenant id → the user's identities there. A long id would lose its last digits as a number, so it becomes a text. */
export function readIdentities(reply: string): Record<string, SpaceIdentity[]> {
  try {
    const { code, data } = fieldsOf(JSON.parse(reply.replace(longIds, '$1"$2"')))
    if (code !== 200) return {}
    return Object.fromEntries(
      Object.entries(fieldsOf(data)).map(([tenantId, list]) => [tenantId, recordsOf(list).map(identityOf)]),
    )
  } catch (error) {
    logger.error({ message: '解析身份列表数据失败', extra: { reply, error } })
    return {}
  }
}
