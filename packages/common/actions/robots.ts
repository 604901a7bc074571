import { action } from './action'

export const robotsActions = {
  /**
   * The robots of a group, and those that it can have. `aiFlag`: only those that answer by AI. For those whom
   * `mayManageRobots` of the group names: each entry that leads here asks.
   */
  openGroupRobotManager: action<{ groupId: string; aiFlag?: boolean }>(),
  /** What a robot of a group can do, and how it is set up. */
  openRobotDetail: action<{ robotUserId: string; groupId: string }>(),
}
