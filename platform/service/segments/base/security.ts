import type { Routes } from '../../http/routes'

const black = ['phishing.example', 'malware.example']
const white = ['xinghe.example', '127.0.0.1', 'localhost']

const isBelow = (host: string) => (domain: string) => host === domain || host.endsWith(`.${domain}`)

/** How far a link can be trusted. */
function judge(address: string): 'white' | 'black' | 'unknown' {
  if (!URL.canParse(address)) return 'unknown'
  const { hostname } = new URL(address)
  if (black.some(isBelow(hostname))) return 'black'
  return white.some(isBelow(hostname)) ? 'white' : 'unknown'
}

export const securityRoutes: Routes = {
  'POST /security/pc/inspect/url': call => judge(call.text('url')),
}
