export { openCreateSchedule } from './quick-launch/quickActions'
export { openRobotDetail } from './robots/openRobotDetail'
export { messageToTask } from './tasks/messageToTask'
