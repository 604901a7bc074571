import { join } from 'node:path'
import puppeteer from 'puppeteer-core'
import { type InlineConfig, build, preview } from 'vite'
import { iconsPlugin } from '#web/base/icons/plugin'
import { vuePlugin } from '#web/base/vuePlugin'
import { findChromium } from '../scripts/setup.js'

const root = join(import.meta.dirname, '..')
const pages = join(root, 'app/renderer')

/** Built once, the page opens ten times as fast as from a server that compiles; with the libraries as users get them. */
async function serveKit() {
  process.env.NODE_ENV = 'production'
  const config: InlineConfig = {
    configFile: false,
    root: pages,
    logLevel: 'error',
    plugins: [vuePlugin(), iconsPlugin()],
    build: {
      outDir: join(root, '.cache/kit'),
      emptyOutDir: true,
      target: 'esnext',
      minify: false,
      chunkSizeWarningLimit: Infinity,
      rollupOptions: { input: join(pages, 'kit.html') },
    },
    preview: { host: '127.0.0.1', port: 0 },
  }
  await build(config)
  return preview(config)
}

/** The sample page of the UI kit in a browser without a window. `close` ends all that was started. */
export async function openKitPage({ scale = 1 } = {}) {
  const server = await serveKit()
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
      await page.goto(`${server.resolvedUrls?.local[0]}kit.html?${new URLSearchParams(query).toString()}`)
      await page.waitForSelector('main section')
    },
    async close() {
      await browser.close()
      await server.close()
    },
  }
}
