import type { Logger, Shell } from '#main/types'

/** However long the steps take, the client is gone by then. */
const patience = 5000
/** A page that hangs leaves the rest of it for what is still to be written. */
const pagePatience = 4000
const relaunchPause = 200

const sleep = (time: number) => new Promise<void>(done => setTimeout(done, time))

interface Parts {
  logger: Logger
  windows: Shell['runtime']['windows']
  /** Ends when the browser does, and its windows with it. */
  browserGone: Promise<unknown>
  windowManager: Pick<Shell['windowManager'], 'mainWindow' | 'destroyAll'>
  bus: Shell['bus']
  /** After the windows are closed; what is still written has to be whole. */
  closeAll(): Promise<unknown>
  /** With these words after the client's own. `isOver`: nothing of this one stands in the way of the new one. */
  relaunch(words: readonly string[], isOver: boolean): void
  exit(code: number): void
}

/** The client's end, by whatever way it comes: each step is tried, whatever the ones before it came to. */
export function createEnding(parts: Parts) {
  const { logger, windows, windowManager, bus } = parts
  type Step = { name: string; run: () => unknown }
  const steps: Step[] = []
  const lastSteps: Step[] = []
  let hasBegun = false
  let isRelaunching = false
  let comesBack = false
  const links: string[] = []

  async function attempt(name: string, run: () => unknown) {
    try {
      await run()
    } catch (err) {
      logger.error('退出步骤失败', { name, err })
    }
  }

  /** The main page signs out of messaging and has every window closed. Where it does not listen this is done here. */
  async function closeWindows(asksPage: boolean) {
    const main = windowManager.mainWindow?.webContents
    const closed = new Promise<void>(done =>
      windows.all().length ? windows.once('allClosed', done) : done(),
    )
    if (asksPage && main && bus.isSubscribed(main.id, 'app-before-quit')) {
      bus.emit('app-before-quit', undefined)
    } else windowManager.destroyAll()
    await Promise.race([closed, parts.browserGone, sleep(pagePatience)])
  }

  async function end(asksPage: boolean) {
    for (const { name, run } of steps) await attempt(name, run)
    await attempt('windows', () => closeWindows(asksPage))
    await attempt('files', parts.closeAll)
  }

  /** Whether all of it was done in time. */
  const endSoon = (asksPage: boolean) =>
    Promise.race([end(asksPage).then(() => true), sleep(patience).then(() => false)])

  return {
    /** Somebody started the client while it was ending: it begins anew afterwards. */
    comeBack(link?: string) {
      comesBack = true
      if (link) links.push(link)
    },
    /** Added steps run first, in the order of adding. */
    before: (name: string, run: () => unknown) => void steps.push({ name, run }),
    /** When all is closed, unless the client begins anew. */
    after: (name: string, run: () => unknown) => void lastSteps.push({ name, run }),
    get hasBegun() {
      return hasBegun
    },
    /** `lastWord` says to the user why, and whether he wants the client back. */
    async quit(code = 0, lastWord?: () => Promise<boolean>) {
      if (hasBegun || isRelaunching) return
      hasBegun = true
      const isOver = await endSoon(true)
      await attempt('last word', async () => (comesBack = (await lastWord?.()) || comesBack))
      if (comesBack) parts.relaunch(links, isOver)
      else for (const { name, run } of lastSteps) await attempt(name, run)
      parts.exit(code)
    },
    async quitAndRelaunch() {
      if (isRelaunching) return logger.warn('app-quitAndRelaunch 重复触发，已忽略')
      isRelaunching = true
      logger.info('退出并重启应用 (app-quitAndRelaunch)')
      await sleep(relaunchPause)
      if (hasBegun) return
      hasBegun = true
      parts.relaunch(links, await endSoon(false))
      parts.exit(0)
    },
  }
}
