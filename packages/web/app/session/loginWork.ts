import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { getAllSuperGroupIds } from '#http/callbacks/index'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { attempt } from './attempt'

/** Whom the user follows. */
async function getUserFollows() {
  const reply = await serviceApi.pile.getMyfollowMembers({})
  if (isError(reply)) {
    return logger.error({ message: '获取我关注的人失败', extra: { message: reply.message } })
  }
  const followed = (reply?.dataList ?? []).map(member => ({ ...member, memberId: String(member.memberId) }))
  await DBManager.digest.deleteFollowMember()
  await DBManager.digest.insertFollowMember(followed)
  KWIMCache.getRosterManager().updateFollowCache(followed.map(({ memberId }) => memberId))
}

async function getSuperGroupIds() {
  const ids = await getAllSuperGroupIds()
  for (const id of ids) {
    const group = KWIMCache.getGroupManager().get(id)
    if (!group) continue
    group.superFlag = 1
    KWIMCache.changed(group)
  }
  await DBManager.groupDBManager.updateGroupSuperFlag({ ids })
}

/** What is brought up to date while the message service still answers the login. */
export function onOpenDB() {
  void attempt('同步我关注的人', getUserFollows)
  void attempt('同步待办增量', () =>
    serviceApi.todoCenterCache.getTodoIncrease({ userId: vuexBridge.getLogonUser()?.member_id }),
  )
  void attempt('同步超级群', getSuperGroupIds)
  $eventbus.$emit('handleWasteData')
}
