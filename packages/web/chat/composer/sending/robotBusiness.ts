import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { OpenConversation, ReplyRobot } from '#web/message/writing/records'

/** Kinds of conversations, as the assistants' service counts them. */
const chatSources = { inner: 2003, cooperation: 2002 }

export const tenantOf = ({ entity }: OpenConversation) =>
  entity instanceof IMGroup ? entity.space?.tenantId || entity.ytenantId || '' : ''

function groupFields({ entity }: OpenConversation) {
  if (!(entity instanceof IMGroup)) return {}
  const groupId = entity.gid || ''
  if (entity.isInnerGroup()) return { chatSource: chatSources.inner, groupId }
  return entity.isCoopGroup() ? { chatSource: chatSources.cooperation, groupId } : {}
}

/** What a robot of the group needs in order to answer. */
function replyRobotFields(robot: ReplyRobot) {
  const user = vuexBridge.getLogonUser()
  return {
    vlt_access_token: user?.vlt_access_token,
    vltUserId: user?.vlt_user_id,
    tenantId: robot.ytenantId ?? '',
    callback: robot.callbackUrl ?? '',
    digitalCode: robot.aiRobotId ?? '',
    originRobotId: robot.robotId ?? '',
    userName: user?.name,
  }
}

function assistantFields(id: string, conversation: OpenConversation) {
  const user = vuexBridge.getLogonUser()
  const roster = KWIMCache.getRosterManager().get(id)
  return {
    vlt_access_token: user?.vlt_access_token,
    vltUserId: user?.vlt_user_id,
    tenantId: tenantOf(conversation),
    callback: roster?.callbackUrl,
    digitalCode: `VPA_STAFF#${roster?.digitalId}`,
    originRobotId: id,
    userName: user?.name,
  }
}

/** Has the assistant or robot that a text mentions answer it. The service reads this. */
export function robotBusinessFor(
  id: string,
  conversation: OpenConversation,
  replyRobots: readonly ReplyRobot[] = [],
) {
  const robot = replyRobots.find(({ robotUserId }) => robotUserId === id)
  return {
    isAt: true,
    atRobotId: id,
    atRobotName: KWIMCache.getRosterManager().get(id)?.name,
    ...(robot ? replyRobotFields(robot) : assistantFields(id, conversation)),
    ...groupFields(conversation),
    deviceType: KWIMCache.chat.getResource(),
  }
}
