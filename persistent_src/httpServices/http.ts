import { withoutQuery } from './address'
import { letIn } from './admission'
import { absolute, resolveServiceUrl } from './domains'
import { badStatus, logFailure, noAnswer } from './failure'
import { currentHooks, reportTokenExpired } from './hooks'
import { type FullResponse, type PlainSettings, dispatch, isWithSession, parseBody } from './plainHttp'
import { isMarkup, readReply } from './reply'
import { type RequestHeaders, serviceHeaders } from './requestHeaders'
import { type FailedRequest, ServiceError, isError } from './serviceError'
import { type TenantSessions, tenantSessionCache } from './tenantSession'
import { type Answer, type Transport, TransportFailure, send } from './transport'

export interface RequestSettings extends PlainSettings {
  option?: {
    /** The address is used as it is: no data centre is looked up. */
    notMultiple?: boolean
    /** Resolves with status, headers and body instead of the reply's data. */
    fullData?: boolean
  }
}

function targetOf(address: string, headers: RequestHeaders, notMultiple: boolean) {
  if (!notMultiple) return resolveServiceUrl(address, String(headers.get('tenantId') ?? '') || undefined)
  return absolute(address)
}

/**
 * The page's main client. It finds the data centre, adds the headers of every request, takes the reply's
 * envelope off and reports expired sessions. A refusal resolves with an error object; a request without a
 * usable answer rejects with one.
 */
export function createHttp(transport: Transport, sessions: TenantSessions) {
  async function exchange(method: string, address: string, body: unknown, settings: RequestSettings) {
    const headers = serviceHeaders(settings.headers)
    const notMultiple = String(headers.take('notMultiple') ?? settings.option?.notMultiple) === 'true'
    const url = targetOf(address, headers, notMultiple)
    if (isWithSession(url, settings)) await sessions.attach(headers)
    return dispatch(transport, { method, url, headers, body, settings })
  }

  function read(answer: Answer, settings: RequestSettings, request: FailedRequest) {
    /** Whoever has named an address could say there that the session is over. */
    const reportExpired = (data: unknown) =>
      settings.foreign || reportTokenExpired({ data, url: request.url })
    const data = parseBody(answer.body, settings.responseType)
    if (answer.status === 401) reportExpired(data)
    if (answer.status >= 400) throw badStatus({ ...answer, body: data }, request)
    if (request.method === 'HEAD') return answer.headers
    if (settings.option?.fullData) return { status: answer.status, headers: answer.headers, data }
    if (isMarkup(data)) throw new TransportFailure('ERR_NETWORK', 'Network Error')

    const { result, expired } = readReply(data, answer.status, request)
    if (expired) reportExpired(data)
    if (isError(result)) logFailure(result)
    return result
  }

  async function request(method: string, address: string, body: unknown, settings: RequestSettings = {}) {
    const failed = { url: withoutQuery(address), method }
    if (!currentHooks()) {
      throw new ServiceError({
        code: 'NOT_READY',
        message: '请调用 init(..) 函数进行初始化！',
        request: failed,
      })
    }
    try {
      // the portal itself is asked before anybody is signed in, too
      if (!settings.option?.notMultiple) await letIn(address)
      return read(await exchange(method, address, body, settings), settings, failed)
    } catch (cause) {
      const error = noAnswer(cause, failed)
      logFailure(error)
      currentHooks()?.onError?.(error)
      throw error
    }
  }

  return {
    get: <Data = unknown>(url: string, settings?: RequestSettings) =>
      request('GET', url, undefined, settings) as Promise<Data | ServiceError>,
    head: (url: string, settings?: RequestSettings) =>
      request('HEAD', url, undefined, settings) as Promise<FullResponse['headers']>,
    delete: <Data = unknown>(url: string, settings?: RequestSettings) =>
      request('DELETE', url, undefined, settings) as Promise<Data | ServiceError>,
    post: <Data = unknown>(url: string, body?: unknown, settings?: RequestSettings) =>
      request('POST', url, body, settings) as Promise<Data | ServiceError>,
    put: <Data = unknown>(url: string, body?: unknown, settings?: RequestSettings) =>
      request('PUT', url, body, settings) as Promise<Data | ServiceError>,
    isError,
  }
}

export type HttpClient = ReturnType<typeof createHttp>

export const http = createHttp(send, tenantSessionCache)
