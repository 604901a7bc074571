import { spawn } from 'node:child_process'
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import puppeteer, { type Browser, type CDPSession, type Page } from 'puppeteer-core'
import { until } from '#common/testing/until'
import type { TestSession } from '#runtime/testing/session'
import { stageOf } from './stage'

const builtProgram = join(import.meta.dirname, '../dist/main/index.js')

/** In which a client has run before: that makes the start quick. */
export function newProfile(): string {
  const profile = mkdtempSync(join(tmpdir(), 'client-'))
  const used = process.env.KORVANE_USED_PROFILE
  if (used && existsSync(used)) cpSync(used, profile, { recursive: true, verbatimSymlinks: true })
  return profile
}

/** A browser whose client was killed still writes for a moment. */
export const removeProfile = (profile: string) =>
  until('the profile to be free', () => {
    try {
      rmSync(profile, { recursive: true, force: true })
      return true
    } catch {
      return false
    }
  })

export interface ClientOptions {
  /** A new one when missing, which goes with the client. */
  profile?: string
  service?: string
  args?: string[]
  /** Of an installed client; the tree's own build when missing. */
  program?: string
  /** A program in the browser's place. */
  chromium?: string
  /** A desktop to show itself on; without one there is no screen. */
  screen?: TestSession
  /** The driver is told of each request and packet. That costs the page more than they do. */
  networkEnabled?: boolean
}

/** Where the last browser of the profile is driven; it stays in its file after a kill. */
export function readPort(profile: string) {
  try {
    return readFileSync(join(profile, 'DevToolsActivePort'), 'utf8')
  } catch {
    return ''
  }
}

/** The first page after a sign-in takes half a minute where a dozen clients share the computer. */
const patience = 60_000

const cutPages = new WeakMap<Page, Promise<CDPSession>>()

async function listenTo(page: Page) {
  const session = await page.createCDPSession()
  await session.send('Network.enable')
  return session
}

/** The driver itself takes the network only from pages whose requests it hears. */
function takeNetworkByHand(page: Page): void {
  page.setOfflineMode = async offline => {
    const session = cutPages.get(page) ?? listenTo(page)
    cutPages.set(page, session)
    const free = { latency: 0, downloadThroughput: -1, uploadThroughput: -1 }
    await (await session).send('Network.emulateNetworkConditions', { offline, ...free })
  }
}

/** Those of all clients that are driven now. */
export const browsers = new Set<Browser>()

/** A test driver at the windows of the client that runs with the profile. `stale`: what an earlier one left there. */
export async function attachTo(profile: string, stale = '', check = () => {}, networkEnabled = false) {
  const browser = await until('the debugging port', () => {
    check()
    const port = readPort(profile)
    if (!port || port === stale) return undefined
    const browserURL = `http://127.0.0.1:${port.split('\n')[0]}`
    return puppeteer.connect({ browserURL, defaultViewport: null, networkEnabled }).catch(() => undefined)
  })
  browsers.add(browser)
  browser.once('disconnected', () => void browsers.delete(browser))
  const findTarget = (address: string) => browser.targets().find(target => target.url().includes(address))
  return {
    detach: () => browser.disconnect(),
    /** One that closes is found for a moment longer. */
    hasPage: (address: string) => findTarget(address) !== undefined,
    /** The page of a window, by a piece of its address, once it has its bridge. */
    page: (address: string): Promise<Page> =>
      until(`a page at ${address}`, async () => {
        const page = await findTarget(address)?.asPage()
        const isReady = await page?.evaluate(() => 'korvane' in globalThis).catch(() => false)
        page?.setDefaultTimeout(patience)
        if (page && isReady && !networkEnabled) takeNetworkByHand(page)
        return isReady && page
      }),
  }
}

const desktopOf = ({ display, busAddress }: TestSession) => ({
  DISPLAY: display,
  DBUS_SESSION_BUS_ADDRESS: busAddress,
})

/** The built client as a process of its own. */
export function runClient({
  profile: given,
  service,
  args = [],
  program = builtProgram,
  chromium,
  screen,
  networkEnabled,
}: ClientOptions = {}) {
  const profile = given ?? newProfile()
  /** Left behind by a client that was killed. */
  const stale = readPort(profile)
  const options = [...(screen ? [] : ['--headless']), '--profile', profile, '--debug-port', '0']
  const child = spawn(
    process.execPath,
    [program, ...options, ...(service ? ['--service', service] : []), ...args],
    {
      cwd: profile,
      env: {
        ...process.env,
        ...(chromium && { KORVANE_CHROMIUM: chromium }),
        ...(screen && desktopOf(screen)),
      },
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
      serialization: 'advanced',
    },
  )
  const output: string[] = []
  child.stdout!.on('data', text => output.push(String(text)))
  child.stderr!.on('data', text => output.push(String(text)))
  const ended = new Promise<void>(done => child.once('exit', () => done()))

  return {
    profile,
    process: child,
    stage: stageOf(child),
    ended,
    output: () => output.join(''),
    log: (name = 'main') => readFileSync(join(profile, 'log', `${name}.log`), 'utf8'),

    /** A test driver at its windows. */
    async attach() {
      const check = () => {
        if (child.exitCode !== null) throw new Error(`the client ended:\n${output.join('')}`)
      }
      const driver = await attachTo(profile, stale, check, networkEnabled)
      child.once('exit', () => void driver.detach())
      return driver
    },

    async stop() {
      child.kill()
      await ended
      if (!given) await removeProfile(profile)
    },
  }
}
export type RunningClient = ReturnType<typeof runClient>

/** The same, with a driver already there. */
export async function startClient(options?: ClientOptions) {
  const client = runClient(options)
  return { ...client, ...(await client.attach()) }
}
