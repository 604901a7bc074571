export const isWebAddress = (text: string) => /^https?:\/\//i.test(text)

/** Host and path with exactly one slash between them. */
export const joinAddress = (host: string, path: string) =>
  `${host.replace(/\/+$/, '')}/${path.replace(/^\/+/, '')}`

/** Queries carry tokens, so no log and no error names one. */
export const withoutQuery = (address: string) => address.split(/[?#]/, 1)[0] ?? ''

/** Values that are absent are left out; lists and records travel as JSON, as they are signed. */
export function queryText(values: object) {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(values)) {
    if (value === undefined || value === null) continue
    query.append(name, typeof value === 'object' ? JSON.stringify(value) : String(value))
  }
  return query.toString()
}

export function withQuery(address: string, values: object) {
  const query = queryText(values)
  if (!query) return address
  const [start = '', ...fragment] = address.split('#')
  const joint = start.includes('?') ? '&' : '?'
  return [start + joint + query, ...fragment].join('#')
}

const isNumericAddress = (host: string) => /^[\d.]+$|:/.test(host)
/** "com.cn" and its like belong to everybody. */
const isPublicEnding = (domain: string) => /^(com|net|org|gov|edu|co|ac)\.[a-z]{2}$/.test(domain)

/** The domain that a host shares with its neighbours: "example.com" for "portal.example.com". */
export function parentDomain(address: string) {
  const host = URL.canParse(address) ? new URL(address).hostname : ''
  if (isNumericAddress(host)) return host
  const parent = host.slice(host.indexOf('.') + 1)
  return parent.includes('.') && !isPublicEnding(parent) ? parent : host
}
