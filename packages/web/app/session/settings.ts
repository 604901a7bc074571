import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { loadUserSettings, saveUserSettings } from '#common/storedSettings'
import type { UserSetting } from '#common/userSetting'
import { mainWindowSize } from '#constant/product'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { applyZoomFactor, languageService, useCommonStore, useUserStore } from '#web/base'
import { attempt } from '#common/attempt'

/** A combination that another program holds is marked, and the settings show it until the client has it again. */
async function registerShortcuts(shortcut: Required<UserSetting>['shortcut'], ask = askShell) {
  const changed: UserSetting['shortcut'] = {}
  for (const key of ['showWin', 'screenCapture'] as const) {
    const setting = shortcut[key]
    if (!setting?.accelerator) continue
    const isRegistFailed = (await ask('gs-register', { key, accelerator: setting.accelerator })) === false
    if (isRegistFailed !== Boolean(setting.isRegistFailed)) changed[key] = { ...setting, isRegistFailed }
  }
  if (Object.keys(changed).length) saveUserSettings({ shortcut: { ...shortcut, ...changed } })
}

/** The texts that the service has for the user's language. Until then those show that came with the client. */
export const loadLanguage = () =>
  attempt('加载语言', () => languageService.changeLanguage(useUserStore().userSetting.locale, true))

/** Makes the client behave as its user has set it. */
export async function applyUserSettings(): Promise<void> {
  const { shortcut = {}, zoomFactor = 1 } = await loadUserSettings()
  await attempt('注册全局快捷键', () => registerShortcuts(shortcut))
  await applyZoomFactor({ zoomFactor, defaultSize: mainWindowSize })
  await attempt('同步窗口缩放', () => askShell('korvane.setContext', { zoomFactor }))
}

/** Which files the document library takes, and which of them can be summarised. */
export async function initLibrarySettings(): Promise<void> {
  const reply = await serviceApi.file.getLibraryConfig()
  if (isError(reply)) {
    return logger.warn({ message: '获取文库配置失败', extra: { message: reply.message } })
  }
  useCommonStore().update_white_files(reply?.whiteList ?? [])
  Object.assign(KWIMCache.getConfig(), {
    SUMMARY_SUPPORTED_FILE_TYPE: reply?.summarySupportedFileType ?? [],
    SUMMARY_FILE_SIZE_LIMIT: reply?.summaryFileSizeLimit,
  })
}
