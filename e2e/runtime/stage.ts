import { mkdtempSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, describe } from 'vitest'
import { type Page, type Runtime, type StartOptions, startRuntime } from '#runtime'
import { behindLauncher } from '#runtime/browser/machine'
import { HeadlessDesktop } from '#runtime/desktop/headless'
import { openDesktop } from '#runtime/desktop/openDesktop'
import { startSession } from '#runtime/testing/session'
import { findChromium } from '../../scripts/setup.js'
import { newProfile, removeProfile } from '../client'

const icon = join(import.meta.dirname, '../../assets/app_imgs/icon.png')

/** Each page notes whether its preload was there before its own code. */
const document = (body: string) =>
  `<!doctype html><meta charset="utf-8"><script>var early = typeof bridge</script>${body}`

type Answer = (request: IncomingMessage, response: ServerResponse) => void

/** A web site on loopback. What a test does not answer itself is a page with its path as the title. */
async function openSite() {
  const answers: Record<string, Answer> = {}
  const server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://site')
    const answer = answers[pathname]
    if (answer) return answer(request, response)
    response.writeHead(200, {
      'content-type': 'text/html',
      'content-security-policy': "default-src 'self' 'unsafe-inline'",
    })
    response.end(document(`<title>${pathname}</title><p>Text on ${pathname}</p>`))
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  return {
    host: `127.0.0.1:${port}`,
    url: `http://127.0.0.1:${port}`,
    answers,
    close() {
      server.close()
      server.closeAllConnections()
    },
  }
}

type Surface = 'headless' | 'screen' | 'screen without native windows'

/** A folder with pages and profiles, a web site, and a display where there is to be one. */
async function openStage(surface: Surface, isFirstStart: boolean) {
  const folder = mkdtempSync(join(tmpdir(), 'runtime-'))
  writeFileSync(join(folder, 'index.html'), document('<title>first</title><p>Own text, own words'))
  writeFileSync(join(folder, 'other.html'), document('<title>other</title>'))
  const preload = join(folder, 'preload.js')
  writeFileSync(
    preload,
    'const told = []; runtime.expose({ bridge: runtime, told }); runtime.on("tell", word => told.push(word))',
  )
  /** The browser with one more switch. */
  function chromiumWith(more: string) {
    const program = join(mkdtempSync(join(folder, 'browser-')), 'chromium')
    const script = `#!/bin/sh\nexec "${behindLauncher(findChromium()!)}" ${more} "$@"\n`
    writeFileSync(program, script, { mode: 0o755 })
    return program
  }
  const withFakeDevices = chromiumWith('--use-fake-device-for-media-stream')
  const [session, site] = await Promise.all([surface === 'headless' ? undefined : startSession(), openSite()])
  const ownProfile = isFirstStart ? join(folder, 'profile') : newProfile()
  if (session) {
    process.env.DISPLAY = session.display
    process.env.DBUS_SESSION_BUS_ADDRESS = session.busAddress
  }
  const running = new Set<Runtime>()

  return {
    folder,
    site,
    hasScreen: surface !== 'headless',
    chromiumWith,
    async start(options: Partial<StartOptions> = {}) {
      const profile = options.profile ?? ownProfile
      const headless = surface === 'headless'
      // The stand-in of a whole client would take over this process's channel to the test runner.
      const desktop = headless ? new HeadlessDesktop(profile) : await openDesktop({ profile, headless })
      // As on systems where no other program may touch the browser's windows.
      if (surface === 'screen without native windows') {
        Object.assign(desktop, { nativeWindows: { next: () => Promise.resolve(undefined) } })
      }
      const preloads = { own: preload, tab: preload, web: preload, guest: preload }
      const runtime = await startRuntime({
        profile,
        headless,
        pages: folder,
        preloads,
        desktop,
        icon,
        chromium: withFakeDevices,
        ...options,
      })
      running.add(runtime)
      return runtime
    },
    async stop(runtime: Runtime) {
      running.delete(runtime)
      await runtime.stop()
      await runtime.desktop.close()
    },
    async close() {
      for (const runtime of running) await this.stop(runtime)
      await session?.stop()
      site.close()
      await removeProfile(ownProfile)
      // the browser may make its folder once more while it ends
      await removeProfile(folder)
    },
  }
}
export type Stage = Awaited<ReturnType<typeof openStage>>

/** The same stories without a display and on one. */
export function onEverySurface(
  tell: (stage: () => Stage) => void,
  { isFirstStart = false, surfaces = ['headless', 'screen'] as Surface[] } = {},
) {
  describe.each(surfaces)('%s', surface => {
    let stage: Stage
    beforeAll(async () => {
      stage = await openStage(surface, isFirstStart)
    })
    afterAll(() => stage.close())
    tell(() => stage)
  })
}

/** The next event of the name, as its arguments. */
export function next<Args extends unknown[]>(target: object, event: string): Promise<Args> {
  const { once } = target as { once(event: string, listener: (...args: Args) => void): void }
  return new Promise(done => once.call(target, event, (...args) => done(args)))
}

export const loaded = async (page: Page) => {
  if (page.loading) await next(page, 'stopped')
  return page
}

export async function until(test: () => unknown) {
  for (const limit = Date.now() + 10_000; Date.now() < limit; await sleep(10)) if (await test()) return
  throw new Error(`waited in vain until ${test}`)
}
