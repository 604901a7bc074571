import { fieldsOf, readFields, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import { useBusEvents } from '#web/base'
import type { OpenConversation, ReplyRobot } from '#web/message/writing/records'
import { onSent, spaceOf } from './deliver'
import { robotBusinessFor, tenantOf } from './robotBusiness'

/** Sends what a button of a robot's card says for the user. Nothing that was written changes. */
function sendToRobot(payload: unknown, conversation: OpenConversation, replyRobots: readonly ReplyRobot[]) {
  const { content, atuser, ...given } = fieldsOf(payload)
  const business = readFields(given.robotBusiness)
  const robot = replyRobots.find(({ robotUserId }) => robotUserId === business.atRobotId)
  KWIMCache.getMessageManager().sendTextMessage({
    id: conversation.id,
    type: conversation.type as ChatType,
    spaceId: spaceOf(conversation),
    content: textOf(content),
    atuser: Array.isArray(atuser) ? atuser.map(textOf) : [],
    robotBusiness: {
      ...business,
      ...(robot && robotBusinessFor(robot.robotUserId, conversation, replyRobots)),
    },
    success: () => onSent(conversation.id),
  })
}

/** What the cards of robots ask of the composer. */
export function useRobotCards(
  conversation: () => OpenConversation,
  replyRobots: () => readonly ReplyRobot[],
) {
  useBusEvents({
    onSendToRobot: payload => sendToRobot(payload, conversation(), replyRobots()),
    onGetRobotInfo({ robotId, callback }) {
      const robot = replyRobots().find(({ robotUserId }) => robotUserId === robotId)
      callback({ ytenantId: tenantOf(conversation()), ...robot })
    },
  })
}
