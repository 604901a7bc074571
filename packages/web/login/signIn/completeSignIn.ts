import { appConfig } from '#common/appConfig'
import { clientSession } from '#common/clientSession'
import { ServiceCode } from '#common/constants'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { askShell } from '#common/shell'
import { type DisplaySet } from '#common/userInfo'
import { saveUserSettings } from '#common/userSettings'
import { setAuthCookies } from '#http/authCookies'
import { updateHttpDomains } from '#http/domainUpdates'
import { fetchExecutiveInfo } from '#http/executiveInfo'
import { type LoginReply } from '#http/loginRecords'
import { buildSsoUrl } from '#http/ssoUrl'
import { loadingControl, useTenantStore, useUserStore } from '#web/base'
import { setAvatarInfo } from './rememberAccount'
import { userInfoOf } from './userInfoOf'

export const closeLoadingView = () => globalThis.korvane?.context.closeLoadingView()

/** Leads through the sign-out of whoever the browser still knows, and on to the page. */
async function openAfterSignIn(link: string) {
  const target = await buildSsoUrl({ url: link })
  const url = `${appConfig.vltSsoHost}/cas/logout?service=${encodeURIComponent(target)}`
  await pageActions.openLink({ url })
}

/**
 * Makes the member of an accepted sign-in the client's user: for the shell and its database, the service's cookies, the
 * page and the next start. Then the main view opens. It rejects when the shell cannot take the member.
 */
export async function completeSignIn(reply: LoginReply, displaySet: DisplaySet, link?: string) {
  const saved = clientSession.getUnLoginUser()
  const userInfo = userInfoOf(reply, saved?.identityId)
  const tenant = useTenantStore()
  if (saved?.member_id !== userInfo.member_id) loadingControl.show()
  try {
    await askShell('korvane.setContext', {
      tenantId: userInfo.tenant_id,
      spaceId: userInfo.qz_id,
      userInfo: { ...userInfo },
    })
    await setAuthCookies(reply)
    const user = { ...userInfo, ...displaySet }
    useUserStore().update_userinfo({ userInfo: user })
    await clientSession.setLogonUser(user)
    setAvatarInfo(user)
    saveUserSettings({ locale: reply.locale })
    void updateHttpDomains(reply.mdc)
    void fetchExecutiveInfo()
    await askShell('win-logon')
    closeLoadingView()
    const { tenantMenuList } = await tenant.redirectNavRoute()
    await pageActions.openNavMenu(tenantMenuList[0] ?? { serviceCode: ServiceCode.IM, name: '消息' })
  } finally {
    loadingControl.close()
  }
  korvane.uba.reportUbaAnalys({ en: 'YLogin', dtxt: 'korvane_imLogin' })
  logger.info({ message: '登录系统', extra: { memberId: userInfo.member_id } })
  if (link) await openAfterSignIn(link)
}
