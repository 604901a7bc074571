export { openAddFriends } from './friends/openAddFriends'
export { openFriendAskDialog } from './friends/openFriendAskDialog'
export { showNameCard } from './nameCard/showNameCard'
