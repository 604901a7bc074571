export { refreshRobotList, refreshSecretaryList } from './secretaries'
