import type { Channel, Commands } from '#runtime/browser/connection'
import type { Cookie, CookieJar } from '#runtime/types'

type BrowserCookie = Commands['Storage.getCookies']['returnType']['cookies'][number]
type NewCookie = Parameters<CookieJar['set']>[0]

const toCookie = (cookie: BrowserCookie): Cookie => {
  const { name, value, domain, path, secure, httpOnly, sameSite, session, expires } = cookie
  return { name, value, domain, path, secure, httpOnly, sameSite, ...(session ? {} : { expires }) }
}

/** Nobody reads along on the way to this computer itself, so browsers send it their secure cookies too. */
const isPrivateWay = ({ protocol, hostname }: URL) =>
  protocol === 'https:' || /^(localhost|127(\.\d+){3}|\[::1\])$/.test(hostname)

/** Whether a request to the address carries the cookie. */
export function isSent({ domain, path, secure }: Cookie, url: URL) {
  const hosts = domain.startsWith('.')
    ? url.hostname === domain.slice(1) || url.hostname.endsWith(domain)
    : url.hostname === domain
  const below = path.endsWith('/') ? path : `${path}/`
  return hosts && (url.pathname === path || url.pathname.startsWith(below)) && (!secure || isPrivateWay(url))
}

/**
 * The own pages' cookies. The browser keeps an installed app apart from the cookies of everything else, and sends
 * none from there; so they lie in its common jar, which pictures and downloads use too.
 */
export class OwnCookies implements CookieJar {
  constructor(private readonly browser: Channel) {}

  async list(url?: string) {
    const { cookies } = await this.browser.send('Storage.getCookies')
    const all = cookies.map(toCookie)
    return url === undefined ? all : all.filter(cookie => isSent(cookie, new URL(url)))
  }

  async set(cookie: NewCookie) {
    await this.browser.send('Storage.setCookies', { cookies: [cookie] })
  }

  /** By one that has run out: there is no other way. */
  async remove({ name, url, domain, path }: Parameters<CookieJar['remove']>[0]) {
    const gone = (await this.list(url)).filter(
      cookie =>
        cookie.name === name && (!domain || cookie.domain === domain) && (!path || cookie.path === path),
    )
    const cookies = gone.map(cookie => ({ ...cookie, value: '', expires: 1 }))
    if (cookies.length) await this.browser.send('Storage.setCookies', { cookies })
  }

  async clear() {
    await this.browser.send('Storage.clearCookies', {})
  }
}

/** Those of web pages: the browser reaches them through a page of the partition alone. */
export class PartitionCookies implements CookieJar {
  constructor(private readonly access: () => Promise<Channel>) {}

  async list(url?: string) {
    const channel = await this.access()
    const { cookies } = await (url
      ? channel.send('Network.getCookies', { urls: [url] })
      : channel.send('Network.getAllCookies'))
    return cookies.map(toCookie)
  }

  async set(cookie: NewCookie) {
    const { success } = await (await this.access()).send('Network.setCookie', cookie)
    if (!success) throw new Error(`the browser refuses the cookie ${cookie.name}`)
  }

  async remove(cookie: Parameters<CookieJar['remove']>[0]) {
    await (await this.access()).send('Network.deleteCookies', cookie)
  }

  async clear() {
    const channel = await this.access()
    const { cookies } = await channel.send('Network.getAllCookies')
    await Promise.all(
      cookies.map(({ name, domain, path }) => channel.send('Network.deleteCookies', { name, domain, path })),
    )
  }
}
