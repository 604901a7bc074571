import { logger } from '#common/logger'
import type { StoredMessage } from '#im/database'
import { KWIMCache } from '../cache'
import type { DigestUpdate } from '../types'
import type { DigestLoading } from './records'
import { currentSession } from '../session'

type Find = (query: { oppositeId: string }) => Promise<Partial<StoredMessage>[] | undefined>

/** Shows a stored message in the place of the last one; a conversation without any goes, unless it is to stay. */
async function showStored(
  id: string,
  find: Find,
  field: 'removeMsg' | 'lastVisibleMsg',
  label: string,
  stays = false,
) {
  const digests = KWIMCache.getDigestManager()
  const isCurrent = currentSession()
  try {
    const [row] = (await find({ oppositeId: id })) ?? []
    if (!isCurrent() || !digests.get(id)) return
    const message = row && KWIMCache.getMessageManager().parseDBmessage(row)
    if (message) {
      digests.updateCache({ id, [field]: message } satisfies DigestUpdate)
      return
    }
    if (stays) return
    logger.info({ message: label, extra: { id } })
    digests.removeCache(id)
  } catch (err) {
    logger.error({ message: '读取本地消息失败', extra: { id, err } })
  }
}

export const localDigests = (): Pick<DigestLoading, 'getLocalDigest' | 'getLocalDigestByVisibles'> => ({
  getLocalDigest: id =>
    showStored(id, query => KWIMCache.database.message.getLastMsg(query), 'removeMsg', '删除摘要入口4'),
  getLocalDigestByVisibles: (id, stays) =>
    showStored(
      id,
      query => KWIMCache.database.message.getLastVisibleMsg(query),
      'lastVisibleMsg',
      '删除摘要入口 visible',
      stays,
    ),
})
