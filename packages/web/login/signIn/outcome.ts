import { type ServiceError, isError } from '#http'
import { type LoginReply, noticeOf } from '#http/loginRecords'

/** The service lets the member in. */
export function isAccepted(reply: unknown): reply is LoginReply {
  return !isError(reply) && !!(reply as LoginReply | undefined)?.accessTokenDto?.accessToken
}

/** He need do nothing for it: no device to confirm, no notice to read. */
export const isUnconditional = (reply: LoginReply | ServiceError): reply is LoginReply =>
  isAccepted(reply) && !Number(reply.errorCode ?? 0) && !(reply.sucessExtendFlag && noticeOf(reply))

/** Nobody has answered, or only that he cannot: the same may work later. */
export const isUnreachable = (reply: unknown): boolean =>
  isError(reply) && (reply.response.status ?? 500) >= 500
