import { clientSession } from '#common/clientSession'
import { logger } from '#common/logger'
import { type UserInfo } from '#common/userInfo'
import { loadUserSettings } from '#common/userSettings'
import { useUserStore } from '#web/base'

/** A page that was loaded anew goes on for the user whom the shell still knows: until he signs out, or the client ends. */
export async function restoreSession(context = globalThis.korvane?.context) {
  try {
    const [known] = await Promise.all([context?.getUserInfo(), clientSession.restore()])
    if (!known?.member_id) return
    const userInfo = { ...clientSession.getUnLoginUser(), ...known } as UserInfo
    useUserStore().update_userinfo({ userInfo })
    await loadUserSettings()
  } catch (error) {
    logger.error({ message: '恢复登录状态失败', extra: { error } })
  }
}
