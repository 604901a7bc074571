export { meetingAccounts, meetings } from './requests'
export { meetingSdk } from './sdk'
