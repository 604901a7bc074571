import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'

const asking = newestRequest()
let newest: Promise<string[] | undefined> | undefined

async function ask(): Promise<string[] | undefined> {
  const isWanted = asking.begin()
  const reply = await serviceApi.pile.getMyfollowMembers({})
  if (!isWanted()) return newest
  if (isError(reply)) {
    return void logger.error({ message: '获取我关注的人失败', extra: { message: reply.message } })
  }
  const followed = (reply?.dataList ?? []).map(member => ({ ...member, memberId: String(member.memberId) }))
  const ids = followed.map(({ memberId }) => memberId)
  KWIMCache.getRosterManager().updateFollowCache(ids)
  await Promise.all([DBManager.digest.deleteFollowMember(), DBManager.digest.insertFollowMember(followed)])
  return ids
}

/**
 * Learns from the service whom the user follows. Nothing when it does not say it. An answer from before his last change
 * counts no more: whoever waits for it gets the newer one.
 */
export const refreshFollowedMembers = () => (newest = ask())
