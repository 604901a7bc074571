import { action } from './action'

export const messagerActions = {
  /** What a robot of a group can do, and how it is set up. */
  openRobotDetail: action<{ robotUserId: string; groupId: string }>(),
}
