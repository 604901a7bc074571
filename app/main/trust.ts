import { readFileSync } from 'node:fs'
import tls from 'node:tls'

/** Where the distributions of Linux keep all that the computer trusts. */
const lists = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
  '/etc/ssl/cert.pem',
]

/** Node 20 lacks it. */
const { getCACertificates } = tls as { getCACertificates?: (type: 'system') => string[] }

function read(file: string) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

function systemCertificates() {
  // one file is read far sooner than Node gathers the same from a folder of hundreds
  const list = process.platform === 'linux' && lists.map(read).find(text => text)
  return list ? [list] : (getCACertificates?.('system') ?? [])
}

let known: tls.SecureContext | undefined

/** The browser trusts what the computer trusts, as the authority of a company. Node by itself knows its own list alone. */
export function computersTrust(): tls.SecureContext {
  if (known) return known
  const named = read(process.env.NODE_EXTRA_CA_CERTS ?? '')
  const ca = [...tls.rootCertificates, ...systemCertificates(), named].filter(text => text)
  return (known = tls.createSecureContext({ ca }))
}
