import { isOwnPage, serviceOrigins, webOrigin } from '#constant/serviceOrigins'
import { servicePlaces } from '#main/settings/servicePlaces'
import type { Shell } from '#main/types'

const decoded = (text: string) => {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** The page that a sign-on leads to. */
function pageBehind(address: string, origins: ReadonlySet<string>): string {
  if (!origins.has(webOrigin(address) ?? '')) return address
  const { pathname, searchParams } = new URL(address)
  const target = pathname.includes('/login') && searchParams.get('service')
  return target ? pageBehind(target, origins) : address
}

/** A web page's address as others may see it: whoever opened it as it stands would be signed in as this user. */
export function plainAddress(shell: Pick<Shell, 'ctx' | 'deployment'>, given: string): string {
  const places = servicePlaces(shell)
  const address = pageBehind(given, serviceOrigins(places))
  const isOwn = isOwnPage(places, address)
  const { token, vlt_access_token } = shell.ctx.userInfo ?? {}
  const isSecret = (name: string, value: string) =>
    (isOwn && /token|ticket/i.test(name)) ||
    (value !== '' && [token, vlt_access_token].includes(decoded(value)))
  return address
    .replace(/([?&])([^?&#=]+)=([^&#]*)/g, (pair: string, joint: string, name: string, value: string) =>
      isSecret(name, value) ? joint : pair,
    )
    .replace(/([?&])&+/g, '$1')
    .replace(/[?&](?=#|$)/g, '')
}
