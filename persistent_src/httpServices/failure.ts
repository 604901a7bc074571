import { errorText } from '#constant/errorText'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { type FailedRequest, ServiceError, isError } from './serviceError'
import { type Answer, TransportFailure } from './transport'

/** What users read, by HTTP status or by the transport's own text. */
export const httpStatusMessages: Readonly<Record<string, string>> = {
  400: '请求参数错误(400)',
  401: '身份认证失效，请重新登录',
  403: '授权失败(403)',
  404: '未找到请求的资源(404)',
  407: '服务代理身份认证不通过(407)',
  408: '服务超时(408)',
  429: '服务限速(429)',
  500: '服务异常(500)',
  501: '服务未找到(501)',
  502: '服务未即时响应(502)',
  503: '服务不可用(503)',
  504: '服务超时(504)',
  'Network Error': '网络异常，请检查网络',
  'timeout of 30000ms exceeded': '网络环境弱，请检查网络',
}

const slowNetwork = 'timeout of 30000ms exceeded'

/** A wait of any length that ran out reads the same. What has no text of its own is for the log alone. */
function userText(key: string | number) {
  const known = httpStatusMessages[/^timeout of \d+ms exceeded$/.test(String(key)) ? slowNetwork : key]
  return known && lang(known)
}

export const unknownFailure = () => lang('操作失败，请稍后重试')

/** The error object of a request that got no answer, or could not be sent. */
export function noAnswer(cause: unknown, request: FailedRequest): ServiceError {
  if (isError(cause)) return cause
  const code = cause instanceof TransportFailure ? cause.code : 'ERR_REQUEST'
  const reason = errorText(cause)
  const text = userText(reason)
  return new ServiceError({ code, message: text ?? reason, text: text ?? unknownFailure(), request })
}

/** The error object of an answer whose HTTP status says that the request failed. */
export function badStatus({ status, body }: Answer, request: FailedRequest): ServiceError {
  return new ServiceError({
    code: status,
    message: userText(status) ?? `${unknownFailure()}(${status})`,
    response: { status, data: body },
    request,
  })
}

/** Answers while the user has not done on the phone what a page waits for. It asks every second. */
export const waitingCodes = { scan: 1031010500013, face: 1031000050098 }

const expected = new Set(['ERR_CANCELED', ...Object.values(waitingCodes).map(String)])

export function logFailure({ code, message, response, request }: ServiceError) {
  const level = expected.has(String(code)) ? 'debug' : 'error'
  logger[level]({
    message: '接口请求异常',
    extra: { url: request.url, status: response.status, code, message },
  })
}
