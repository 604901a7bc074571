/*
 * Opens the dialog for finding new friends, and returns nothing.
 */
import { launch } from '#web/base'
import AddFriendsDialog from './AddFriendsDialog.vue'

export const openAddFriends = () => void launch(AddFriendsDialog, {})
