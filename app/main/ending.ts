import { type Logger, type Shell } from '#main/types'

/** However long the steps take, the client is gone by then. */
const patience = 5000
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
  relaunch(): void
  exit(code: number): void
}

/** The client's end, by whatever way it comes: each step is tried, whatever the ones before it came to. */
export function createEnding(parts: Parts) {
  const { logger, windows, windowManager, bus } = parts
  const steps: { name: string; run: () => unknown }[] = []
  let hasBegun = false
  let isRelaunching = false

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
    await Promise.race([closed, parts.browserGone])
  }

  async function end(asksPage: boolean) {
    for (const { name, run } of steps) await attempt(name, run)
    await attempt('windows', () => closeWindows(asksPage))
    await attempt('files', parts.closeAll)
  }

  return {
    /** Added steps run first, in the order of adding. */
    before: (name: string, run: () => unknown) => void steps.push({ name, run }),
    get hasBegun() {
      return hasBegun
    },
    async quit(code = 0) {
      if (hasBegun || isRelaunching) return
      hasBegun = true
      await Promise.race([end(true), sleep(patience)])
      parts.exit(code)
    },
    async quitAndRelaunch() {
      if (isRelaunching) return logger.warn('app-quitAndRelaunch 重复触发，已忽略')
      isRelaunching = true
      logger.info('退出并重启应用 (app-quitAndRelaunch)')
      await sleep(relaunchPause)
      if (hasBegun) return
      hasBegun = true
      await Promise.race([end(false), sleep(patience)])
      parts.relaunch()
      parts.exit(0)
    },
  }
}
