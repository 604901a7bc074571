export { openCreateSchedule } from './quick-launch/quickActions'
export { messageToTask } from './tasks/messageToTask'
