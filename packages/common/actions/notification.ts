import type { StrongDialogCard, StrongDialogTarget } from '../strongDialog'
import { action } from './action'

/** What happened to urgent messages. `callback` gets the cards to show for them, or those to take away. */
export type UrgentChange =
  | { type: 'bedingMsg'; message: object; callback: (cards: StrongDialogCard[]) => void }
  | { type: 'localBeding'; callback: (cards: StrongDialogCard[]) => void }
  | { type: 'beDingRead'; packetIds: string[]; callback: (cards: StrongDialogTarget[]) => void }

export const notificationActions = {
  /** The main window lost the focus: what is unread from now on makes the tray blink. */
  snapshotUnreadForFlash: action(),
  clearTrayFlash: action(),
  /** Cards that float over the main window until the user has dealt with them. */
  showStrongDialogs: action<{ dialogVersion?: number; dialogs: StrongDialogCard[] }>(),
  closeStrongDialogs: action<StrongDialogTarget[]>(),
  closeSpecifiedType: action<string>(),
  /** Makes the cards of urgent messages. */
  urgentMsgHandle: action<UrgentChange>(),
  /** Whether reminders of schedules float over the window, too. */
  getSchedulePopSetting: action<void, boolean>(),
}
