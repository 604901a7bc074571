import { type StrongDialogCard, type StrongDialogTarget } from '../strongDialog'
import { work } from './action'

/** What happened to urgent messages. `callback` gets the cards to show for them, or those to take away. */
export type UrgentChange =
  | { type: 'bedingMsg'; message: object; callback: (cards: StrongDialogCard[]) => void }
  | { type: 'localBeding'; callback: (cards: StrongDialogCard[]) => void }
  | { type: 'beDingRead'; packetIds: string[]; callback: (cards: StrongDialogTarget[]) => void }

export const notificationActions = {
  /** The main window lost the focus: what is unread from now on makes the tray blink. */
  snapshotUnreadForFlash: work(),
  clearTrayFlash: work(),
  /** Cards that float over the main window until the user has dealt with them. */
  showStrongDialogs: work<{ dialogVersion?: number; dialogs: StrongDialogCard[] }>(),
  closeStrongDialogs: work<StrongDialogTarget[]>(),
  closeSpecifiedType: work<string>(),
  /** Makes the cards of urgent messages. */
  urgentMsgHandle: work<UrgentChange>(),
  /** Whether reminders of schedules float over the window, too. */
  getSchedulePopSetting: work<void, boolean>(),
}
