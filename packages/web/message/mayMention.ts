import { isRobot } from '#common/ids'

/** Of a group's robots only those that answer can be mentioned. */
export const mayMention = (id: string, replyRobotIds: readonly string[]): boolean =>
  !isRobot(id) || replyRobotIds.includes(id)
