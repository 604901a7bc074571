import { action } from './action'

export interface NameCardOptions {
  id?: string
  vltUserId?: string
  qzId?: string
  isPrivate?: boolean
  unauthorized?: number
  /** Offers to write to the person. */
  send?: boolean
  /** Called after the card's message button, with the conversation to open. */
  callback?: (target: { id: string; type: string }) => void
}

export const contactsActions = {
  showNameCard: action<NameCardOptions>(),
  /** Asks somebody to become a friend. */
  openFriendAskDialog: action<{ id: string }>(),
}
