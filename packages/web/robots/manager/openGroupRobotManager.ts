import { launch } from '#web/base'
import RobotManager from './RobotManager.vue'

let isOpen = false

/** One at a time: an open one stays as it is. */
export function openGroupRobotManager({ groupId, aiFlag }: { groupId: string; aiFlag?: boolean }): void {
  if (isOpen) return
  isOpen = true
  launch(RobotManager, { groupId, aiFlag }, { closed: () => (isOpen = false) })
}
