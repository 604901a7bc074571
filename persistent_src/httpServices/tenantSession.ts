import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { resolveServiceUrl } from './domains'
import { type PlainHttp, plainHttp } from './plainHttp'
import type { ServiceError } from './serviceError'

type Reply = { code?: unknown; message?: unknown; data?: { a01?: unknown } }

const failure = 'getA01 报错'

/** The session value that a request on behalf of another tenant carries. */
export class TenantSessions {
  readonly #http: PlainHttp
  #values = new Map<string, Promise<string>>()
  readonly #known = new Map<string, string>()
  #owner = ''

  constructor(http: PlainHttp) {
    this.#http = http
  }

  /** The value of a tenant that was asked for before. */
  get(tenantId: string): string | undefined {
    this.#forgetOthers()
    return this.#known.get(tenantId)
  }

  /** Sets `a01` when the headers name a tenant other than the signed-in one. */
  async attach(headers: { get: (name: string) => unknown; set: (name: string, value: string) => void }) {
    const tenantId = String(headers.get('tenantId') ?? '')
    if (tenantId && tenantId !== vuexBridge.getTenantId()) headers.set('a01', await this.#valueOf(tenantId))
  }

  /** Callers of the same moment share one request. A failed one is forgotten. */
  #valueOf(tenantId: string) {
    this.#forgetOthers()
    const values = this.#values
    const value = values.get(tenantId) ?? this.#fetch(tenantId)
    values.set(tenantId, value)
    value.then(
      text => values === this.#values && this.#known.set(tenantId, text),
      () => values.delete(tenantId),
    )
    return value
  }

  async #fetch(tenantId: string) {
    const url = resolveServiceUrl('/sorrel-ec-base/rest/juv_session/info', tenantId)
    const reply = await this.#http.get<Reply>(url, { params: { tenantId } }).then(
      answer => (answer.status === 200 ? answer.data : undefined),
      (error: ServiceError): Reply => ({ code: error.code, message: error.message }),
    )
    const value = reply?.data?.a01
    if (Number(reply?.code) === 200 && value) return String(value)
    logger.error({ message: failure, extra: { result: { code: reply?.code, message: reply?.message } } })
    throw new Error(failure)
  }

  /** The values belong to one sign-in. */
  #forgetOthers() {
    const { member_id, vlt_access_token } = vuexBridge.getLogonUser() ?? {}
    const owner = JSON.stringify([member_id, vlt_access_token])
    if (owner === this.#owner) return
    this.#owner = owner
    this.#values = new Map()
    this.#known.clear()
  }
}

export const tenantSessionCache = new TenantSessions(plainHttp)

/** For clients that keep their headers in a plain record. */
export const attachTenantSession = (headers: Record<string, unknown>) =>
  tenantSessionCache.attach({
    get: name => headers[Object.keys(headers).find(key => key.toLowerCase() === name.toLowerCase()) ?? name],
    set: (name, value) => void (headers[name] = value),
  })
