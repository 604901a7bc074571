import { $eventbus } from '#common/eventbus'
import { vuexBridge } from '#common/vuexBridge'
import { serviceApi } from '#http'
import { getAllSuperGroupIds } from '#http/callbacks/index'
import { KWIMCache } from '#im/cache'
import { DBManager } from '#im/database'
import { refreshFollowedMembers } from '#web/shared/followedMembers'
import { attempt } from '#common/attempt'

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
  void attempt('同步我关注的人', refreshFollowedMembers)
  void attempt('同步待办增量', () =>
    serviceApi.todoCenterCache.getTodoIncrease({ userId: vuexBridge.getLogonUser()?.member_id }),
  )
  void attempt('同步超级群', getSuperGroupIds)
  $eventbus.$emit('handleWasteData')
}
