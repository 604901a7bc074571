import { logger } from '#common/logger'
import type { StoredMessage } from '#im/database'
import type { Continuity } from '#im/database/message/records'
import { KWIMCache } from '../cache'
import type { DigestUpdate } from '../types'
import type { DigestLoading } from './records'
import { currentSession } from '../session'

type Find = (query: { oppositeId: string }) => Promise<Partial<StoredMessage>[] | undefined>

/** After a first sign-in, or one that was broken off, the messages come later than their conversation. */
const isPulled = ({ versionCount }: Continuity) => versionCount > 0
/** The older ones are here as well, among which may be one for the user. */
const isWhole = ({ isContinuous, minSessionVersion }: Continuity) => isContinuous && minSessionVersion <= 1

/** Shows a stored message in the place of the last one; a conversation that is known to have none goes. */
async function showStored(
  id: string,
  find: Find,
  field: 'removeMsg' | 'lastVisibleMsg',
  label: string,
  isKnown: (stored: Continuity) => boolean,
) {
  const digests = KWIMCache.getDigestManager()
  const isCurrent = currentSession()
  try {
    // asked first: what is stored meanwhile would be missed by the one and counted by the other
    const stored = await KWIMCache.database.message.getMsgContinuity({ oppositeId: id })
    const [row] = (await find({ oppositeId: id })) ?? []
    if (!isCurrent() || !digests.get(id)) return
    const message = row && KWIMCache.getMessageManager().parseDBmessage(row)
    if (message) {
      digests.updateCache({ id, [field]: message } satisfies DigestUpdate)
      return
    }
    if (!stored || !isKnown(stored)) return
    logger.info({ message: label, extra: { id } })
    digests.removeCache(id)
  } catch (err) {
    logger.error({ message: '读取本地消息失败', extra: { id, err } })
  }
}

export const localDigests = (): Pick<DigestLoading, 'getLocalDigest' | 'getLocalDigestByVisibles'> => ({
  getLocalDigest: id =>
    showStored(
      id,
      query => KWIMCache.database.message.getLastMsg(query),
      'removeMsg',
      '删除摘要入口4',
      isPulled,
    ),
  getLocalDigestByVisibles: (id, stays) =>
    showStored(
      id,
      query => KWIMCache.database.message.getLastVisibleMsg(query),
      'lastVisibleMsg',
      '删除摘要入口 visible',
      stays ? () => false : isWhole,
    ),
})
