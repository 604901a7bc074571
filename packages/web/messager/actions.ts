export { openCreateSchedule } from './quick-launch/quickActions'
export { openRobotDetail } from './robots/openRobotDetail'
export { todoWidgeHandle } from './todo/todoWidgeHandle'
export { messageToTask } from './tasks/messageToTask'
