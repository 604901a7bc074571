import { watch } from 'vue'
import type { Router } from 'vue-router'
import { ServiceCode } from '#common/constants'
import { logger } from '#common/logger'
import type { RetryScheduler } from '#common/retryScheduler'
import { renewTokens } from '#http/admission'
import { useTenantStore, useUserStore } from '#web/base'
import { signInAgain } from '#web/login/signIn/signInAgain'
import { firstPage } from '../firstPage'
import { openNavMenu } from '../frame/openNavMenu'
import { askAgain } from './askAgain'
import { attempt } from '#common/attempt'
import { useSessionStore } from '#web/base/store/session'

/** The conversations stand so far; the navigation may begin with another page. */
async function openFirstEntry(router: Router) {
  const { tenantMenuList } = await useTenantStore().redirectNavRoute()
  const [first] = tenantMenuList
  const isElsewhere = first && String(first.serviceCode) !== ServiceCode.IM
  if (isElsewhere && router.currentRoute.value.path === firstPage) await openNavMenu(first, router)
}

/** Of the main view on show. */
let askNow = async () => {}

/**
 * What needs the service waits for the answer that lets the member in. When there was none the last time, somebody who
 * wants something now is a reason to ask again.
 */
export function admission(): Promise<boolean> | undefined {
  const session = useSessionStore()
  if (!session.isReturning) return undefined
  if (session.isUnanswered) void askNow()
  return new Promise(done => {
    const isOver = () => !session.isReturning || session.isUnanswered
    watch(isOver, () => done(!session.isReturning), { once: true, flush: 'sync' })
  })
}

interface Parts {
  router: Router
  scheduler: RetryScheduler
  /** The login page says why he was refused. */
  openLogin: () => void
  setOnline: (isOnline: boolean) => void
}

/**
 * Asks the service to let a member in who stayed signed in. As long as it does not answer he goes on with what is stored
 * here, and the question is repeated.
 */
export function createComeBack({ router, scheduler, openLogin, setOnline }: Parts) {
  const event = 'autoLoginError'
  const session = useSessionStore()
  const isWanted = () => session.isReturning && !session.isLeaving
  let isAsking = false

  async function comeBack(): Promise<void> {
    if (isAsking || !isWanted()) return
    isAsking = true
    session.isUnanswered = false
    const last = useUserStore().userInfo
    const answer = await signInAgain(last.token ?? '', isWanted)
    isAsking = false
    if (isWanted() && answer === 'unreachable') {
      logger.info({ message: '服务不可达，稍后重新登录' })
      session.isUnanswered = true
      setOnline(false)
      return askAgain(scheduler, event, comeBack)
    }
    scheduler.unRegistTimeoutHandler(event)
    if (!isWanted()) return
    if (answer === 'refused') return openLogin()
    renewTokens(last, useUserStore().userInfo)
    session.isReturning = false
    await attempt('打开首个导航入口', () => openFirstEntry(router))
  }

  askNow = comeBack
  return comeBack
}
