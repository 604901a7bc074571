import { envFlags } from './appConfig'
import { logger } from './logger'
import { askShell } from './shell'
import { type PageStorage, storage, storageKeys } from './storage'
import { type UserSetting, defaultShortcuts, defaultUserSetting } from './userSetting'
import { vuexBridge } from './vuexBridge'

/** Member id → that member's settings, for everyone who signed in on this machine. */
export type SettingsByMember = Record<string, { systemSettings?: UserSetting }>

const rememberedMembers = 5

export interface SettingsParts {
  storage: PageStorage
  isMac: boolean
  memberId: () => string | undefined
  current: () => UserSetting
  /** Replaces the record that the screens read. */
  update: (settings: UserSetting) => void
  /** Where the system keeps the folder of that name. */
  folder: (name: 'downloads' | 'desktop') => Promise<string>
}

export function createUserSettings(parts: SettingsParts) {
  const settingsByMember = () => {
    const map = parts.storage.get<unknown>(storageKeys.userSettings)
    return (typeof map === 'object' && map !== null ? map : {}) as SettingsByMember
  }

  /** Only what is stored, without the defaults. */
  const storedSettingsOf = (memberId?: string): UserSetting =>
    settingsByMember()[memberId ?? '']?.systemSettings ?? {}

  /** A record that has the member's own id among its keys is a whole map of all members. */
  function saveUserSettings(change: UserSetting | SettingsByMember) {
    try {
      const memberId = parts.memberId()
      if (!memberId) return parts.update({ ...parts.current(), ...change })
      const isWholeMap = Object.hasOwn(change, memberId)
      const map = isWholeMap ? (change as SettingsByMember) : settingsByMember()
      const settings: UserSetting = { ...map[memberId]?.systemSettings, ...(isWholeMap ? {} : change) }
      parts.update(settings)
      parts.storage.set(storageKeys.userSettings, { ...map, [memberId]: { systemSettings: settings } })
    } catch (error) {
      logger.error({ message: '更新设置信息失败', extra: { error, change } })
    }
  }

  async function findFolder() {
    for (const name of ['downloads', 'desktop'] as const) {
      const path = await parts.folder(name).catch(() => '')
      if (path) return path
    }
    return ''
  }

  /** The member's settings with every missing one at its default. */
  async function loadUserSettings() {
    const memberId = parts.memberId()
    const downloadLocation = storedSettingsOf(memberId).downloadLocation || (await findFolder())

    // Read again: another screen may have saved while the shell was looking for the folder.
    const map = settingsByMember()
    const latest = storedSettingsOf(memberId)
    const settings: UserSetting = {
      ...defaultUserSetting,
      shortcut: defaultShortcuts(parts.isMac),
      ...latest,
      downloadLocation: latest.downloadLocation || downloadLocation,
    }
    if (!memberId) saveUserSettings(settings)
    else {
      const others = Object.keys(map).length > rememberedMembers ? {} : map
      saveUserSettings({ ...others, [memberId]: { systemSettings: settings } })
    }
    return settings
  }

  return { settingsByMember, storedSettingsOf, saveUserSettings, loadUserSettings }
}

export const { settingsByMember, storedSettingsOf, saveUserSettings, loadUserSettings } = createUserSettings({
  storage,
  isMac: envFlags.macos,
  memberId: () => vuexBridge.getLogonUser()?.member_id,
  current: vuexBridge.getLogonUserSettings,
  update: settings => vuexBridge.getCommit('UPDATE_USER_SETTING', settings),
  folder: name => askShell('app-getPath', { name }),
})
