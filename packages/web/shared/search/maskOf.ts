import { fromJson } from '#common/json'
import { logger } from '#common/logger'
import { onlySomeToRead } from '#im/cache'
import type { StoredMessage } from '#im/database'

/** What stands in place of a stored message that is for others; empty when the user may read it. */
export function maskOf({ visibles: stored }: Pick<StoredMessage, 'visibles'>): string {
  const visibles: unknown = stored && fromJson(stored)
  if (stored && !visibles) logger.error({ message: '搜索解析visibles失败' })
  return onlySomeToRead({ isVisible: true, data: { visibles } })
}
