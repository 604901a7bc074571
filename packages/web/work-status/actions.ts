export { refreshWorkStatus } from './refreshWorkStatus'
