import { mkdirSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { refuseInKnownFiles } from '#runtime/browser/cookieFiles'
import { forgetZoom, isolatedAppOrigin, provideApp } from '#runtime/browser/installation'
import { isolatedAppFiles, isolatedAppHosts, permitOwnPages } from '#runtime/browser/isolatedApp'
import { servePages } from '#runtime/browser/pageServer'
import { type BrowserProcess, checkFree, isHeld, readDebugPort, startBrowser } from '#runtime/browser/process'
import { hasRoom } from '#runtime/downloads/diskRoom'
import { RuntimeError } from '#runtime/errors'
import type { LaunchOptions } from '#runtime/types'

export interface LaunchedBrowser extends BrowserProcess {
  readonly options: LaunchOptions
  readonly origin: string
  /** Ends when the first window can be opened. */
  readonly ready: Promise<{ userAgent: string; debugPort: number | undefined }>
}

const pause = 2000
/** A Chromium takes its profile at once; this is for a computer that can hardly breathe. */
const patience = 15

/** A browser without room for its files says nothing and opens no window, for ever. So does one of another kind. */
async function whySilent(options: LaunchOptions, signal: AbortSignal, turn = 1): Promise<never> {
  const { profile, chromium = 'chromium' } = options
  await sleep(pause, undefined, { signal, ref: false })
  if (!hasRoom(profile)) throw new RuntimeError('DiskFull', `the disk of ${profile} is full`)
  if (turn === patience && !isHeld(profile)) {
    throw new RuntimeError('BrowserMissing', `${chromium} does not start as Chromium, Chrome and Edge do`)
  }
  return whySilent(options, signal, turn + 1)
}

/**
 * Ends as soon as the browser's process is there. Its start takes longer than all else that the client does before
 * its first window, so this comes first, and needs little code.
 */
export async function launchBrowser(options: LaunchOptions): Promise<LaunchedBrowser> {
  const { profile, debugPort, pages, icon } = options
  if (debugPort) await checkFree(debugPort)
  mkdirSync(profile, { recursive: true })
  const origin = isolatedAppOrigin(profile)
  const server = await servePages(pages, isolatedAppHosts, isolatedAppFiles(icon))
  await refuseInKnownFiles(profile)
  forgetZoom(profile)
  const started = startBrowser(options, server.port)
  void started.exited.then(() => server.close())

  async function prepare() {
    const { browser } = started.connection
    // All of it waits in the pipe until the browser reads there.
    const [{ userAgent }] = await Promise.all([
      browser.send('Browser.getVersion'),
      permitOwnPages(browser, origin),
      provideApp(browser, origin),
    ])
    return { userAgent, debugPort: debugPort === 0 ? await readDebugPort(profile) : debugPort }
  }
  const isReady = new AbortController()
  const ready = Promise.race([prepare(), whySilent(options, isReady.signal)])
    .finally(() => isReady.abort())
    .catch(started.giveUp)
  // Whoever takes the browser hears of a failure then.
  ready.catch(() => {})
  return { ...started, options, origin, ready }
}
