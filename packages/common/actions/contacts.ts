import type { PickerTab } from '../hostedPages'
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

export interface LaunchGroupChatOptions {
  /** Accepted from callers; it changes nothing. */
  isFirstSelectMems?: boolean
  /** Who belongs to the group from the start. */
  selectedMemberArr?: object[]
  /** For other kinds of groups. */
  teamDialogAddition?: { type: string }
  /** Opens the new chat. */
  autoEnter?: boolean
}

export const newGroupActions = {
  /** Makes a new group. */
  openLaunchGroupChatDialog: action<LaunchGroupChatOptions, { close(): void }>(),
  /** The member picker's tab with people outside the company. `uuid` stands among the picker's tab keys, too. */
  buildOuterUserTabs: action<{ tenantId?: string; uuid: string }, PickerTab[]>(),
}

export const contactsActions = {
  /** Finds somebody by mobile number or mail, and shows the card. */
  openAddFriends: action<void>(),
  /** Each call shows a card of its own. */
  showNameCard: action<NameCardOptions, { close(): void }>(),
  /** Asks somebody to become a friend. */
  openFriendAskDialog: action<{ id: string }, { close(): void } | undefined>(),
}
