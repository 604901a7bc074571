/*
 * Opens the dialog with a robot's details, either from details at hand or by looking up the robot
 * that wrote in a group. The lookup needs the logon and the group's space, and ends in the dialog
 * or in a toast.
 */
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { detailByRobotUserId } from '#http/callbacks/groupRobots'
import { KWIMCache } from '#im/cache'
import { Toast, launch } from '#web/base'
import RobotDetailDialog from './RobotDetailDialog.vue'
import type { RobotDetailsProps } from './useRobotDetails'

/** Clicks beside it do not close it. */
export const openRobotDetailDialog = (options: RobotDetailsProps) => launch(RobotDetailDialog, options)

/** Shows the robot that wrote in a group. */
export async function openRobotDetail({ robotUserId, groupId }: { robotUserId: string; groupId: string }) {
  const group = await KWIMCache.getGroupManager().getById(groupId)
  // The empty object keeps the destructuring from throwing when nobody is logged on.
  const { token: accessToken, sign } = vuexBridge.getLogonUser() ?? {}
  await detailByRobotUserId({
    accessToken,
    sign,
    robotUserId,
    qzId: group?.spaceId,
    imGroupId: groupId,
    success: robotInfo => void openRobotDetailDialog({ robotInfo, groupId }),
    error(reason) {
      // A missing reason or a bare string is taken to mean that the robot is gone; an object
      // brings its own `msg` to show.
      const isGone = !reason || typeof reason === 'string'
      Toast(isGone ? lang('该机器人已被移除') : reason.msg)
    },
  })
}
