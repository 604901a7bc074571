export { openLaunchGroupChatDialog } from './openLaunchGroupChatDialog'
export { buildOuterUserTabs } from './outerUserTabs'
