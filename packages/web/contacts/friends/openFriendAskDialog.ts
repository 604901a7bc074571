import { launch } from '#web/base'
import FriendAskDialog from './FriendAskDialog.vue'

/** Asks somebody to become a friend, with a greeting that the user can change. */
export function openFriendAskDialog({ id }: { id: string }) {
  if (!id) return undefined
  const { close } = launch(FriendAskDialog, { id: String(id) })
  return { close }
}
