export { getSchedulePopSetting } from './reminderCards/schedulePopSetting'
export {
  closeSpecifiedType,
  closeStrongDialogs,
  showStrongDialogs,
} from './reminderCards/strongDialogManager'
export { urgentMsgHandle } from './reminderCards/urgentCards'
export { clearTrayFlash, snapshotUnreadForFlash } from './trayFlash'
