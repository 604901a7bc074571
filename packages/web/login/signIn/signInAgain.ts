import { clientSession } from '#common/clientSession'
import { logger } from '#common/logger'
import type { DisplaySet } from '#common/userInfo'
import { serviceApi } from '#http'
import { adoptMember, reportSignIn } from './completeSignIn'
import { isTurnedAway, isUnconditional, isUnreachable } from './outcome'

/** How the user signed in the last time. */
export function savedDisplaySet(): DisplaySet {
  const { isAutoLogin, showVerificationCode, usernameMobileModel, currentPage } =
    clientSession.getLogonUser() ?? {}
  return { isAutoLogin, showVerificationCode, usernameMobileModel, currentPage }
}

/**
 * Asks with the token of the last time. Whom the service turns away finds nothing open at the next start, though there be
 * no network then: he may have lost his account, or his computer.
 */
export async function askWithToken(accessToken: string) {
  const answer = await serviceApi.login.autoLogin({ accessToken })
  const saved = clientSession.getUnLoginUser()
  // somebody may have signed in meanwhile
  if (isTurnedAway(answer) && saved?.token === accessToken)
    await clientSession.setLogonUser({ ...saved, isRefused: true })
  return answer
}

/** What the service says to a member who stayed signed in. Refused, he goes on at the login page. */
export type Admission = 'admitted' | 'refused' | 'unreachable'

/**
 * Signs a member in with the token of the last time, while his main view is on show already. `isWanted` tells whether
 * he is still there when the service has answered.
 */
export async function signInAgain(accessToken: string, isWanted: () => boolean): Promise<Admission> {
  const answer = await askWithToken(accessToken)
  if (isUnreachable(answer)) return 'unreachable'
  if (!isWanted() || !isUnconditional(answer)) return 'refused'
  try {
    await adoptMember(answer, savedDisplaySet())
    reportSignIn()
    return 'admitted'
  } catch (error) {
    logger.error({ message: '自动登录失败', extra: { error } })
    return 'refused'
  }
}
