import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'

/** Learns from the service whom the user follows. Nothing when it does not say it. */
export async function refreshFollowedMembers(): Promise<string[] | undefined> {
  const reply = await serviceApi.pile.getMyfollowMembers({})
  if (isError(reply)) {
    return void logger.error({ message: '获取我关注的人失败', extra: { message: reply.message } })
  }
  const followed = (reply?.dataList ?? []).map(member => ({ ...member, memberId: String(member.memberId) }))
  await DBManager.digest.deleteFollowMember()
  await DBManager.digest.insertFollowMember(followed)
  const ids = followed.map(({ memberId }) => memberId)
  KWIMCache.getRosterManager().updateFollowCache(ids)
  return ids
}
