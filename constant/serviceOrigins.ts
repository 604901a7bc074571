import type { ApiDomains, AppDomains } from './records'
import { type DeploymentSettings, type StageSettings, stageSettings } from './deploymentSettings'

/** What tells where the service is now. */
export interface ServicePlaces {
  settings: DeploymentSettings
  stage: string
  /** The server that the user has set. */
  ownServer?: string
  /** Where the service has moved since. */
  appDomains: Partial<AppDomains>
  apiDomains: ApiDomains
  /** As the application service has named them, on those hosts and others. */
  applicationPages?: ReadonlySet<string>
  /** With which the client itself has signed the user in to web pages. */
  signInTokens?: ReadonlySet<string>
}

/** Scheme, host and port of a web address; nothing for any other text. */
export function webOrigin(address: unknown): string | undefined {
  if (typeof address !== 'string' || !URL.canParse(address)) return undefined
  const { protocol, origin } = new URL(address)
  return /^https?:$/.test(protocol) ? origin : undefined
}

/** Below these anybody gets a name of his own, as in "firm.com.cn". */
const sharedEnding = /\.(com|net|org|gov|edu|ac|co)\.[a-z]{2}$/

function siteOf(hostname: string) {
  if (/^[\d.]+$|:/.test(hostname)) return hostname
  return hostname
    .split('.')
    .slice(sharedEnding.test(hostname) ? -3 : -2)
    .join('.')
}

/** Browsers take such hosts for one site, and let each of them ask the other with the user's cookies. */
export const isSameSite = (one: string, other: string): boolean => siteOf(one) === siteOf(other)

const loopback = ['localhost', '127.0.0.1', '[::1]']

/** The same for addresses of this very computer. */
export function loopbackOrigin(address: unknown): string | undefined {
  const origin = webOrigin(address)
  return origin && loopback.includes(new URL(origin).hostname) ? origin : undefined
}

const originsOf = (addresses: readonly unknown[]) =>
  new Set(addresses.map(webOrigin).filter(origin => origin !== undefined))

const namedBy = ({ jira, ...stage }: StageSettings) => [...Object.values(stage), jira?.host]

/** Where the service itself has its pages, and answers. */
const portals = ({ settings, stage, ownServer, appDomains, apiDomains }: ServicePlaces) => [
  stageSettings(settings, stage).dovHost,
  ownServer,
  appDomains.dovHost,
  apiDomains.domain?.domainUrl,
  ...Object.values(apiDomains.multidata?.multidataUrl ?? {}),
]

const homes = (places: ServicePlaces) => [
  ...portals(places),
  places.settings.skillHost,
  ...places.settings.trustedOrigins,
]

/**
 * Whose pages are the service's own, and may have the user's tokens and files. Not the stores of files, where anybody's
 * page may lie.
 */
export const pageOrigins = (places: ServicePlaces): Set<string> => originsOf(homes(places))

/** Whether nothing but web applications lies there. */
export const isOfApplications = (places: ServicePlaces, origin: string): boolean =>
  pageOrigins(places).has(origin) && !originsOf(portals(places)).has(origin)

const underBase = (address: string, base: unknown) => {
  const start = webOrigin(base) && new URL(String(base)).href.replace(/\/$/, '')
  return start && address.startsWith(`${start}/`) ? address.slice(start.length) : undefined
}

/** The path of an address of the service: a data centre may lie below a path of its own. */
export const pathWithin = (places: ServicePlaces, { origin, pathname }: URL): string =>
  portals(places)
    .map(base => underBase(origin + pathname, base))
    .find(path => path !== undefined && path !== pathname) ?? pathname

/** The client's own web apps from the disk. The runtime shows them under such addresses; the browser refuses others there. */
const isPackage = ({ protocol, hostname, port }: URL) =>
  protocol === 'file:' || (protocol === 'http:' && hostname.endsWith('.localhost') && port === '9')

/** Whether a web page is one of the service or of the client itself. */
export const isOwnPage = (places: ServicePlaces, address: string): boolean =>
  URL.canParse(address) && (isPackage(new URL(address)) || pageOrigins(places).has(webOrigin(address) ?? ''))

/**
 * Where requests may carry the user's session. Exactly there: under another name of the company's domain, or at another
 * port, anybody may listen.
 */
export function serviceOrigins(places: ServicePlaces): Set<string> {
  const { settings, stage, appDomains } = places
  const { production, global } = settings.stages
  const chosen = stageSettings(settings, stage)
  return originsOf([
    ...homes(places),
    ...settings.serviceHosts,
    ...namedBy(chosen),
    // the data centre abroad is a variant of production
    ...(chosen === production ? namedBy(global) : []),
    ...Object.values(appDomains),
  ])
}
