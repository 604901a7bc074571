/*
 * The tabs are fetched once for each call of `loadFileTabs`, which returns its ref at once and
 * fills it when the reply comes, so callers have to follow the ref rather than read it once.
 */
import { shallowRef } from 'vue'
import { LanguageType, lang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import type { DocumentDomain } from '#http/globalsearch'
import type { NamedValue } from '../types'

/**
 * A missing translation falls back to `menuName`, so an empty Taiwanese name never leaves a tab
 * blank on its own account.
 */
function nameOf({ menuName, menuNameUS, menuNameTW }: DocumentDomain) {
  const { alias } = vuexBridge.getLanguage()
  if (alias === LanguageType.TYPE_EN_US) return menuNameUS || menuName
  return (alias === LanguageType.TYPE_ZH_TW && menuNameTW) || menuName
}

/** Where documents can be looked for. Empty until the service has said it. */
export function loadFileTabs() {
  const tabs = shallowRef<readonly NamedValue[]>([])
  async function load() {
    const result = await serviceApi.globalsearch.getGlobalSearchDomainMenu()
    // After an error reply the list stays empty, without even the first tab.
    if (isError(result)) return logger.error({ message: '全局文件菜单查询失败', extra: { result } })
    const domains = (result.domainMenuInfo ?? []).map(domain => ({
      name: nameOf(domain),
      value: domain.fileFrom,
    }))
    // The tab for everything is added here, with 0 as its value, ahead of the service's own.
    tabs.value = [{ name: lang('全部'), value: 0 }, ...domains]
  }
  void load()
  return tabs
}
