import { webOrigin } from '#constant/serviceOrigins'
import { initParam } from './container/initParam'
import { jxEnv } from './environment'

/**
 * Whether the user's token may go there, and code may come from there. The client around the page says who counts as
 * the service; that in turn says where a robot of another company lives.
 */
export function isServiceAddress(address: string): boolean {
  const origin = webOrigin(address)
  const known = [jxEnv.host, initParam.host, ...(jxEnv.settings?.serviceHosts ?? [])]
  return origin !== undefined && known.some(base => webOrigin(base) === origin)
}

/** A path of the service, below one of its hosts. An address that is whole stays so. */
export const atService = (path: string, host = jxEnv.host ?? ''): string =>
  /^https?:/.test(path) ? path : `${host.replace(/\/+$/, '')}/${path.replace(/^\/+/, '')}`
