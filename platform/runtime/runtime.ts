import { CookieFiles } from '#runtime/browser/cookieFiles'
import { type LaunchedBrowser, launchBrowser } from '#runtime/browser/launch'
import { hideFromMenus } from '#runtime/browser/menuEntries'
import { BrowserNotifications } from '#runtime/desktop/browserNotifications'
import type { Core } from '#runtime/core'
import { DevTools } from '#runtime/pages/devTools'
import { Downloads } from '#runtime/downloads/downloads'
import { Drawings } from '#runtime/browser/drawings'
import { Emitter } from '#runtime/emitter'
import { Helper } from '#runtime/browser/helper'
import { createImages } from '#runtime/browser/images'
import { fileAddress } from '#runtime/requests/localFiles'
import { Messages } from '#runtime/messages/messages'
import { takeNotices } from '#runtime/pages/notices'
import { takeReports } from '#runtime/pages/pageReports'
import { connectOpeners, Openers } from '#runtime/pages/openers'
import { Preloads } from '#runtime/pages/preload'
import { Processes } from '#runtime/pages/processes'
import { Requests } from '#runtime/requests/requests'
import { offerSender, senderFiles } from '#runtime/requests/sender'
import { BrowserSession } from '#runtime/requests/session'
import { watchTargets } from '#runtime/pages/targets'
import { startTrace } from '#runtime/browser/trace'
import type { BrowserEnd, Runtime, RuntimeOptions, StartOptions } from '#runtime/types'
import { WebViews } from '#runtime/pages/webViews'
import { ShownWindows } from '#runtime/windows/windows'

/** How long the browser may take to end. One that hangs would keep the profile, and the client open. */
const patience = 10_000

/** Starts the browser without any window, and ends when the first can be made. */
export const startRuntime = async (options: StartOptions) =>
  takeBrowser(await launchBrowser(options), options)

/** The same with a browser that is starting already. */
export async function takeBrowser(launched: LaunchedBrowser, options: RuntimeOptions): Promise<Runtime> {
  const {
    desktop,
    mayReadFile = () => false,
    packageOf = () => undefined,
    packageOrigins = [],
    translate = text => text,
    product,
  } = options
  const { origin, connection } = launched
  const { profile, headless } = launched.options
  const { browser } = connection
  const { userAgent, debugPort } = await launched.ready
  const core = {
    browser,
    origin,
    userAgent: userAgentWith(userAgent, product),
    headless,
    profile,
    desktop,
    mayReadFile,
    packageOf,
    packageOrigins,
    translate,
    messages: new Messages(),
    preloads: new Preloads(options.preloads),
    pages: new Map(),
    helper: new Helper(browser, profile, senderFiles(origin)),
    devTools: new DevTools(browser, headless),
    cookieFiles: new CookieFiles(profile),
  } as unknown as { -readonly [Part in keyof Core]: Core[Part] }
  let lastId = 0
  core.newId = () => ++lastId
  const sessions = new Map<string, BrowserSession>()
  core.session = (partition = '') => {
    const session = sessions.get(partition) ?? new BrowserSession(core, partition)
    sessions.set(partition, session)
    return session
  }
  core.openers = new Openers(core)
  core.requests = new Requests(core)
  core.requests.setServiceOrigins(options.serviceOrigins ?? [])
  core.processes = new Processes(core)
  core.downloads = new Downloads(core)
  core.drawings = new Drawings(core)
  core.webViews = new WebViews(core)
  core.windows = new ShownWindows(core)
  takeReports(core)
  connectOpeners(core)
  takeNotices(core)
  if (desktop.notifications instanceof BrowserNotifications) desktop.notifications.connect(core.helper)
  offerSender(core)

  hideFromMenus(origin, desktop.application.folder('desktop')).catch((error: Error) =>
    process.emitWarning(error),
  )

  watchTargets(connection, target => {
    // The browser may know more of a new page already: a window is a 'page' first, then an 'app'.
    const { type } = target.info
    if (core.helper.take(target) || core.devTools.take(target)) return
    if (type === 'other' || type === 'webview') return core.webViews.take(target)
    if ((type === 'page' || type === 'app') && core.windows.take(target)) return
    if (type === 'shared_worker' || type === 'service_worker')
      return core.requests.service.guardWorker(target)
    target.run(() => {})
  })

  const events = new Emitter<{ browserGone: [BrowserEnd] }>()
  let stops = false
  void launched.exited.then(how => {
    core.cookieFiles.end()
    if (!stops) events.emit('browserGone', how)
    for (const window of core.windows.all()) window.gone()
  })
  return Object.assign(events, {
    desktop,
    origin,
    userAgent: core.userAgent,
    windows: core.windows,
    ipc: core.messages,
    images: createImages(core),
    debugPort,
    session: core.session,
    sessions: () => [...sessions.values()],
    page: (id: number) => core.pages.get(id),
    pages: () => [...core.pages.values()],
    fileAddress: (path: string) => fileAddress(origin, path),
    setServiceOrigins: core.requests.setServiceOrigins.bind(core.requests),
    setProxy: (rules: Parameters<Runtime['setProxy']>[0]) => core.helper.setProxy(rules),
    proxyFor: (url: string) => core.helper.proxyFor(url),
    onProxyLogin: (answer: Parameters<Runtime['onProxyLogin']>[0]) => void (core.helper.loginFor = answer),
    keepsLogins: () => core.requests.logins.areKept,
    processes: () => core.processes.all(),
    trace: (file: string) => startTrace(browser, file),
    async stop() {
      stops = true
      core.cookieFiles.end()
      browser.tellBrowser('Browser.close')
      // One that does not listen any more still keeps what pages have stored if it is asked by a signal.
      const late = [
        setTimeout(() => launched.kill('SIGTERM'), patience),
        setTimeout(() => launched.kill(), patience * 1.5),
      ]
      await launched.exited
      late.forEach(clearTimeout)
    },
  })
}

/** The client's own product stands where web pages look for it, and nothing tells of a missing screen. */
const userAgentWith = (userAgent: string, product: string | undefined) =>
  userAgent.replace('HeadlessChrome/', 'Chrome/').replace('Chrome/', `${product ? `${product} ` : ''}Chrome/`)
