/*
 * Builds the HTTP client through which the IM code sends its requests, and one shared instance of
 * it. `request` is the way in for every verb: it checks the token, lets `exchange` prepare and
 * send, and turns a missing answer or a status from 400 up into a ServiceError. The token and the
 * expiry hook live in the closure and are read at each request. So `setToken` has to come before
 * anything is sent, and `init` before a reply is handed over.
 */
import { errorText } from '#constant/errorText'
import { throttleCall } from '#common/calls'
import { type Clock, systemClock } from '#common/clock'
import { type Logger, logger } from '#common/logger'
import { isServiceAddress, resolveServiceUrl } from '#http/domains'
import { httpStatusMessages, unknownFailure } from '#http/failure'
import { dispatch, parseBody } from '#http/plainHttp'
import { ContentTypes, contentTypeHeader } from '#http/requestBody'
import { RequestHeaders } from '#http/requestHeaders'
import { ServiceError } from '#http/serviceError'
import { type TenantSessions, tenantSessionCache } from '#http/tenantSession'
import { type Answer, type Transport, TransportFailure, send } from '#http/transport'
import type { HttpIM, IMRequestOptions } from '../types'

/**
 * Compared in upper case, so `request` takes 'get' as well as 'GET'.
 */
const methods = ['GET', 'POST', 'HEAD', 'DELETE', 'PUT']

/** However many requests are refused for their token, a new one is asked for once in this time. */
const EXPIRY_PAUSE = 10_000

interface Outside {
  transport: Transport
  sessions: Pick<TenantSessions, 'attach'>
  clock: Clock
  logger: Logger
}

/** An address as it may stand in a log. */
const withoutSecrets = (text: string) =>
  text.replace(/([?&](?:token|accessToken|sessionId)=)[^&#\s]*/gi, '$1')

/**
 * The HTTP client of the IM services. Unlike the page's main client it sends the IM token and no cookies, and
 * answers with the bare reply body. It rejects with an error object.
 */
export function createHttpIM({ transport, sessions, clock, logger: log }: Outside) {
  let token = ''
  let onTokenExpired: (() => void) | undefined
  // The hook is looked up at each call, so one that `init` sets later is found.
  const reportExpiry = throttleCall(() => onTokenExpired?.(), EXPIRY_PAUSE, clock)

  // Whatever is thrown in here, even for an unsupported method, passes through `noAnswer` and
  // reaches the caller as a ServiceError.
  async function exchange(method: string, address: string, body: unknown, options: IMRequestOptions) {
    if (!methods.includes(method.toUpperCase())) {
      throw new Error(`utils-httpIM ${withoutSecrets(address)} 暂未支持 ${method}`)
    }
    // The caller's headers come second and replace defaults of the same name.
    const headers = new RequestHeaders(
      { [contentTypeHeader]: ContentTypes.JSON, authorization: token || undefined, isAjax: 1 },
      options.headers,
    )
    // Read before the address is resolved, because the tenant decides which data centre is asked.
    const tenantId = headers.get('tenantId')
    const url = options.option?.multiple
      ? resolveServiceUrl(address, tenantId ? String(tenantId) : undefined)
      : address
    // Has to be awaited before `dispatch`, since it works on the very headers that are about to be
    // sent.
    if (isServiceAddress(url)) await sessions.attach(headers)
    const settings = { params: options.params, withoutCookies: true }
    return dispatch(transport, { method: method.toUpperCase(), url, headers, body, settings })
  }

  function noAnswer(cause: unknown, method: string, address: string): ServiceError {
    const reason = errorText(cause)
    // 'ERR_REQUEST' marks what failed outside the transport, such as an unsupported method.
    const code = cause instanceof TransportFailure ? cause.code : 'ERR_REQUEST'
    const url = withoutSecrets(address)
    log.error({ message: '没有返回内容', extra: { url, code, message: reason } })
    // The log keeps the raw reason, while the error carries its translation where the table has
    // one, as for 'Network Error'.
    return new ServiceError({ code, message: httpStatusMessages[reason] ?? reason, request: { url, method } })
  }

  function badStatus({ status, body }: Answer, method: string, address: string): ServiceError {
    // A status without an entry, such as 418, gets the general message followed by "(418)".
    const message = httpStatusMessages[status] ?? `${unknownFailure()}(${status})`
    const url = withoutSecrets(address)
    log.error({ message: '网络异常', extra: { status, message, url } })
    if (status === 401) reportExpiry()
    const response = { status, data: parseBody(body) }
    return new ServiceError({ code: status, message, response, request: { url, method } })
  }

  /** Nobody is logged in yet: for whoever asks there is no network. What is needed is asked for after the login. */
  function tooEarly(method: string, address: string): ServiceError {
    const request = { url: withoutSecrets(address), method }
    return new ServiceError({
      code: 'ERR_NETWORK',
      message: httpStatusMessages['Network Error'] ?? '',
      request,
    })
  }

  async function request(method: string, address: string, body?: unknown, options: IMRequestOptions = {}) {
    if (!token) throw tooEarly(method, address)
    // The catch covers the exchange alone. Around the lines below as well, it would report a bad
    // status as a missing answer.
    const answer = await exchange(method, address, body, options).catch((cause: unknown) => {
      throw noAnswer(cause, method, address)
    })
    if (answer.status >= 400) throw badStatus(answer, method, address)
    // Checked after the status, so a 503 is reported as a 503 even before `init`.
    if (!onTokenExpired) throw new Error('请调用 httpIM.init(..) 函数进行初始化！')
    // A reply to HEAD has no body, so its headers are the answer.
    return method.toUpperCase() === 'HEAD' ? answer.headers : parseBody(answer.body)
  }

  const withoutBody = (method: string) => (address: string, options?: IMRequestOptions) =>
    request(method, address, undefined, options)
  const withBody = (method: string) => (address: string, body?: unknown, options?: IMRequestOptions) =>
    request(method, address, body, options)

  return {
    request,
    get: withoutBody('GET') as HttpIM['get'],
    delete: withoutBody('DELETE') as HttpIM['delete'],
    head: withoutBody('HEAD') as HttpIM['head'],
    post: withBody('POST') as HttpIM['post'],
    put: withBody('PUT') as HttpIM['put'],
    init(hooks: Parameters<HttpIM['init']>[0]) {
      // A later call replaces the hook, and the pause between two reports goes on unchanged.
      onTokenExpired = hooks.onTokenExpired
    },
    /** Every later request carries it. */
    setToken(value: string) {
      // A request already under way keeps the token that its headers were built with.
      token = value
    },
  } satisfies HttpIM & Record<string, unknown>
}

export const httpIM = createHttpIM({
  transport: send,
  sessions: tenantSessionCache,
  clock: systemClock,
  logger,
})
