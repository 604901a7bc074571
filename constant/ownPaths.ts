import { type ServicePlaces, webOrigin } from './serviceOrigins'

/** First names of all requests that the client makes: below them the service itself does something. */
const ownNames = /\/((sorrel|ombra|rzk)-|sysadmin\/)/

/** Many servers see through signs that are written as numbers, some more than once, and none ten times. */
export function readSigns(text: string, most = 10): string {
  const toSign = (_: string, code: string) => String.fromCharCode(parseInt(code, 16))
  const read = text.replace(/%(?:25)*(?:u00)?([2-7][\da-f])/gi, toSign)
  return read === text || !most ? text : readSigns(read, most - 1)
}

/** The names in a path, whatever stands between them. */
export const namesIn = (path: string) => `/${readSigns(path).toLowerCase()}/`.replace(/[^\w.-]+/g, '/')

type Places = Pick<ServicePlaces, 'settings' | 'apiDomains'>

/** What data centres put in the place of the names. */
function centresOf({ domain, multidata }: Places['apiDomains']) {
  return [
    { codes: domain?.domainCode, urls: [domain?.domainUrl] },
    { codes: multidata?.multidataCode, urls: Object.values(multidata?.multidataUrl ?? {}) },
  ].map(({ codes, urls }) => ({ codes: Object.values(codes ?? {}), origins: urls.map(webOrigin) }))
}

/** Whether the path holds a name below which the service itself does something. */
export function hasOwnName({ settings, apiDomains }: Places, { pathname }: URL): boolean {
  const names = namesIn(pathname)
  const codes = centresOf(apiDomains).flatMap(centre => centre.codes)
  const chosen = [...codes, ...Object.values(settings.servicePaths)].filter(Boolean)
  return ownNames.test(names) || chosen.some(path => names.includes(namesIn(path)))
}

/** Whether the service itself does something there, and none of the company's applications. */
export const isOwnPath = (places: Places, url: URL): boolean =>
  // where a data centre has nothing in the place of a name, no path tells what it is
  centresOf(places.apiDomains).some(
    ({ codes, origins }) => codes.includes('default-code') && origins.includes(url.origin),
  ) || hasOwnName(places, url)
