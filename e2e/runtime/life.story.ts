import { existsSync, readFileSync } from 'node:fs'
import { createServer } from 'node:net'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { loaded, next, onEverySurface } from './stage'

/** Written to the disk when it ends. */
const inStore = (action: string) => `new Promise(done => {
  const opening = indexedDB.open('words')
  opening.onupgradeneeded = () => opening.result.createObjectStore('words')
  opening.onsuccess = () => {
    const transaction = opening.result.transaction('words', 'readwrite', { durability: 'strict' })
    const store = transaction.objectStore('words')
    const request = ${action}
    transaction.oncomplete = () => done(request.result)
  }
})`

onEverySurface(
  stage => {
    it('starts again with what was stored after the browser was killed, and is no program of its own', async () => {
      // Where desktops look for the programs of the user's menu.
      process.env.XDG_DATA_HOME = join(stage().folder, 'data')
      const runtime = await stage().start()
      const window = await runtime.windows.create({ page: 'index.html' })
      await window.page.evaluate(inStore(`store.put('kept', 'word')`))
      await window.page.evaluate(`localStorage.setItem('word', 'kept a second ago')`)
      await sleep(1200)
      const browser = (await runtime.processes()).find(process => process.type === 'Browser')
      const pending = window.page.evaluate('new Promise(() => {})').catch(error => error)
      const gone = next(runtime, 'browserGone')
      process.kill(browser!.pid, 'SIGKILL')
      expect(await gone).toEqual([expect.objectContaining({ signal: 'SIGKILL' })])
      expect(await pending).toBeInstanceOf(Error)
      expect(window.closed).toBe(true)
      await expect(window.page.evaluate('1')).rejects.toThrow()
      await stage().stop(runtime)

      const again = await stage().start()
      const page = (await again.windows.create({ page: 'index.html' })).page
      expect(await page.evaluate(inStore(`store.get('word')`))).toBe('kept')
      expect(await page.evaluate(`localStorage.getItem('word')`)).toBe('kept a second ago')
      await stage().stop(again)
      expect(existsSync(join(stage().folder, 'data/applications'))).toBe(false)
    })

    it('speaks to nobody on its own', async () => {
      const log = join(stage().folder, 'network.json')
      const runtime = await stage().start({
        profile: join(stage().folder, 'silent'),
        chromium: stage().chromiumWith(`--log-net-log=${log}`),
      })
      await runtime.windows.create({ page: 'index.html' })
      // The browser's own errands begin once its first page has loaded.
      await sleep(2000)
      await stage().stop(runtime)
      const hosts = readFileSync(log, 'utf8').match(/(?<="url":"https?:\/\/)[^/"]+/g)
      expect(hosts).toContain('127.0.0.1:8123')
      expect(hosts!.filter(host => !host.startsWith('127.'))).toEqual([])
    })

    it('refuses a profile in use, a taken port and a missing browser with a clear reason', async () => {
      const runtime = await stage().start()
      const window = await runtime.windows.create({ page: 'index.html' })
      await expect(stage().start()).rejects.toMatchObject({ name: 'ProfileInUse' })
      await loaded(window.page)
      expect(await window.page.evaluate('early')).toBe('object')

      const taken = createServer()
      await new Promise<void>(done => taken.listen(0, '127.0.0.1', done))
      const { port } = taken.address() as AddressInfo
      const profile = join(stage().folder, 'second')
      await expect(stage().start({ profile, debugPort: port })).rejects.toThrow(`port ${port} is taken`)
      taken.close()
      await expect(stage().start({ profile, chromium: '/nowhere/chromium' })).rejects.toMatchObject({
        name: 'BrowserMissing',
      })
      await stage().stop(runtime)
    })
  },
  { isFirstStart: true },
)
