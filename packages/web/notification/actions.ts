export { clearTrayFlash, snapshotUnreadForFlash } from './trayFlash'
