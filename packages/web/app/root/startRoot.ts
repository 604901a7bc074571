import type { Router } from 'vue-router'
import type { PageDownload } from '#constant/records'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell, hasShell, hearShell, tellWindows } from '#common/shell'
import { updateAppDomains } from '#http/domainUpdates'
import { KWIMCache } from '#im/cache'
import { languageService, useCommonStore, useTenantStore, useUserStore } from '#web/base'
import { attempt } from '#common/attempt'
import { storedShown, useSessionStore } from '#web/base/store/session'
import { clearCacheFolder } from './clearCacheFolder'
import { goToMessage } from './goToMessage'
import { followKeys } from './keys'
import { checkProtocolUrl, onSchemeUrl } from './links'
import { onLogout } from './signOut'

/**
 * Nobody is signed in yet, so the texts are those that came with the client. The shell labels its menus with them. A
 * page that has yet to draw its conversations does well with the texts of the code.
 */
async function initLanguage() {
  const common = useCommonStore()
  if (!common.language.alias) {
    await storedShown()
    const builtin = await languageService.getBuiltinLanguagePack()
    if (!common.language.alias) common.update_language(builtin)
  }
  const table = common.language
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

const quitCurrentApp = (router: Router) => async () => {
  const isSignedIn = !router.currentRoute.value.path.includes('login')
  if (isSignedIn) await attempt('断开消息服务', () => KWIMCache.logout())
  await askShell('win-close-all')
}

/** What the shell tells the main page, whoever is signed in. */
function followShell(router: Router) {
  const showDownload = (data: PageDownload) => void pageActions.onWebDownloadStatus({ data }).catch(() => {})
  return hearShell({
    'app-scheme-url': onSchemeUrl,
    'app-before-quit': quitCurrentApp(router),
    'new-window': data => void pageActions.handleWebWindowOpen({ data }).catch(() => {}),
    done: showDownload,
    updated: showDownload,
  })
}

/** Before anything is drawn, whether somebody is signed in or not. */
export function prepareRoot() {
  void updateAppDomains()
  void initLanguage()
  const tenant = useTenantStore()
  if (useSessionStore().isReturning) tenant.showKnownMenus()
  else if (useUserStore().userInfo.member_id) void tenant.redirectNavRoute()
}

/** Once the page stands. What it returns takes everything back. */
export function startRoot(router: Router): () => void {
  const ends = [
    followKeys(),
    $eventbus.hear({ logout: reason => void onLogout(reason), goToMessage: goToMessage(router) }),
    followShell(router),
  ]
  if (hasShell()) {
    void attempt('读取启动链接', () => checkProtocolUrl())
    void attempt('清理临时文件', clearCacheFolder)
    void attempt('创建托盘', () => askShell('tray-create', {}))
  }
  return () => ends.forEach(end => end())
}
