/*
 * Assembles the one object through which the main process reaches its context, windows, sessions,
 * messages and ending. The parts need each other, so the object starts empty and is filled in a
 * fixed order: context and database, plain members, the managers that take the shell, the ending,
 * and last the channels for pages. The settings of the deployment are one shared object that is
 * changed in place. When the domains in the context change, contextChanged hands the runtime new
 * origins and session rules.
 */
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { BrowserType } from '#constant/browserKinds'
import { LogType } from '#constant/logTypes'
import type { LanguageTable, SharedContext } from '#constant/records'
import { serviceOrigins } from '#constant/serviceOrigins'
import { takesSession } from '#constant/sessionPaths'
import { behindForeignSignIn, isSignedIn } from '#constant/signedIn'
import type { DeploymentSettings } from '#constant/deploymentSettings'
import { createContext, readContext } from '#main/context/context'
import { createMemberDatabase } from '#main/context/memberDatabase'
import { createDBService, registerDatabaseChannels } from '#main/database/index'
import { runReport } from '#main/diagnostics/runReport'
import { createEnding } from '#main/ending'
import { registerHandlers } from '#main/handlers'
import type { Installation } from '#main/installation'
import { createLinkRouter } from '#main/links/router'
import { writePageLogs } from '#main/logs/sources'
import { createMessages } from '#main/messages/index'
import { loadNativeModule } from '#main/nativeModule'
import { createNetProxy } from '#main/netProxy'
import { windowStart } from '#main/pageStart'
import { createSessions } from '#main/sessions/index'
import type { createConfigurations } from '#main/settings/configuration'
import { appDomainsOf } from '#main/settings/deployment'
import { environmentFiles, updateDotEnv } from '#main/settings/environment'
import { servicePlaces } from '#main/settings/servicePlaces'
import type { Loggers, Shell } from '#main/types'
import { createTrayIcon } from '#main/tray/trayIcon'
import { createViewManager } from '#main/views/viewManager'
import { pageAddress } from '#main/windows/pageAddress'
import { registerUpdates } from '#main/update/index'
import { wearTheme } from '#main/windows/theme'
import { createWindowManager } from '#main/windows/windowManager'
import type { Runtime } from '#runtime/types'

/**
 * What has to exist before the shell can be put together. The shell keeps these very objects and
 * makes no copies.
 */
export interface ShellParts {
  runtime: Runtime
  installation: Installation
  userData: string
  logPath: string
  loggers: Loggers
  configurations: ReturnType<typeof createConfigurations>
  /**
   * seekDeployment writes newer settings into this same object, so whoever holds it sees them.
   */
  deployment: DeploymentSettings
  /** Once more, from the service. */
  askDeployment(): Promise<DeploymentSettings>
  development: boolean
  /**
   * Program and arguments for a new start. Relaunching appends further words to them.
   */
  startCommand: readonly string[]
  /** Lets another client take the user's data. */
  freeProfile(): Promise<void>
  exit(code: number): void
}

/**
 * The place in mainStore where setLang puts the table and getLang looks for it.
 */
const languageKey = 'language'

