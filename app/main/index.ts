import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { BrowserType, LoadingMode } from '#constant/browserKinds'
import { sendCrashReports } from '#main/diagnostics/crashReports'
import { findInstallation } from '#main/installation'
import { handleSchemeLink, isSchemeLink, schemeOf, showMainWindow } from '#main/links/schemeLinks'
import { createLoggers } from '#main/logs/loggers'
import { catchUnhandled } from '#main/logs/sources'
import { isLinux, isMac } from '#main/platform'
import { isAccelerationOff, turnAccelerationOff } from '#main/settings/acceleration'
import { clearCaches } from '#main/settings/clearCaches'
import { createConfigurations } from '#main/settings/configuration'
import { loadDeployment, stageSettings } from '#main/settings/deployment'
import { environmentFiles, loadEnvironment } from '#main/settings/environment'
import { createShell } from '#main/shell'
import { readStartOptions } from '#main/startOptions'
import { type Shell } from '#main/types'
import { startRuntime } from '#runtime'
import { crashFolder } from '#runtime/browser/storage'
import { openDesktop } from '#runtime/desktop/openDesktop'

const installation = findInstallation()
const { root, version, buildVersion } = installation
const { profile, headless, debugPort, service, pages } = readStartOptions(root)
// Messages and log-ins lie there: they are nobody else's.
mkdirSync(profile, { recursive: true, mode: 0o700 })
const logPath = join(profile, 'log')
/** Without the link that this start was to open. */
const startCommand = [process.execPath, ...process.argv.slice(1).filter(word => !isSchemeLink(word))]

/** Seconds. A browser that ends sooner would only end again. */
const steadyTime = 60

let shell: Shell | undefined
const loggers = createLoggers(logPath, () => shell?.ctx.logLevel ?? 2)
const { logger } = loggers
const desktop = await openDesktop({ profile, headless })
const { application } = desktop

/** Other starts of the client may come before this one is ready. */
let tellReady = (_shell: Shell) => {}
const ready = new Promise<Shell>(done => (tellReady = done))
application.on('secondStart', ({ argv }) => void ready.then(running => callAgain(running, argv.at(-1))))
application.on('openLink', url => void ready.then(running => handleSchemeLink(running, url)))
application.on('activate', () => void ready.then(running => showMainWindow(running)))

async function callAgain(running: Shell, lastArgument: string | undefined) {
  if (running.isEnding) return running.comeBack(isSchemeLink(lastArgument ?? '') ? lastArgument : undefined)
  await handleSchemeLink(running, lastArgument)
  await showMainWindow(running)
}

catchUnhandled(loggers, () => shell?.ctx.statistics)
try {
  if (await application.lock(profile, process.argv)) await start()
  else {
    logger.info('Korvane主窗口已激活，关闭当前实例')
    await desktop.close()
    process.exit()
  }
} catch (error) {
  // Without a window nobody could end it, and it would keep the profile from the next start.
  if (!shell?.isEnding) {
    logger.fatal('启动失败', error)
    process.stderr.write(`${error instanceof Error ? error.message : String(error)}\n`)
    process.exit(1)
  }
}

async function start() {
  loadEnvironment(environmentFiles(installation, profile), installation, logPath)
  await clearCaches(profile, `${version}-${buildVersion}`, logger)
  const preload = (name: string) => join(root, 'dist/preload', `${name}.js`)
  const [runtime, deployment] = await Promise.all([
    startRuntime({
      profile,
      headless,
      debugPort,
      pages,
      desktop,
      icon: join(root, 'assets/app_imgs/icon.png'),
      preloads: {
        own: preload('own'),
        tab: preload('tab'),
        web: preload('web'),
        guest: preload('webview'),
      },
      product: `korvane/${version}`,
      withoutAcceleration: isAccelerationOff(profile),
      chromium: process.env.KORVANE_CHROMIUM,
      mayReadFile: (_path, from) => from.kind === 'own',
    }),
    loadDeployment(service, profile, logger),
  ])
  const made = createShell({
    runtime,
    installation,
    userData: profile,
    logPath,
    loggers,
    configurations: createConfigurations(profile),
    deployment,
    development: pages.startsWith('http'),
    startCommand,
    exit: code => process.exit(code),
  })
  shell = made
  runtime.once('browserGone', how => {
    // At the end of a session the system ends both.
    if (made.isEnding) return
    logger.fatal('浏览器进程意外退出', how)
    const isNew = how.byGraphics && !isAccelerationOff(profile)
    if (isNew) turnAccelerationOff(profile)
    if (isNew || process.uptime() > steadyTime) made.quitAndRelaunch()
    else made.quit(1)
  })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.once(signal, () => made.quit())

  await made.netProxy.apply(runtime)
  if (process.env.KORVANE_UPGRADING) {
    logger.info('继续上次的升级，暂停 2 秒后启动主窗口')
    made.ctx.setProcessEnv('KORVANE_UPGRADING', '')
    await sleep(2000)
  }
  const opened = made.windowManager.create(
    BrowserType.MessagerWindow,
    {},
    { showLoading: LoadingMode.Manual },
  )
  // The page is still starting, so it finds the link in the store.
  await handleSchemeLink(made, process.argv.at(-1))
  tellReady(made)
  await opened
  await later('scheme', async () => {
    if (!isLinux) await application.registerScheme(schemeOf(made.ctx.pcStage), startCommand)
  })
  await later('dock', () => isMac && application.bounce())
  await later('crash reports', () =>
    sendCrashReports({
      folder: crashFolder(profile),
      address: stageSettings(deployment, made.ctx.pcStage).crashReportUrl,
      version: `${version}-${buildVersion}`,
      logger,
    }),
  )
}

/** What the client can do without for now. */
async function later(name: string, run: () => unknown) {
  try {
    await run()
  } catch (error) {
    logger.error('启动步骤失败', { name, error })
  }
}
