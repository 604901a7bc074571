export { openCreateSchedule } from './quick-launch/quickActions'
