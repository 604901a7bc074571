import { clientSession } from '#common/clientSession'
import { logger } from '#common/logger'
import { type DisplaySet } from '#common/userInfo'
import { type ServiceError, serviceApi } from '#http'
import { type LoginReply } from '#http/loginRecords'
import { adoptMember, reportSignIn } from './completeSignIn'
import { isUnconditional } from './outcome'

let openAnswer: LoginReply | ServiceError | undefined

/** What the service said to a member whom it did not simply let in again. The login page goes on from there. */
export function takeOpenAnswer() {
  const answer = openAnswer
  openAnswer = undefined
  return answer
}

/** How the user signed in the last time. */
export function savedDisplaySet(): DisplaySet {
  const { isAutoLogin, showVerificationCode, usernameMobileModel, currentPage } =
    clientSession.getLogonUser() ?? {}
  return { isAutoLogin, showVerificationCode, usernameMobileModel, currentPage }
}

/**
 * Signs a member in with the token of the last time, while his main view is on show already. `isWanted` tells whether
 * he is still there when the service has answered.
 */
export async function signInAgain(accessToken: string, isWanted: () => boolean): Promise<boolean> {
  const answer = await serviceApi.login.autoLogin({ accessToken })
  if (!isWanted()) return false
  if (isUnconditional(answer)) {
    try {
      await adoptMember(answer, savedDisplaySet())
      reportSignIn()
      return true
    } catch (error) {
      logger.error({ message: '自动登录失败', extra: { error } })
    }
  }
  openAnswer = answer
  return false
}
