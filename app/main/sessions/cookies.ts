import { BrowserMode } from '#constant/browserKinds'
import { type BrelWindow, type Logger, type Sessions } from '#main/types'
import { type Cookie, type Session } from '#runtime/types'

type CookieSender = Pick<Sessions, 'copyCookies' | 'sendCookiesToBrelWindow' | 'sendCookiesToWebContents'>

/** Takes the log-ins of one session to another. Their values never reach a log. */
export function createCookieSender(getLogger: () => Logger): CookieSender {
  async function copyCookies(source: Session, target: Session) {
    if (source.partition === target.partition) return
    let cookies: Cookie[]
    try {
      cookies = await source.cookies.list()
    } catch (error) {
      return getLogger().error('获取主窗口 cookies 出错', error)
    }
    const copy = async (cookie: Cookie) => {
      const { name, domain } = cookie
      try {
        await target.cookies.set({ ...cookie, url: `https://${domain.replace(/^\./, '')}` })
      } catch (error) {
        getLogger().warn('同步主窗口 cookie 出错(过期)', { name, domain, error })
      }
    }
    await Promise.all(cookies.map(copy))
  }

  const wantsCookies = (window: BrelWindow) => (window.browserMode & BrowserMode.SyncCookies) !== 0

  return {
    copyCookies,
    async sendCookiesToWebContents(source, target) {
      if (source && !source.closed && !target.closed) await copyCookies(source.session, target.session)
    },
    async sendCookiesToBrelWindow(source, target) {
      if (!source || source === target || !wantsCookies(target)) return
      if (source.isDestroyed() || target.isDestroyed()) return
      await copyCookies(source.webContents.session, target.webContents.session)
    },
  }
}
