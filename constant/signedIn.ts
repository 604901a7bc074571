import { type ServicePlaces, pathWithin, serviceOrigins, webOrigin } from './serviceOrigins'
import { mostSteps, takesSession, valuesIn } from './sessionPaths'

/** First names of all requests that the client makes: below them the service itself does something. */
const ownNames = /\/((sorrel|ombra|rzk)-|sysadmin\/)/

/** Many servers see through signs that are written as numbers, some more than once, and none ten times. */
function readSigns(text: string, most = 10): string {
  const toSign = (_: string, code: string) => String.fromCharCode(parseInt(code, 16))
  const read = text.replace(/%(?:25)*(?:u00)?([2-7][\da-f])/gi, toSign)
  return read === text || !most ? text : readSigns(read, most - 1)
}

/** The names in a path, whatever stands between them. */
const namesIn = (path: string) => `/${readSigns(path).toLowerCase()}/`.replace(/[^\w.-]+/g, '/')

/** Whether the service itself does something there, and none of the company's applications. */
export function isOwnPath(
  { settings, apiDomains }: Pick<ServicePlaces, 'settings' | 'apiDomains'>,
  { origin, pathname }: URL,
): boolean {
  const { domain, multidata } = apiDomains
  // what data centres put in the place of the names, or nothing: then no path there tells what it is
  const centres = [
    { codes: domain?.domainCode, urls: [domain?.domainUrl] },
    { codes: multidata?.multidataCode, urls: Object.values(multidata?.multidataUrl ?? {}) },
  ].map(({ codes, urls }) => ({ codes: Object.values(codes ?? {}), origins: urls.map(webOrigin) }))
  if (centres.some(({ codes, origins }) => codes.includes('default-code') && origins.includes(origin)))
    return true
  const names = namesIn(pathname)
  const chosen = [...centres.flatMap(({ codes }) => codes), ...Object.values(settings.servicePaths)].filter(
    Boolean,
  )
  return ownNames.test(names) || chosen.some(path => names.includes(namesIn(path)))
}

/**
 * Where an address leads on that signs its visitor in by a token. Unless the client has asked for it, the token may be
 * anybody's, and the user would go on as that member.
 */
export function behindForeignSignIn(
  places: ServicePlaces,
  address: string,
  steps = mostSteps,
): string | undefined {
  const { origin, pathname, searchParams } = new URL(address)
  if (!/\/(login\/pc\/forward|cas\/login)\//.test(namesIn(pathname))) return undefined
  if (!steps) return `${origin}/`
  const isForeign = [...searchParams].some(
    ([name, token]) => token && /^(vltTempToken|token)$/i.test(name) && !places.signInTokens?.has(token),
  )
  const named = URL.parse(searchParams.get('service') ?? '', origin)?.href
  const further = webOrigin(named) && named ? named : `${origin}/`
  return behindForeignSignIn(places, further, steps - 1) ?? (isForeign ? further : undefined)
}

const forward = /^\/([\w-]+\/)?login\/pc\/forward$/

/**
 * Whether the user's cookies go along to an address of the service, whoever leads him there. Every application is
 * signed in as in any browser; only what the service itself does below its own paths is never done for a link that
 * somebody else has written.
 */
export function isSignedIn(
  places: ServicePlaces,
  address: string,
  method = 'GET',
  steps = mostSteps,
): boolean {
  if (!steps) return false
  const url = new URL(address)
  if (isOwnPath(places, url) && !forward.test(pathWithin(places, url))) {
    return method === 'GET' && (['page', 'file'] as const).some(use => takesSession(places, address, use))
  }
  // a log-in vouches for the user where it sends him on
  const isLogin = /\/(login|cas)\//.test(namesIn(url.pathname))
  const further = valuesIn(url)
    .map(value => readSigns(value))
    .filter(value => isLogin && /^\s*(https?:|[\\/])/i.test(value))
    .map(value => URL.parse(value, url.origin)?.href)
  return further.every(
    next =>
      !next ||
      !serviceOrigins(places).has(webOrigin(next) ?? '') ||
      isSignedIn(places, next, 'GET', steps - 1),
  )
}
