import { mkdirSync } from 'node:fs'
import type { Core } from '#runtime/core'
import {
  allowFrameless,
  isolatedAppFiles,
  isolatedAppHosts,
  isolatedAppOrigin,
  isolatedAppSwitches,
} from '#runtime/browser/isolatedApp'
import { servePages } from '#runtime/browser/pageServer'
import { forgetDebugPort, readDebugPort, startBrowser } from '#runtime/browser/process'
import { Emitter } from '#runtime/emitter'
import { Messages } from '#runtime/messages'
import { Preloads } from '#runtime/preload'
import { watchTargets } from '#runtime/targets'
import type { Runtime, Session, StartOptions } from '#runtime/types'
import { asWindows, ShownWindows } from '#runtime/window'

/** Starts the browser without any window, and ends when the first can be made. */
export async function startRuntime(options: StartOptions): Promise<Runtime> {
  const { profile, headless, debugPort, pages, desktop, chromium: program = 'chromium' } = options
  mkdirSync(profile, { recursive: true })
  const server = await servePages(pages, isolatedAppHosts, isolatedAppFiles)
  try {
    const origin = await isolatedAppOrigin({ program, profile, headless }, server.port)
    forgetDebugPort(profile)
    const browser = await startBrowser({
      program,
      profile,
      headless,
      debugPort,
      switches: ['--no-startup-window', ...isolatedAppSwitches(server.port)],
    })
    const { connection } = browser
    const { userAgent } = await connection.browser.send('Browser.getVersion')
    const sessions = new Map<string, Session>()
    let lastId = 0
    const core: Core = {
      connection,
      browser: connection.browser,
      origin,
      userAgent,
      headless,
      desktop,
      messages: new Messages(),
      preloads: new Preloads(options.preloads),
      pages: new Map(),
      newId: () => ++lastId,
      session: (partition = '') => sessions.get(partition) ?? ({ partition } as Session),
    }
    const windows = new ShownWindows(core)
    await watchTargets(connection, target => {
      if (!windows.take(target)) target.run(() => {})
    })
    await allowFrameless(core.browser, origin)
    const events = new Emitter<{ browserGone: [{ code: number | null; signal: string | null }] }>()
    let stopping = false
    browser.exited.then(async how => {
      await server.close()
      if (!stopping) events.emit('browserGone', how)
    })
    return Object.assign(events, {
      desktop,
      origin,
      userAgent,
      windows: asWindows(windows),
      ipc: core.messages,
      debugPort: debugPort === undefined ? undefined : await readDebugPort(profile, debugPort),
      page: (id: number) => core.pages.get(id),
      pages: () => [...core.pages.values()],
      async stop() {
        stopping = true
        core.browser.tellBrowser('Browser.close')
        await browser.exited
        await server.close()
      },
    }) as unknown as Runtime
  } catch (error) {
    await server.close()
    throw error
  }
}
