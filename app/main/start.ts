/*
 * Turns a starting browser into a running client in two stages. startShell opens the desktop,
 * takes over the browser and loads the deployment side by side, then builds the shell from them
 * and decides what happens if the browser dies. openClient applies the proxy, finishes a pending
 * update, opens the main window and then runs the less urgent steps one by one. Later starts of
 * the client arrive through the function given to tellReady.
 */
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { BrowserType, LoadingMode } from '#constant/browserKinds'
import { stageSettings } from '#constant/deploymentSettings'
import { isSchemeLink, schemeOf } from '#constant/ownScheme'
import { loopbackOrigin } from '#constant/serviceOrigins'
import { sendCrashReports } from '#main/diagnostics/crashReports'
import { createPackages } from '#main/files/packages'
import { handleSchemeLink, showMainWindow, takeCall } from '#main/links/schemeLinks'
import { watchDisplays } from '#main/monitors/displays'
import { watchPower } from '#main/monitors/power'
import { createNetProxy } from '#main/netProxy'
import { isLinux, isMac } from '#main/platform'
import { plainDesktop, sayWhenClosed, tellRefusal } from '#main/refusals'
import { isAccelerationOff, turnAccelerationOff } from '#main/settings/acceleration'
import { createConfigurations } from '#main/settings/configuration'
import { askDeployment, loadDeployment } from '#main/settings/deployment'
import { createShell, type ShellParts } from '#main/shell'
import { registerDiagnosticKeys } from '#main/shortcuts/diagnosticKeys'
import { offerRestart } from '#main/startFailure'
import type { Shell } from '#main/types'
import { takeBrowser } from '#runtime'
import type { LaunchedBrowser } from '#runtime/browser/launch'
import { crashFolder } from '#runtime/browser/storage'
import { openDesktop } from '#runtime/desktop/openDesktop'
import type { Window } from '#runtime/types'

/** Seconds. A browser that ends sooner would only end again. */
const steadyTime = 60

/** Without the link that this start was to open. */
export function startCommandOf(words: readonly string[]): string[] {
  // Drops "--" with all that follows, and links anywhere before it: ['client', '--a', '--', 'b']
  // gives ['client', '--a']. Without "--" the index is -1, which slice would take as "all but the
  // last word", hence the undefined.
  const end = words.indexOf('--')
  return words.slice(0, end < 0 ? undefined : end).filter(word => !isSchemeLink(word))
}

/** Makes the shell around a browser that is starting, and has both end together. */
export async function startShell(
  browser: LaunchedBrowser,
  service: string | Promise<string>,
  parts: Pick<ShellParts, 'installation' | 'logPath' | 'loggers' | 'freeProfile'>,
): Promise<Shell> {
  const { profile, headless, pages } = browser.options
  const { root, built, version } = parts.installation
  const folders = { userData: profile, installation: root }
  const { logger } = parts.loggers
  const preload = (name: string) => join(built, 'preload', `${name}.js`)
  const configurations = createConfigurations(profile)
  // Not awaited here, so that loading the deployment need not wait for the desktop to open. Both
  // the vault and the takeover of the browser wait for this promise themselves.
  const opening = openDesktop({ profile, headless })
  // Stands in for the desktop's vault until that is open, because the network proxy is made
  // before.
  const vault = {
    seal: async (text: string) => (await opening).vault.seal(text),
    unseal: async (text: string) => (await opening).vault.unseal(text),
  }
  const taking = opening.then(desktop =>
    takeBrowser(browser, {
      desktop: Object.assign(desktop, { dialogs: sayWhenClosed(desktop.dialogs, tellClosedDialog) }),
      preloads: {
        own: preload('own'),
        tab: preload('tab'),
        web: preload('web'),
        guest: preload('webview'),
      },
      product: `korvane/${version}`,
      mayReadFile: (_path, from) => from.kind === 'own',
      packageOf: createPackages(profile, pages),
      packageOrigins: [loopbackOrigin(process.env.KORVANE_LOCAL_SERVER)].filter(known => known !== undefined),
      // shell is assigned further down, so this may be called only after createShell has returned.
      // The same holds for tellClosedDialog.
      translate: text => shell.getLang(text),
    }),
  )
  // The service may be out of reach by any other way than the user's proxy, or the system's, which the browser knows.
  const { fetch } = createNetProxy(configurations.open, vault, logger, async url =>
    (await taking).proxyFor(url),
  )
  // Loading the deployment may itself wait for the browser, whose proxy its fetch asks for. The
  // takeover must therefore never wait for the deployment, or neither would finish.
  const [runtime, deployment] = await Promise.all([
    taking,
    Promise.resolve(service).then(address => loadDeployment(address, folders, logger, fetch)),
  ])
  const shell = createShell({
    ...parts,
    runtime,
    userData: profile,
    configurations,
    deployment,
    askDeployment: async () => askDeployment(await service, profile, fetch, logger),
    development: pages.startsWith('http'),
    startCommand: startCommandOf([process.execPath, ...process.argv.slice(1)]),
    exit: code => process.exit(code),
  })
  // Without a parent the main window shows the refusal. If there is no open window at all, the log
  // is all that remains.
  function tellClosedDialog(error: unknown, parent: Window | undefined) {
    logger.error('系统对话框无法打开', { error })
    const window = parent ?? shell.windowManager.get(BrowserType.MessagerWindow)?.nativeWindow
    const isMissing = error instanceof Error && error.name === 'NotSupported'
    const refused = runtime.desktop.isPlain ? plainDesktop : '系统对话框无法打开，请稍后重试'
    const reason = isMissing ? '系统对话框需要 zenity，请安装后重试' : refused
    if (window && !window.closed) tellRefusal(window, shell.getLang(reason))
  }

  // A crash of the graphics with acceleration still on turns it off and starts again at once,
  // since the next start will differ. Otherwise the age of this process decides: after 10 seconds
  // the client quits with code 1, after 61 it starts again. This keeps a browser that fails at
  // every start from looping.
  runtime.once('browserGone', how => {
    // At the end of a session the system ends both.
    if (shell.isEnding) return
    logger.fatal('浏览器进程意外退出', how)
    const isNew = how.byGraphics && !isAccelerationOff(profile)
    if (isNew) turnAccelerationOff(profile)
    if (isNew || process.uptime() > steadyTime) shell.quitAndRelaunch()
    else shell.quit(1, sayThatItFailed)
  })

  // Handed to quit as its last word. The message goes to stderr first, so it is left there even if
  // no dialog can be shown.
  async function sayThatItFailed() {
    const message = shell.getLang('客户端的浏览器进程意外退出，无法继续运行')
    process.stderr.write(`${message}\n`)
    return offerRestart(runtime.desktop.dialogs, message, { translate: shell.getLang })
  }
  return shell
}

