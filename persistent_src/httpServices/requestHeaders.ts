import { appConfig } from '#common/appConfig'
import { vuexBridge } from '#common/vuexBridge'
import { ContentTypes, contentTypeHeader } from './requestBody'

type HeaderValues = Record<string, unknown>

/** Headers by name without regard to case; the last one of a name wins and keeps its spelling. */
export class RequestHeaders {
  readonly #entries = new Map<string, [name: string, value: unknown]>()

  constructor(...layers: (HeaderValues | undefined)[]) {
    for (const layer of layers) {
      for (const [name, value] of Object.entries(layer ?? {})) this.set(name, value)
    }
  }

  get = (name: string) => this.#entries.get(name.toLowerCase())?.[1]

  set(name: string, value: unknown) {
    if (value === undefined || value === null) return
    this.#entries.set(name.toLowerCase(), [name, value])
  }

  /** Removes a header and gives what it held. */
  take(name: string) {
    const value = this.get(name)
    this.#entries.delete(name.toLowerCase())
    return value
  }

  record = (): Record<string, string> =>
    Object.fromEntries([...this.#entries.values()].map(([name, value]) => [name, String(value)]))
}

/** The caller's headers over those of every request. A space in `qz_id` stands for its tenant. */
export function serviceHeaders(given?: HeaderValues) {
  const headers = new RequestHeaders(
    {
      [contentTypeHeader]: ContentTypes.JSON,
      isAjax: 1,
      tenantId: vuexBridge.getTenantId(),
      vercode: appConfig.version,
    },
    given,
  )
  const space = headers.take('qz_id')
  if (space !== undefined) headers.set('tenantId', vuexBridge.getTenantIdBySpaceId(String(space)))
  return headers
}
