import { watch } from 'vue'
import { type Router } from 'vue-router'
import { clientSession } from '#common/clientSession'
import { systemClock } from '#common/clock'
import { $eventbus } from '#common/eventbus'
import { whenIdle } from '#common/idle'
import { pageActions } from '#common/pageActions'
import { RetryScheduler } from '#common/retryScheduler'
import { askShell } from '#common/shell'
import { type UserInfo } from '#common/userInfo'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { KWIMChat } from '#im/client'
import { useCommonStore, useTenantStore, useUserStore } from '#web/base'
import { dataCallbacks } from '../events/dataCallbacks'
import { surroundingsOf } from '../events/surroundings'
import { stopTenantChecks } from '../lists/secretaries'
import { startObservers } from '../requests/observers'
import { loadTenantSettings } from '../tenant/tenantSettings'
import { attempt } from './attempt'
import { hasCommonTenant } from './commonTenant'
import { onOpened, onSpaceChange } from './connectionOpened'
import { sessionEndings } from './endings'
import { createImSession } from './imSession'
import { onOpenDB } from './loginWork'
import { checkUserWpsAuth, initLocalWpslist } from './onlineEdit'
import { pageHooks } from './pageHooks'
import { useSessionStore } from './sessionStore'
import { initLibrarySettings, initSystemSettings } from './settings'
import { createTokens } from './tokens'

const tokens = createTokens({
  requests: { validateToken: serviceApi.pile.validateToken, imToken: serviceApi.common.imToken },
  accessToken: () => useUserStore().userInfo.token,
  scheduler: new RetryScheduler(),
  logout: (...reason) => void $eventbus.$emit('logout', ...reason),
  onValid: () => KWIMChat.onVltValid(),
})

function setOnline(isOnline: boolean) {
  useCommonStore().update_on_line(isOnline)
  $eventbus.$emit('toggleBreakLine', !isOnline)
}

/** No conversation is shown before the login has been asked for: until then nobody knows whose they are. */
function initKWIM(router: Router) {
  const session = createImSession({
    tokens,
    chat: KWIMChat,
    clock: systemClock,
    user: () => useUserStore().userInfo,
    onLoggedIn: () => void (useSessionStore().imLoginFinished = true),
    setOnline,
    onOpened: () => void onOpened(),
  })
  KWIMCache.init({
    ...dataCallbacks(surroundingsOf(router)),
    ...pageHooks(),
    ...sessionEndings,
    ...session.callbacks,
    onOpenDB,
  })
  session.logIn()
}

async function openWidgets() {
  await useTenantStore().getWidgetTemplates()
  await askShell('widget.create')
}

/** One after another, while the message service answers the login. */
async function loadSettings() {
  await attempt('应用用户设置', initSystemSettings)
  await attempt('加载文库配置', initLibrarySettings)
  await attempt('检查新版本', () => pageActions.checkUpgradeVersion('OnUserLogin'))
}

/** What was signed in with the last access token has ended. */
function forgetOldSessions() {
  const store = useUserStore()
  const lasting = Object.entries(store.userInfo).filter(([name]) => !name.startsWith('vlt_a01_'))
  const userInfo = Object.fromEntries(lasting) as UserInfo
  store.update_userinfo({ userInfo })
  void clientSession.setLogonUser(userInfo)
}

/** What other screens ask of the session. Ends with the returned function. */
function listen() {
  const validateToken = () => void tokens.validateToken()
  const checkTenant = (memberId: string) => void hasCommonTenant(memberId)
  const changeSpace = () => void onSpaceChange()
  $eventbus.$on('onValidTokenRequest', validateToken)
  $eventbus.$on('onSpaceChanged', changeSpace)
  $eventbus.$on('checkUserHasCommonTenant', checkTenant)
  return () => {
    $eventbus.$off('onValidTokenRequest', validateToken)
    $eventbus.$off('onSpaceChanged', changeSpace)
    $eventbus.$off('checkUserHasCommonTenant', checkTenant)
  }
}

/** Brings the signed-in user's session to life. What it returns ends the main view's part in it. */
export function startSession(router: Router): () => void {
  const store = useUserStore()
  const widgetTimer = setTimeout(() => void attempt('打开桌面组件', openWidgets), 500)
  if (!store.userInfo.token) store.update_userinfo({ userInfo: clientSession.getLogonUser() ?? {} })
  initKWIM(router)
  void attempt('检查在线编辑权限', checkUserWpsAuth)
  void attempt('加载租户配置', loadTenantSettings)
  const ends = [
    () => clearTimeout(widgetTimer),
    stopTenantChecks,
    whenIdle(() => void attempt('同步在线预览类型', initLocalWpslist)),
    listen(),
    startObservers(router),
    watch(() => store.userInfo.vlt_access_token, forgetOldSessions),
    watch(
      () => useCommonStore().language,
      texts => KWIMCache.updateLanguage(texts),
    ),
    watch(
      () => useCommonStore().callParams,
      params => void attempt('执行调用参数', () => pageActions.dispatchCallParams(params)),
    ),
  ]
  void loadSettings()
  return () => ends.forEach(end => end())
}
