export { openGroupRobotManager } from './manager/openGroupRobotManager'
export { openRobotDetail } from './openRobotDetail'
