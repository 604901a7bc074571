import { clearCacheAndRelaunch } from '#common/clearCacheAndRelaunch'
import { clientSession } from '#common/clientSession'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageFlags } from '#common/pageFlags'
import { sealRecords } from '#common/sealedRecords'
import { askShell } from '#common/shell'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import { config, loadingControl, useUserStore } from '#web/base'
import { signOutReason } from '#web/login/signIn/signOutReason'
import { clearBadge } from '#web/notification/dockBadge'
import { clearTrayFlash } from '#web/notification/trayFlash'
import { useSessionStore } from '#web/base/store/session'

/** macOS leaves full screen with an animation, and takes no new size meanwhile. */
const leavingFullScreen = 300
/** A service that is slow to answer does not keep the user here. */
const servicePatience = 5000

const nobody = { userInfo: null, tenantId: '', spaceId: '', themeLink: '', zoomFactor: '' } as const

interface SignOut {
  /** The service has ended the session already. */
  unAvailableToken?: boolean
  /** The login page goes on with the token of the last time, and tells what the service says to it. */
  staysKnown?: boolean
  /** For the login page to tell. */
  reason?: string
}

export interface SignOutParts {
  ask: typeof askShell
  tellService: (session: { accessToken?: string }) => Promise<unknown>
  /** Drafts and messages wait for the member under seal, or as they are if he was signed out without having asked for it. */
  sealUnsent: () => Promise<void>
  logOutOfChat: () => void
  /** Takes the page out of use: what is typed now must not go out in the user's name. */
  cover: () => void
  isMac: boolean
  wait: (duration: number) => Promise<void>
  /** Drops everything that the page knows. */
  openLogin: () => void
}

const session = () => useUserStore().userInfo

/** Signs the user out, here and at the service, and ends with a new page. It runs once, however many ask for it. */
export function createSignOut(parts: SignOutParts) {
  const { ask, isMac } = parts

  /** Whatever fails, the user is signed out in the end. */
  async function step(name: string, run: () => unknown) {
    try {
      await run()
      return true
    } catch (error) {
      logger.warn({ message: '退出登录的步骤失败', extra: { step: name, error } })
      return false
    }
  }

  async function tellService() {
    await Promise.race([parts.tellService({ accessToken: session().token }), parts.wait(servicePatience)])
  }

  async function clearKeys() {
    for (const { accelerator } of Object.values(useUserStore().userSetting.shortcut ?? {})) {
      if (accelerator) await step('gs-unRegister', () => ask('gs-unRegister', { accelerator }))
    }
  }

  async function clearUnreadNum() {
    if (isMac) {
      await step('clearBadge', clearBadge)
    } else {
      await step('win-flashFrame', () => ask('win-flashFrame', { flag: false }))
      await step('clearTrayFlash', clearTrayFlash)
    }
  }

  /** The next start must not sign this user in again. Name and number stay for the login page. */
  async function clearTokens() {
    const user = clientSession.getLogonUser()
    if (user?.token) await clientSession.setLogonUser({ ...user, token: '', sign: '', vlt_access_token: '' })
  }

  const closeOthers = () =>
    Promise.all([
      step('clear-cookie', () => ask('clear-cookie')),
      step('theme', () => ask('store-remove', { key: 'theme' })),
      step('emit-sub', () => ask('emit-sub', { event: 'win-close' })),
      step('emit-cast', () => ask('emit-cast', { event: 'win-stopAndDestroy' })),
      step('clean-screen-cache', () => ask('clean-screen-cache')),
      step('zhumu-closeMeeting', () => ask('zhumu-closeMeeting')),
      step('tencent-unIniteSDK', () => ask('tencent-unIniteSDK')),
    ])

  async function leaveFullScreen() {
    if (!(await ask('win-isFullScreen'))) return
    await ask('win-setFullScreen', { flag: false })
    await parts.wait(leavingFullScreen)
  }

  /** Pages of the built-in browser may hold what he has written. */
  async function mayLeave() {
    let isFree = true
    await step('browser.mayCloseAll', async () => (isFree = await ask('browser.mayCloseAll')))
    return isFree
  }

  /** Only who asks for it himself gives no `end`. */
  return async function onLogout(end?: SignOut) {
    const { unAvailableToken = false, staysKnown = false, reason } = end ?? {}
    const store = useSessionStore()
    if (!end && !store.isLeaving && !(await mayLeave())) return
    // the session may have ended while he was asked
    if (store.isLeaving) return
    store.isLeaving = true
    parts.cover()
    if (reason) signOutReason.keep(reason)
    const { token, vlt_access_token } = session()
    logger.info({
      message: '退出登录',
      extra: { hasToken: !!token, hasVltAccessToken: !!vlt_access_token },
    })
    await step('korvane.setContext', () => ask('korvane.setContext', nobody))
    if (!unAvailableToken) await step('service', tellService)
    await clearKeys()
    await clearUnreadNum()
    if (!end) await step('unsent', parts.sealUnsent)
    await step('IM', parts.logOutOfChat)
    if (!staysKnown) await clearTokens()
    await closeOthers()
    await step('full screen', leaveFullScreen)
    await step('win-logout', () => ask('win-logout'))
    const startsAnew =
      pageFlags.clearWebCacheWhenLoginOut && (await step('clear cache', () => clearCacheAndRelaunch(ask)))
    if (!startsAnew) parts.openLogin()
  }
}

function cover() {
  loadingControl.show({
    propsData: { loadingText: lang('正在退出登录...'), width: '120px', isLasting: true },
  })
  document.body.inert = true
}

/** The changing query makes the browser load the page anew. */
function openLogin() {
  const { protocol, origin, pathname } = location
  const page = protocol === 'file:' ? pathname : origin + pathname
  location.href = `${page}?${Date.now()}#/login`
}

export const onLogout = createSignOut({
  ask: askShell,
  tellService: serviceApi.login.logout,
  sealUnsent: () => sealRecords(KWIMCache.chat.getUserNode()),
  logOutOfChat: () => KWIMCache.logout(),
  cover,
  isMac: config.platform.isMac,
  wait: duration => new Promise(done => setTimeout(done, duration)),
  openLogin,
})