/** Puts the shell's real parts together. */
export function createShell(parts: ShellParts): Shell {
  const { runtime, installation, userData, loggers, configurations, deployment } = parts
  const { logger } = loggers
  // The cast calls the object complete long before it is. A member may be read only after its
  // assignment below, which is why code that runs earlier gets functions and not values.
  const shell = {} as { -readonly [Name in keyof Shell]: Shell[Name] }
  const mainStore = new Map<string, unknown>()

  const ctx = createContext({
    installation,
    logPath: parts.logPath,
    router: createLinkRouter(
      () => shell,
      () => configurations.open('Preferences_Widget'),
    ),
    logger: () => logger,
    // memberDatabase is declared further down, because it needs ctx itself. Calling this before
    // that line has run would throw.
    useDataBase: () => memberDatabase.useDataBase(),
    changed: contextChanged,
  })
  // Reads the stage and the server at each call, so it gives a new result after either has
  // changed.
  const ownDomains = () => appDomainsOf(deployment, ctx.pcStage, process.env.KORVANE_DOMAIN)
  // The user's server as last dealt with. seekDeployment compares it to notice a new server even
  // when the settings are the same.
  let ownServer = process.env.KORVANE_DOMAIN
  // This set and the next go both into the shell and into the rules of openServices. What is added
  // through the shell therefore reaches the rules without building them again.
  const applicationPages = new Set<string>()
  const signInTokens = new Set<string>()
  // Takes the domains from the context as they are now and hands the runtime the origins with the
  // rules that go with them. It has to run again whenever those domains are replaced.
  function openServices() {
    const places = { ...servicePlaces({ deployment, ctx }), applicationPages, signInTokens }
    runtime.setServiceOrigins(serviceOrigins(places), {
      takesSession: (url, use) => takesSession(places, url, use),
      isSignedIn: (url, method) => isSignedIn(places, url, method),
      behindForeignSignIn: url => behindForeignSignIn(places, url),
    })
  }
  // openServices reads this at the end of createShell, so it must be filled by then.
  ctx.appDomains = ownDomains()

  const memberDatabase = createMemberDatabase({
    ctx,
    logger,
    configuration: configurations.open(),
    open: memberId =>
      createDBService(memberId, {
        folder: join(userData, 'sqlite'),
        stage: ctx.pcStage,
        scriptFile: join(installation.built, 'main/database.js'),
        dbLogger: loggers.dbLogger,
        // Asked as a function, so that switching the log on or off counts for a database that is
        // already open.
        isLogOpen: () => ctx.isOpened(LogType.DataBaseLog),
      }),
  })

  memberDatabase.openAhead()

  // Called by the context with the names of the fields that changed. Themes are put on without
  // waiting, so one slow window holds up none of the others.
  function contextChanged(fields: ReadonlySet<keyof SharedContext>) {
    if (fields.has('apiDomains') || fields.has('appDomains')) openServices()
    if (fields.has('themeLink')) {
      for (const window of shell.windowManager.every()) void wearTheme(window, shell)
    }
  }

  // The managers below receive the shell as they are made, so these plain members go in first.
  Object.assign(shell, {
    runtime,
    ctx,
    loggers,
    mainStore,
    applicationPages,
    signInTokens,
    deployment,
    // Asks the service again and returns early when neither settings nor server differ. Otherwise
    // the order counts: the settings are copied first because ownDomains reads them, the update of
    // the context then renews the origins through contextChanged, and the open windows get their
    // new start data last.
    async seekDeployment() {
      const settings = await parts.askDeployment()
      const server = process.env.KORVANE_DOMAIN
      // pages may have learnt since where the service has moved
      if (server === ownServer && isDeepStrictEqual(settings, deployment)) return { settings, server }
      ownServer = server
      // Copies the top level only: each key that arrives replaces the old value whole, and a key
      // that is missing keeps it.
      Object.assign(deployment, settings)
      await ctx.update({ appDomains: ownDomains() })
      for (const window of shell.windowManager.every()) {
        window.nativeWindow.page.setData(windowStart(shell, window.options))
      }
      return { settings, server }
    },
    development: parts.development,
    startCommand: parts.startCommand,
    configuration: configurations.open,
    // Changes the file alone. process.env keeps its values until loadEnvironment reads the file.
    updateDotEnv: entries => updateDotEnv(environmentFiles(installation, userData), entries),
    getAppPath: (...names) => join(installation.root, ...names),
    getBuiltPath: (...names) => join(installation.built, ...names),
    loadNativeModule: path => loadNativeModule(shell.getAppPath(path), logger),
    getURL: (entry, location) => pageAddress(runtime.origin, entry, location),
    getErrorURL: (route, query) => shell.getURL('browser.html', { query, hash: route }),
    // The text is its own key, so without a table or an entry it is shown as it stands.
    getLang: text => (mainStore.get(languageKey) as LanguageTable | undefined)?.[text] || text,
    setLang: table => void mainStore.set(languageKey, table),
    netProxy: createNetProxy(configurations.open, runtime.desktop.vault, logger, runtime.proxyFor),
  } satisfies Partial<Shell>)

  shell.windowManager = createWindowManager(shell)
  shell.viewManager = createViewManager(shell)
  shell.trayIcon = createTrayIcon(shell)
  Object.assign(shell, createMessages(shell))
  shell.sessions = createSessions(shell)

  // The window manager and the bus are passed as values, so both must be in the shell before this
  // call.
  const ending = createEnding({
    logger,
    windows: runtime.windows,
    browserGone: new Promise(done => runtime.once('browserGone', done)),
    windowManager: shell.windowManager,
    bus: shell.bus,
    // A database that fails to close is logged and does not stop the rest. Pending settings are
    // written before the runtime stops, and the profile is freed last, so that no other client
    // takes the data while this one still writes.
    async closeAll() {
      await memberDatabase.close().catch((err: unknown) => logger.error('退出时关闭数据库失败', { err }))
      await configurations.settled()
      await runtime.stop()
      await runtime.desktop.close()
      await parts.freeProfile()
    },
    relaunch: (words, isOver) =>
      runtime.desktop.application.launch([...parts.startCommand, ...words], { mayWait: isOver }),
    exit: parts.exit,
  })
  // A getter, so that each reading asks the ending anew. A value copied by Object.assign would
  // stay as it was at this moment.
  Object.defineProperty(shell, 'isEnding', { get: () => ending.hasBegun })
  shell.quit = (code, lastWord) => void ending.quit(code, lastWord)
  shell.quitAndRelaunch = () => void ending.quitAndRelaunch()
  shell.comeBack = ending.comeBack
  shell.beforeQuit = ending.before
  shell.afterQuit = ending.after
  shell.beforeQuit('badge', () => runtime.desktop.application.setBadge(0))
  // Looks the window up when the client quits, since it may be opened or closed at any time until
  // then.
  shell.beforeQuit('cast', () =>
    shell.bus.emitToWin('win-stopAndDestroy', undefined, shell.windowManager.get(BrowserType.CastWindow)),
  )

  shell.router.handle('korvane.getContext', (_from, field) => readContext(ctx, field))
  shell.router.handle('korvane.setContext', (_from, partial) => ctx.update(partial))
  shell.router.handle('korvane.perf.reportData', () => runReport(shell))
  writePageLogs(shell.router, loggers)
  registerDatabaseChannels(shell.router, ctx)
  registerHandlers(shell)
  shell.resumeUpdate = registerUpdates(shell, installation).resumeIncrementalUpdate
  // Gives the runtime its first origins and rules. contextChanged does so only for later changes,
  // so without this call they would be missing until the domains change.
  openServices()
  return shell
}