/** Opens the main window, then does what can wait. `tellReady` gets what answers further starts of the client. */
export async function openClient(
  shell: Shell,
  profile: string,
  tellReady: (callAgain: (lastArgument?: string) => void) => void,
) {
  const { runtime, ctx, deployment, startCommand } = shell
  const { application } = runtime.desktop
  const { logger } = shell.loggers

  /** What the client can do without for now. */
  async function later(name: string, run: () => unknown) {
    // A failure is logged under the name of the step and goes no further, so the steps after it
    // still run.
    try {
      await run()
    } catch (error) {
      logger.error('启动步骤失败', { name, error })
    }
  }

  // Listens before anything is awaited, so a link that comes during the update is not missed.
  application.on('openLink', url => void handleSchemeLink(shell, url))
  // Comes before the window, whose pages should already load through the user's proxy. Unlike the
  // later steps, a failure here ends openClient.
  await shell.netProxy.apply(runtime)
  if (await shell.resumeUpdate()) {
    logger.info('继续上次的升级，暂停 2 秒后启动主窗口')
    await sleep(2000)
    // it is done, and the client begins anew
    if (shell.isEnding) return
  }
  // Not awaited, so that further starts can be answered while the window is still opening.
  const opened = shell.windowManager.create(
    BrowserType.MessagerWindow,
    {},
    { showLoading: LoadingMode.Manual },
  )
  tellReady(lastArgument => void callAgain(shell, lastArgument))
  application.on('activate', () => void showMainWindow(shell))
  // The last word of this start is treated like that of a later one, except that the window
  // already on its way is used instead of asking for it again.
  await takeCall(shell, process.argv.at(-1), () => opened)
  // The scheme depends on the stage, so clients of different stages can each register their own.
  await later('scheme', async () => {
    if (!isLinux) await application.registerScheme(schemeOf(ctx.pcStage), startCommand)
  })
  await later('displays', () => watchDisplays(shell))
  await later('power', () => watchPower(shell))
  await later('keys', () => registerDiagnosticKeys(shell))
  await later('dock', () => isMac && application.bounce())
  await later('crash reports', () =>
    sendCrashReports({
      folder: crashFolder(profile),
      address: stageSettings(deployment, ctx.pcStage).crashReportUrl,
      version: `${ctx.version}-${ctx.buildVersion}`,
      logger,
      fetch: shell.netProxy.fetch,
    }),
  )
}

/**
 * Answers another start of the client. While this one is ending, the start becomes a wish to come
 * back, and its last word is carried along only if it is a link. Otherwise the running client
 * takes the call and shows its main window.
 */
async function callAgain(shell: Shell, lastArgument: string | undefined) {
  if (shell.isEnding) return shell.comeBack(isSchemeLink(lastArgument ?? '') ? lastArgument : undefined)
  await takeCall(shell, lastArgument, () => showMainWindow(shell))
}
