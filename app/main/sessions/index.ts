import { BrowserType, kindOf } from '#constant/browserKinds'
import { createCookieSender } from '#main/sessions/cookies'
import { createDownloads } from '#main/sessions/downloads'
import { createPermissions } from '#main/sessions/permissions'
import { createRedownloads } from '#main/sessions/redownload'
import type { Sessions, Shell } from '#main/types'
import type { Page, Session } from '#runtime/types'

/** What the client watches in each page and its session from the start. */
export function createSessions(
  shell: Pick<
    Shell,
    | 'runtime'
    | 'ctx'
    | 'deployment'
    | 'configuration'
    | 'getLang'
    | 'bus'
    | 'windowManager'
    | 'viewManager'
    | 'loggers'
  >,
): Sessions {
  const redownloads = createRedownloads()
  const mayHave = createPermissions(shell)
  const downloads = createDownloads(shell, redownloads)
  const prepared = new WeakSet<Session>()

  const prepare = (session: Session) => {
    if (prepared.has(session)) return
    prepared.add(session)
    session.on('download', download => downloads.take(download))
    session.onPermission(mayHave)
  }

  /** Own pages never open windows nor leave the client: they are told and decide themselves. */
  const watchPage = (page: Page, staysInside: boolean) => {
    prepare(page.session)
    page.on('guest', guest => prepare(guest.session))
    if (page.kind !== 'own') return
    const tell = (url: string, referrer: string) =>
      shell.bus.emitToPage('new-window', { url, referrer }, page)
    page.on('openRequested', ({ url, referrer }) => tell(url, referrer))
    if (staysInside) page.on('leaveRefused', url => tell(url, page.url))
  }

  return {
    ...createCookieSender(shell),
    watchWindow: window =>
      watchPage(window.webContents, kindOf(window.browserType) !== BrowserType.WidgetWindow),
    watchView: view => watchPage(view.webContents, true),
    setQuietDownloads: downloads.setQuiet,
    markRedownload: redownloads.mark,
    downloadStates: downloads.states,
  }
}
