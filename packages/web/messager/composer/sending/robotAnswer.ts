/*
 * Takes what a card button carries and sends it straight into the given conversation as a text
 * message, past the editor. The payload has no known shape, so its fields are read through the
 * JSON helpers first.
 */
import { fieldsOf, readFields, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'
import type { OpenConversation, ReplyRobot } from '../records'
import { onSent, spaceOf } from './deliver'
import { replyRobotFields } from './robotBusiness'

/** Sends what a button of a robot's card says for the user. Nothing that was written changes. */
export function sendToRobot(
  payload: unknown,
  conversation: OpenConversation,
  replyRobots: readonly ReplyRobot[] = [],
) {
  const { content, atuser, ...given } = fieldsOf(payload)
  const business = readFields(given.robotBusiness)
  // The robot's fields are spread last and win over equal keys from the card; without a match the
  // card's own stand.
  const robot = replyRobots.find(({ robotUserId }) => robotUserId === business.atRobotId)
  KWIMCache.getMessageManager().sendTextMessage({
    id: conversation.id,
    type: conversation.type as ChatType,
    spaceId: spaceOf(conversation),
    content: textOf(content),
    atuser: Array.isArray(atuser) ? atuser.map(textOf) : [],
    robotBusiness: { ...business, ...(robot && replyRobotFields(robot)) },
    success: onSent,
  })
}
