import { logger } from '#common/logger'
import { askShell, tellWindows } from '#common/shell'
import { updateAppDomains } from '#http/domainUpdates'
import { mergeApiDomains } from '#http/domains'
import { languageService, useCommonStore, useTenantStore, useUserStore } from '#web/base'

/** Nobody is signed in yet, so the texts are those that came with the client. The shell labels its menus with them. */
async function initLanguage() {
  const table = await languageService.getBuiltinLanguagePack()
  useCommonStore().update_language(table)
  const told = await Promise.allSettled([
    tellWindows('dataSync.languages', table),
    askShell('dataSync.languages', table),
  ])
  for (const result of told) {
    if (result.status === 'rejected') {
      logger.error({ message: '同步多语资源失败', extra: { error: result.reason } })
    }
  }
}

/** What the page does as soon as it is there, whether somebody is signed in or not. */
export function startRoot() {
  mergeApiDomains()
  void updateAppDomains()
  void initLanguage()
  if (useUserStore().userInfo.member_id) void useTenantStore().redirectNavRoute()
}
