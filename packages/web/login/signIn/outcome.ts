import { type ServiceError, isError } from '#http'
import { type LoginReply, noticeOf } from '#http/loginRecords'
import { expiryCodes, isMarkup } from '#http/reply'

/** The service lets the member in. */
export function isAccepted(reply: unknown): reply is LoginReply {
  return !isError(reply) && !!(reply as LoginReply | undefined)?.accessTokenDto?.accessToken
}

/** He need do nothing for it: no device to confirm, no notice to read. */
export const isUnconditional = (reply: LoginReply | ServiceError): reply is LoginReply =>
  isAccepted(reply) && !Number(reply.errorCode ?? 0) && !(reply.sucessExtendFlag && noticeOf(reply))

/** Of whoever stands before the service, or of a service that has too much to do. They say nothing of the member. */
const isTrouble = (code: unknown) => {
  const status = Number(code)
  return [404, 407, 408, 429].includes(status) || (status >= 500 && status < 600)
}
const busyWords = /繁忙|频繁|\bbusy\b|too many requests/i

/** Nobody has answered, or only that he cannot now: the same may work later. */
export function isUnreachable(reply: unknown): boolean {
  if (!isError(reply)) return false
  const { status, code, message, data } = reply.response
  // a page is a gateway's, as before a VPN is up: the service itself answers in JSON
  if (status === undefined || isMarkup(data)) return true
  return isTrouble(status) || isTrouble(code) || busyWords.test(message)
}

const lockedAccount = 1031010500004
const expiredToken = 1031010500005
const unknownAccount = 1031010500007
const refusals = new Set([...expiryCodes, lockedAccount, expiredToken, unknownAccount])

/** The service knows the member and his token, or knows them no more. Whatever else it says may be its own trouble. */
export const isTurnedAway = (reply: unknown): boolean =>
  isError(reply) && reply.response.status === 200 && refusals.has(Number(reply.response.code))
