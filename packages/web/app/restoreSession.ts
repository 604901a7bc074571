import { clientSession } from '#common/clientSession'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import { signInTokenOf } from '#common/signInLink'
import { type UserInfo } from '#common/userInfo'
import { loadUserSettings } from '#common/userSettings'
import { useUserStore } from '#web/base'
import { firstPage } from './firstPage'
import { useSessionStore } from './session/sessionStore'

/** A link that signs somebody in comes before the member of the last time. */
function returningUser(startLink: unknown): UserInfo | undefined {
  const saved = clientSession.getUnLoginUser()
  const mayReturn = saved?.isAutoLogin && saved.token && saved.member_id && !signInTokenOf(startLink)
  return mayReturn ? saved : undefined
}

/** The main view stands while the service is asked, in the place where the member left it. */
function showReturn() {
  useSessionStore().isReturning = true
  location.hash = firstPage
  askShell('win-logon').catch((error: unknown) =>
    logger.error({ message: '恢复主窗口位置失败', extra: { error } }),
  )
}

/**
 * Finds out whose page this is. Loaded anew it goes on for the user whom the shell still knows. After a start of the
 * client it begins with the one who let it sign him in by itself.
 */
export async function restoreSession(context = globalThis.korvane?.context) {
  try {
    const [known, startLink] = await Promise.all([
      context?.getUserInfo(),
      context && askShell('store-get', { key: 'app-scheme-url' }),
      clientSession.restore(),
    ])
    const userInfo = known?.member_id
      ? ({ ...clientSession.getUnLoginUser(), ...known } as UserInfo)
      : returningUser(startLink)
    if (!userInfo) return
    useUserStore().update_userinfo({ userInfo })
    await loadUserSettings()
    if (!known?.member_id) showReturn()
  } catch (error) {
    logger.error({ message: '恢复登录状态失败', extra: { error } })
  }
}
