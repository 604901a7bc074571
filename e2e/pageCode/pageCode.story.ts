import { join } from 'node:path'
import { type Browser, type Page, launch } from 'puppeteer-core'
import { build } from 'vite'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startRecorder } from '#http/testing/recorder'
import { findChromium } from '../../scripts/setup.js'
import type { PageCode } from './entry'

declare const code: PageCode

let service: Awaited<ReturnType<typeof startRecorder>>
let browser: Browser
let page: Page

async function bundle() {
  const built = await build({
    configFile: false,
    logLevel: 'silent',
    root: import.meta.dirname,
    build: {
      write: false,
      lib: { entry: join(import.meta.dirname, 'entry.ts'), formats: ['iife'], name: 'story' },
    },
  })
  const [result] = [built].flat()
  if (!result || !('output' in result)) throw new Error('nothing was built')
  return result.output[0].code
}

beforeAll(async () => {
  service = await startRecorder(() => ({ body: '<p>page</p>' }))
  browser = await launch({
    executablePath: findChromium(),
    headless: true,
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
  })
  page = await browser.newPage()
  await page.goto(service.url)
  await page.addScriptTag({ content: await bundle() })
})
afterAll(async () => {
  await browser?.close()
  await service?.stop()
})

it.each([
  ['a<script>alert(1)</script><!-- b -->c', 'ac'],
  ['<b onclick="x" fid="7" class="k">t</b>', '<b>t</b>'],
  ['<a href="javascript:x">t</a>', '<a>t</a>'],
  ['<a href=" java\tscript:x">t</a>', '<a>t</a>'],
  ['<a href="VBScript:x">t</a>', '<a>t</a>'],
  ['<a href="data:text/html,x">t</a>', '<a>t</a>'],
  ['<a href="drumlet://x">t</a>', '<a>t</a>'],
  ['<img src="data:image/png;base64,AA==">', '<img src="data:image/png;base64,AA==">'],
  ['<iframe srcdoc="x"></iframe><svg><a xlink:href="javascript:x">t</a></svg>', ''],
])('cleans %s', async (markup, expected) => {
  expect(await page.evaluate(text => code.xssFilter(text), markup)).toBe(expected)
})

it('runs a function beside the page and brings back its result or its failure', async () => {
  const results = await page.evaluate(async () => [
    await code.runInWorker((a: number, b: { c: number }) => a + b.c, 1, { c: 2 }),
    await code
      .runInWorker(() => {
        throw new Error('failed there')
      })
      .catch((error: Error) => error.message),
  ])
  expect(results).toEqual([3, 'failed there'])
})

it('tells how much of an upload has gone out, and stops it when asked', async () => {
  const { steps, status, stopped } = await page.evaluate(async () => {
    const steps: number[] = []
    const send = (signal?: AbortSignal) =>
      code.plainHttp.post(`${location.origin}/upload`, new Blob(['x'.repeat(3_000_000)]), {
        headers: { 'Content-Type': 'application/octet-stream' },
        onUploadProgress: ({ loaded }) => steps.push(loaded),
        signal,
      })
    const { status } = await send()
    const { code: stopped } = await send(AbortSignal.timeout(0)).catch(error => error)
    return { steps, status, stopped }
  })
  expect(status).toBe(200)
  expect(steps).toContain(3_000_000)
  expect(stopped).toBe('ERR_CANCELED')
})

it('measures texts', async () => {
  const [short = 0, long = 0] = await page.evaluate(() =>
    ['消息', '消息消息'].map(text => code.getFontWidth(text, 'normal 14px sans-serif')),
  )
  expect(short).toBeGreaterThan(20)
  expect(long).toBeCloseTo(short * 2)
})
