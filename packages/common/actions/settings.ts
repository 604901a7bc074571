import { work } from './action'

export const settingsActions = {
  /** Looks for a newer client; the trigger says why. */
  checkUpgradeVersion: work<'OnUserLogin' | 'OnReceiveIM'>(),
}
