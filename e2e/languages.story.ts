import { readFileSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import puppeteer, { type Browser } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '#service'
import { applications } from '#service/company/applications'
import { segments } from '#service/segments/index'
import { findChromium } from '../scripts/setup.js'

let service: Service
let browser: Browser
beforeAll(async () => {
  service = await startService()
  const args = ['--user-agent=locale=en_US', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])]
  browser = await puppeteer.launch({ executablePath: findChromium(), args })
  const value = service.control.tokens(1001).accessToken
  await browser.setCookie({ name: 'a00', value, domain: new URL(service.url).hostname })
})
afterAll(async () => {
  await browser?.close()
  await service?.stop()
})

const folder = join(import.meta.dirname, '../platform/service')
/** What the people of the company have written stays as it is. */
const written = [
  ...readdirSync(join(folder, 'company'), { recursive: true, encoding: 'utf8' }).map(
    name => `company/${name}`,
  ),
  'work/sample.ts',
  'segments/applications/journals.ts',
  'segments/workCircle/index.ts',
  'segments/erp.ts',
]
  .filter(name => name.endsWith('.ts'))
  .map(name => readFileSync(join(folder, name), 'utf8'))
  .join('')

/** Where others try the browser. */
const trial = '/static/apps/browser'

/** The addresses that answer with a web page. */
async function pages() {
  const known = segments.flatMap(({ prefix, routes }) =>
    Object.keys(routes).flatMap(route =>
      /^GET [^:]*$/.test(route) ? service.url + prefix + route.slice(4) : [],
    ),
  )
  const found = [...known, ...applications(service.url).map(({ url }) => url)].map(async address => {
    const reply = await fetch(address)
    return !address.endsWith(trial) && reply.ok && reply.headers.get('content-type')?.startsWith('text/html')
      ? [address]
      : []
  })
  return (await Promise.all(found)).flat()
}

it('says nothing in Chinese by itself where the client speaks English', async () => {
  const left = await pages()
  expect(left.length).toBeGreaterThan(50)
  const said: string[] = []
  async function read() {
    const page = await browser.newPage()
    for (let address = left.pop(); address; address = left.pop()) {
      await page.goto(address, { waitUntil: 'networkidle0' })
      const { all, headings } = await page.evaluate(() => ({
        all: [
          document.title,
          document.body.innerText,
          ...[...document.querySelectorAll('[aria-label], [title], [placeholder]')].flatMap(element =>
            ['aria-label', 'title', 'placeholder'].map(name => element.getAttribute(name) ?? ''),
          ),
        ].join('\n'),
        headings: [...document.querySelectorAll('th, h2, nav')]
          .map(({ textContent }) => textContent)
          .join('\n'),
      }))
      const words = [
        ...(all.match(/[一-龥]+/g) ?? []).filter(word => !written.includes(word)),
        ...(headings.match(/[一-龥]+/g) ?? []),
      ]
      if (words.length) said.push(`${new URL(address).pathname}: ${[...new Set(words)].join(' ')}`)
    }
  }
  await Promise.all(Array.from({ length: 6 }, read))
  expect(said).toEqual([])
})
