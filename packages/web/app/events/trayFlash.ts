import { notBuiltWork } from '#common/notBuilt'

/** Remembers what is unread as the window loses the focus. */
export const snapshotUnreadForFlash = (): Promise<void> => notBuiltWork('snapshotUnreadForFlash')

/** Makes the tray blink while there is more unread than then. */
export const updateTrayFlash = (): Promise<void> => notBuiltWork('updateTrayFlash')

export const clearTrayFlash = (): Promise<void> => notBuiltWork('clearTrayFlash')
