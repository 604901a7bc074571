import { join } from 'node:path'
import puppeteer from 'puppeteer-core'
import { createServer } from 'vite'
import { findChromium } from '../scripts/setup.js'

const root = join(import.meta.dirname, '..')

/**
 * The sample page of the UI kit in a browser without a window. `close` ends all that was started. Measurements ask
 * for the libraries as users get them, without their checks for developers.
 */
export async function openKitPage({ scale = 1, production = false } = {}) {
  if (production) process.env.NODE_ENV = 'production'
  const server = await createServer({
    configFile: join(root, 'vite.config.ts'),
    cacheDir: join(root, `.cache/vite-kit${production ? '-production' : ''}`),
    logLevel: 'error',
    // found before the first request: later finds would have to load the page anew
    optimizeDeps: { entries: ['kit.html'] },
    server: { host: '127.0.0.1', port: 0, hmr: false },
  })
  await server.listen()
  const browser = await puppeteer.launch({
    executablePath: findChromium(),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
  const page = await browser.newPage()
  await page.setViewport({ width: 1280, height: 800, deviceScaleFactor: scale })

  return {
    page,
    /** `query` chooses the theme and the section that are shown. */
    async show(query: Record<string, string> = {}) {
      const address = `${server.resolvedUrls?.local[0]}kit.html?${new URLSearchParams(query).toString()}`
      // at first the server compiles all that the page asks for: the story has a limit, this wait needs none
      await page.goto(address, { waitUntil: 'networkidle0', timeout: 0 })
      await page.waitForSelector('main section')
    },
    async close() {
      await browser.close()
      await server.close()
    },
  }
}
