import type { Core } from '#runtime/core'
import type { ShownPage } from '#runtime/pages/page'
import type { ProcessInfo } from '#runtime/types'

interface BrowserProcessInfo {
  osProcessId: number
  type: string
  cpu?: number
  privateMemory?: number
  imageCache?: { size: number }
  scriptCache?: { size: number }
  cssCache?: { size: number }
  tasks: { title: string }[]
}

const types: Record<string, ProcessInfo['type']> = {
  browser: 'Browser',
  renderer: 'Tab',
  extension: 'Tab',
  gpu: 'GPU',
  utility: 'Utility',
  service_worker: 'Utility',
}

/** The browser looks once a second. Its first look cannot tell the processor's share, which is one between two. */
const read = `(event, looks) => new Promise(done => {
  const look = processes => {
    if (--looks) return
    chrome.processes[event].removeListener(look)
    done(Object.values(processes))
  }
  chrome.processes[event].addListener(look)
})`
const readTitles = `() => new Promise(done => chrome.processes.getProcessInfo([], false, found => done(Object.values(found))))`

/** What the browser says before a page's title. */
const prefixes = /^(App|Webview|Tab|Controlled Frame|Isolated Web App|Subframe): /

export class Processes {
  /** Of pages that have not gone on to another document since. */
  readonly #known = new WeakMap<ShownPage, Promise<number>>()
  readonly #watched = new WeakSet<ShownPage>()

  constructor(private readonly core: Core) {}

  async all(): Promise<ProcessInfo[]> {
    const found = await this.core.helper.call<BrowserProcessInfo[]>(read, 'onUpdatedWithMemory', 2)
    return found.map(({ osProcessId, type, cpu = 0, privateMemory = 0, tasks }) => {
      const titles = tasks.map(({ title }) => title.replace(prefixes, ''))
      return {
        pid: osProcessId,
        type: types[type] ?? 'Unknown',
        title: titles.join(', '),
        cpu,
        memory: privateMemory,
        pages: [...this.core.pages.values()].filter(page => titles.includes(page.title)).map(({ id }) => id),
      }
    })
  }

  async cachesOf(page: ShownPage) {
    const pid = await this.idOf(page)
    const found = await this.core.helper.call<BrowserProcessInfo[]>(read, 'onUpdated', 1)
    const { imageCache, scriptCache, cssCache } = found.find(({ osProcessId }) => osProcessId === pid) ?? {}
    return { images: imageCache?.size ?? 0, scripts: scriptCache?.size ?? 0, styles: cssCache?.size ?? 0 }
  }

  idOf(page: ShownPage): Promise<number> {
    const known = this.#known.get(page)
    if (known) return known
    const forget = () => void this.#known.delete(page)
    if (!this.#watched.has(page)) {
      this.#watched.add(page)
      page.on('crashed', forget)
      page.on('navigated', ({ inPage }) => inPage || forget())
    }
    const found = this.#find(page)
    this.#known.set(page, found)
    found.catch(forget)
    return found
  }

  /**
   * The browser names processes by their pages' titles alone. So the page shows one of its own for a moment, of
   * letters that take no room.
   */
  async #find(page: ShownPage) {
    const mark = page.id.toString(2).replaceAll('0', '\u200b').replaceAll('1', '\u200c')
    await page.askPage('markTitle', mark)
    try {
      for (let turn = 0; turn < 20; turn++) {
        const found = await this.core.helper.call<BrowserProcessInfo[]>(readTitles)
        const process = found.find(({ tasks }) => tasks.some(({ title }) => title.endsWith(`\u2060${mark}`)))
        if (process) return process.osProcessId
      }
      throw new Error('the browser tells of no process of the page')
    } finally {
      page.tellPage('markTitle', '')
    }
  }
}
