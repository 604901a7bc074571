import { reportUsage } from '#common/shell'
import type { UserSetting } from '#common/userSetting'
import { saveUserSettings } from '#common/storedSettings'

/** Keeps one choice. It holds at once, and leaves alone what other screens have saved meanwhile. */
export function saveSetting(change: UserSetting) {
  saveUserSettings(change)
  for (const name of Object.keys(change)) reportUsage({ dtxt: `setting_${name}` })
}
