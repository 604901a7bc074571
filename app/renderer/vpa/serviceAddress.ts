import { initParam } from './container/initParam'
import { jxEnv } from './environment'

const hostOf = (address = '') => (URL.canParse(address) ? new URL(address).host : '')

/** Whether the user's token may go there, and code may come from there. */
export function isServiceAddress(address: string): boolean {
  const host = hostOf(address)
  const known = [jxEnv.host, initParam.host, initParam.juvHost, ...(jxEnv.settings?.serviceHosts ?? [])]
  return host !== '' && /^https?:/.test(address) && known.some(base => hostOf(base) === host)
}

/** A path of the service, below one of its hosts. An address that is whole stays so. */
export const atService = (path: string, host = jxEnv.host ?? ''): string =>
  /^https?:/.test(path) ? path : `${host.replace(/\/+$/, '')}/${path.replace(/^\/+/, '')}`
