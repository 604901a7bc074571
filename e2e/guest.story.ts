import { readFileSync, rmSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname } from 'node:path'
import type { Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { startClient } from './client'

let client: Awaited<ReturnType<typeof startClient>>
let page: Page
let site: Server
let address: string

beforeAll(async () => {
  site = createServer((request, response) => {
    if (request.url === '/report') {
      response.setHeader('Content-Disposition', 'attachment; filename="../report.txt"')
      return response.end('内容')
    }
    response.setHeader('Content-Type', 'text/html')
    if (request.url === '/frame')
      return response.end(`<script>parent.postMessage({ type: 'framed' }, '*')</script>`)
    response.end(`<title>${request.headers.cookie ?? ''}</title><p>${request.url}</p>`)
  })
  await new Promise<void>(done => site.listen(0, '127.0.0.1', done))
  address = `http://127.0.0.1:${(site.address() as AddressInfo).port}`
  client = await startClient()
  page = await client.page('index.html')
  await page.waitForFunction(() => 'korvane' in globalThis)
})
afterAll(async () => {
  await client?.stop()
  site.close()
})

it('lets a hosted page ask the page that shows it', async () => {
  const outcome = await page.evaluate(async url => {
    const heard: unknown[][] = []
    const guest = korvane.createGuest({ partition: 'persist:webview' })
    document.body.append(guest.element)
    guest.on('message', (channel, ...args) => {
      heard.push([channel, ...args])
      const [{ messageId, module }] = args as [{ messageId: string; module?: string }]
      const reply = { type: 'HOST_CALLBACK', messageSource: 'korvanePreload', messageId, value: module }
      if (channel === 'call-host-module') void guest.evaluate(`postMessage(${JSON.stringify(reply)}, '*')`)
    })
    await korvane.invoke('set-cookie', { cookies: [{ name: 'session', value: 'kept', url }] })
    await korvane.invoke('sync-cookies-to-partition', { partition: 'persist:webview' })
    const loaded = new Promise<void>(done => guest.on('loaded', done))
    guest.load(`${url}/hosted`)
    await loaded
    const answer = await guest.evaluate(`korvane.fs.existsSync('/tmp')`)
    await guest.evaluate(`postMessage('to itself', '*'), postMessage({ type: 'hello' }, '*')`)
    const inFrame = url.replace('127.0.0.1', 'foreign.localhost')
    await guest.evaluate(`new Promise(done => {
      const frame = document.createElement('iframe')
      frame.src = '${inFrame}/frame'
      addEventListener('message', () => setTimeout(done, 200), { once: true })
      document.body.append(frame)
    })`)

    const opened = new Promise(done => renderer.subscribeEvent('new-window', (_event, data) => done(data)))
    await korvane.invoke('listen-window-open', { id: await guest.id, tenantId: 't1' })
    await guest.evaluate(`void window.open('/next')`)
    return { answer, heard, opened: await opened, title: await guest.evaluate('document.title') }
  }, address)

  expect(outcome).toMatchObject({
    answer: 'fs-existsSync',
    title: 'session=kept',
    opened: { url: `${address}/next`, tenantId: 't1' },
  })
  const heard = outcome.heard as [string, { type?: string }, { frame?: string }][]
  expect(heard.map(([channel, { type }, { frame }]) => [channel, type, frame])).toEqual([
    ['call-host-module', undefined, undefined],
    ['ipc-message-from-webview', 'hello', undefined],
    ['ipc-message-from-webview', 'framed', address.replace('127.0.0.1', 'foreign.localhost')],
  ])
})

it('downloads quietly when the page asks so, under a free name', async () => {
  const download = (from: string) =>
    page.evaluate(
      url =>
        new Promise<{ state: string; savePath: string; remote: string }>(done => {
          renderer.unSubscribeEvent('done')
          renderer.subscribeEvent('done', (_event, record) => done(record))
          void korvane.invoke('web-download', { showAlert: false, downloadPath: url })
        }),
      from,
    )
  const files = [await download(`${address}/report`), await download(`${address}/report`)]
  const paths = files.map(({ savePath }) => savePath)
  const contents = paths.map(path => readFileSync(path, 'utf8'))
  paths.forEach(path => rmSync(path))
  expect(files).toMatchObject(Array(2).fill({ state: 'completed', remote: `${address}/report` }))
  expect(contents).toEqual(['内容', '内容'])
  expect(new Set(paths.map(path => dirname(path))).size).toBe(1)
  expect(new Set(paths).size).toBe(2)

  for (const nowhere of ['http://127.0.0.1:9/none', 'http://:none']) {
    expect(await download(nowhere)).toMatchObject({ state: 'interrupted' })
  }
})

it('gives the web page of a widget what it needs and no more', async () => {
  await page.evaluate(async url => {
    korvane.dataSync.receive('dataSync.scheduleData', data => Object.assign(globalThis, { schedule: data }))
    await korvane.invoke('browser.createWindow', 32768, {}, { location: { href: `${url}/widget` } })
  }, address)
  const widget = await client.page('/widget')
  const outcome = await widget.evaluate(async () => {
    const refused = (channel: 'win-hide' | 'korvane.getContext', ...args: unknown[]) =>
      korvane.invoke(channel, ...(args as [])).then(
        () => 'answered',
        (error: Error) => error.message,
      )
    korvane.dataSync.sendToMessager('dataSync.scheduleData', { today: 3 })
    return {
      kind: korvane.browserInfo.browserType,
      locale: await korvane.context.getLocale(),
      others: [await refused('win-hide'), await refused('korvane.getContext', 'userInfo')],
      renderer: typeof globalThis.renderer,
    }
  })
  expect(outcome).toEqual({
    kind: 32784,
    locale: 'zh_CN',
    others: [expect.stringContaining('win-hide'), expect.stringContaining('getContext')],
    renderer: 'undefined',
  })
  await page.waitForFunction(() => 'schedule' in globalThis)
  expect(await page.evaluate('schedule')).toEqual({ today: 3 })
})
