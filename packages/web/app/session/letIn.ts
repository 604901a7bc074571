import { type Router } from 'vue-router'
import { askShell } from '#common/shell'
import { useTenantStore, useUserStore } from '#web/base'
import { signInAgain } from '#web/login/signIn/signInAgain'
import { firstPage } from '../firstPage'
import { openNavMenu } from '../frame/openNavMenu'
import { attempt } from './attempt'
import { useSessionStore } from './sessionStore'

/** The first entry of the navigation may be another page than the one that stands so far. */
async function openFirstEntry(router: Router) {
  const { tenantMenuList } = await useTenantStore().redirectNavRoute()
  if (router.currentRoute.value.path === firstPage) await openNavMenu(router)(tenantMenuList[0])
}

async function openLoginPage(router: Router) {
  const user = useUserStore()
  user.update_userinfo({ userInfo: {} })
  user.update_user_setting({})
  await attempt('缩小主窗口', () => askShell('win-logout'))
  await router.replace('/login')
  await attempt('显示登录窗口', () => askShell('win-logout-compensate'))
}

/** Whether the session of the member on show can begin. When the service does not let him in, the login page says why. */
export async function letIn(router: Router): Promise<boolean> {
  const session = useSessionStore()
  if (!session.isReturning) return true
  const isIn = await signInAgain(useUserStore().userInfo.token ?? '', () => session.isReturning)
  // he has signed out meanwhile
  if (!session.isReturning) return false
  session.isReturning = false
  if (isIn) void attempt('打开首个导航入口', () => openFirstEntry(router))
  else await openLoginPage(router)
  return isIn
}
