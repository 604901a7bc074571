import { isWebAddress } from './address'
import { resolveServiceUrl } from './domains'

/** Of the addresses that a record gives, the one that a browser can open. */
export const pickHttpUrl = (first = '', fallback = '') =>
  first && !isWebAddress(first) && fallback ? fallback : first

/** The web address of a link to one of the service's providers. Any other stays as it is. */
export function resolveVudUrl({ tenantId, vudUrl = '' }: { tenantId?: string; vudUrl?: string }): string {
  const [, path, rest] = /^vud:\/\/(.*?)\??(\?providerHost.*)$/.exec(vudUrl) ?? []
  return rest === undefined ? vudUrl : resolveServiceUrl(`${rest}#/vud/${path}`, tenantId)
}
