import { accessSync, chmodSync, constants, mkdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { errorText } from '#constant/errorText'
import { findInstallation } from '#main/installation'
import { createLoggers } from '#main/logs/loggers'
import { catchUnhandled } from '#main/logs/sources'
import { isAccelerationOff, turnAccelerationOff } from '#main/settings/acceleration'
import { clearCaches } from '#main/settings/clearCaches'
import { environmentFiles, loadEnvironment } from '#main/settings/environment'
import { readStartOptions } from '#main/startOptions'
import type { Shell } from '#main/types'
import { type LaunchedBrowser, launchBrowser } from '#runtime/browser/launch'
import { isReleased } from '#runtime/browser/process'
import { callRunning, takeProfile } from '#runtime/desktop/singleInstance'

/** Messages and log-ins lie there: they are nobody else's, also where the folder was there before. */
function ownFolder(profile: string) {
  try {
    mkdirSync(profile, { recursive: true, mode: 0o700 })
    accessSync(profile, constants.W_OK)
  } catch (cause) {
    throw new Error(`the client needs a folder of your own for its data (--profile): ${errorText(cause)}`, {
      cause,
    })
  }
  const { uid, mode } = statSync(profile)
  const isShared = (mode & 0o1000) !== 0
  if (uid === process.getuid?.() && mode & 0o077 && !isShared) chmodSync(profile, 0o700)
}

const alreadyOpen = 'Korvane主窗口已激活，关闭当前实例'

/** Brings the window back of a client that runs with the profile. Answers whether there is one. */
export async function callRunningClient(): Promise<boolean> {
  const { profile } = readStartOptions(findInstallation())
  const isRunning = await callRunning(profile, { argv: process.argv, cwd: process.cwd() }).catch(() => false)
  if (isRunning) process.stdout.write(`${alreadyOpen}\n`)
  return isRunning
}

/**
 * The client's first steps. The browser is slow to start, so only what has to come before it is imported here; the
 * rest of the shell is loaded while it starts. `startService` starts a local service beside it and answers its address.
 */
export async function launch(startService?: () => Promise<string>) {
  const installation = findInstallation()
  const { root, version, buildVersion } = installation
  const { profile, headless, debugPort, service, pages, useWebrtc } = readStartOptions(installation)
  const logPath = join(profile, 'log')

  let browser: LaunchedBrowser | undefined
  let freeProfile: (() => Promise<void>) | undefined
  let shell: Shell | undefined
  const loggers = createLoggers(logPath, () => shell?.ctx.logLevel ?? 2)
  const { logger } = loggers
  catchUnhandled(loggers, () => shell?.ctx.statistics)

  /** Left alone amid an installation, the browser would keep the profile for half a minute. */
  function breakOff() {
    browser?.kill()
    process.exit()
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.once(signal, () => (shell ? shell.quit() : breakOff()))
  }

  /** Other starts of the client may come before this one is ready. */
  let tellReady = (_callAgain: (lastArgument?: string) => void) => {}
  const ready = new Promise<(lastArgument?: string) => void>(done => (tellReady = done))

  try {
    ownFolder(profile)
    const localService = startService?.()
    freeProfile = await takeProfile(
      profile,
      { argv: process.argv, cwd: process.cwd() },
      ({ argv }) => void ready.then(callAgain => callAgain(argv.at(-1))),
    )
    if (!freeProfile) {
      logger.info(alreadyOpen)
      process.stdout.write(`${alreadyOpen}\n`)
      process.exit()
    }
    loadEnvironment(environmentFiles(installation, profile), installation, logPath)
    if (await isReleased(profile)) await clearCaches(profile, `${version}-${buildVersion}`, logger)
    browser = await launchBrowser({
      profile,
      headless,
      debugPort,
      pages,
      icon: join(root, 'assets/app_imgs/icon.png'),
      filmsScreen: useWebrtc,
      withoutAcceleration: isAccelerationOff(profile),
      chromium: process.env.KORVANE_CHROMIUM,
    })
    const { openClient, startShell } = await import('#main/start')
    const parts = { installation, logPath, loggers, freeProfile }
    // an installed client is told of none, but the user may have named his company's
    const ownServer = process.env.KORVANE_DOMAIN ?? ''
    shell = await startShell(browser, localService ?? (service || ownServer), parts)
    await openClient(shell, profile, tellReady)
  } catch (error) {
    // Without a window nobody could end it, and it would keep the profile from the next start.
    if (shell?.isEnding) return
    process.stderr.write(`${errorText(error)}\n`)
    logger.fatal('启动失败', error)
    // Else every start would end like this one.
    if (browser?.connection.closed && (await browser.exited).byGraphics) turnAccelerationOff(profile)
    // it ends on purpose, and nobody is told that it has crashed
    void shell?.runtime.stop()
    browser?.kill()
    await browser?.exited
    // another start may fare better meanwhile
    await freeProfile?.()
    const { tellStartFailure } = await import('#main/startFailure')
    await tellStartFailure(error, { profile, headless }).catch((cause: unknown) =>
      logger.error('无法提示启动失败', cause),
    )
    process.exit(1)
  }
}
