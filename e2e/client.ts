import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import puppeteer, { type Page } from 'puppeteer-core'

const root = join(import.meta.dirname, '..')

async function until<Found>(what: string, find: () => Found | undefined | Promise<Found | undefined>) {
  const end = Date.now() + 20_000
  while (Date.now() < end) {
    const found = await find()
    if (found) return found
    await sleep(50)
  }
  throw new Error(`waited in vain for ${what}`)
}

/**
 * The built client as a process of its own, without a display, with a test driver at its windows. `stop` ends it
 * and takes its profile away, unless the profile was given.
 */
export async function startClient({ profile: given, args = [] }: { profile?: string; args?: string[] } = {}) {
  const profile = given ?? mkdtempSync(join(tmpdir(), 'client-'))
  const portFile = join(profile, 'DevToolsActivePort')
  rmSync(portFile, { force: true })
  const child = spawn(
    process.execPath,
    [join(root, 'dist/node/main.js'), '--headless', '--profile', profile, '--debug-port', '0', ...args],
    { stdio: ['ignore', 'pipe', 'pipe'] },
  )
  const output: string[] = []
  child.stdout.on('data', text => output.push(String(text)))
  child.stderr.on('data', text => output.push(String(text)))
  const ended = new Promise<void>(done => child.once('exit', () => done()))

  const port = await until('the debugging port', () => {
    if (child.exitCode !== null) throw new Error(`the client ended:\n${output.join('')}`)
    return existsSync(portFile) && readFileSync(portFile, 'utf8').split('\n')[0]
  })
  const browser = await puppeteer.connect({
    browserURL: `http://127.0.0.1:${port}`,
    defaultViewport: null,
  })

  return {
    profile,
    process: child,
    ended,
    output: () => output.join(''),
    /** The page of a window, by a piece of its address. */
    page: (address: string): Promise<Page> =>
      until(`a page at ${address}`, async () =>
        browser
          .targets()
          .find(target => target.url().includes(address))
          ?.asPage(),
      ),
    async stop() {
      await browser.disconnect()
      child.kill()
      await ended
      if (!given) rmSync(profile, { recursive: true, force: true, maxRetries: 3 })
    },
  }
}
