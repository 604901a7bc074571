import { logger } from '#common/logger'
import { KWIMCache } from '../cache'
import type { DigestUpdate } from '../types'

type Calls = Pick<DigestUpdate, 'atVersion' | 'followVersion'>

/** Who calls for the user in what he has not read of these conversations. */
export async function unreadCalls(ids: string[]): Promise<Map<string, Calls>> {
  try {
    const rows = (await KWIMCache.database.message.getUnreadCalls({ ids })) ?? []
    return new Map(rows.map(({ id, ...calls }) => [id, calls]))
  } catch (err) {
    logger.warn({ message: '读取未读提醒失败', extra: { err } })
    return new Map()
  }
}

/** Messages have come that are older than the newest one, which alone tells by itself. */
export async function showUnreadCalls(id: string): Promise<void> {
  const digests = KWIMCache.getDigestManager()
  const entry = digests.get(id)
  const calls = (await unreadCalls([id])).get(id)
  // the next user may have the same conversation
  if (calls && entry && entry === digests.get(id)) digests.updateCache({ id, ...calls })
}
