import { setTimeout as sleep } from 'node:timers/promises'
import { type Channel, ProtocolError } from '#runtime/browser/connection'
import { OwnCookies, PartitionCookies } from '#runtime/requests/cookies'
import type { Core } from '#runtime/core'
import { Emitter } from '#runtime/emitter'
import { RuntimeError } from '#runtime/errors'
import type { ShownPage } from '#runtime/pages/page'
import type {
  CookieJar,
  Download,
  PageRequest,
  PermissionRequest,
  RequestAnswer,
  RequestHook,
  Session,
} from '#runtime/types'
import { WebPage } from '#runtime/pages/webPage'

type MayHave = (request: PermissionRequest) => boolean | Promise<boolean>

/** Cookies, storage and rules of the pages of one partition. */
export class BrowserSession extends Emitter<{ download: [Download] }> implements Session {
  readonly cookies: CookieJar
  readonly #hooks = new Set<{ pattern: string; matches: RegExp; hook: RequestHook }>()
  #mayHave: MayHave = () => false

  constructor(
    private readonly core: Core,
    readonly partition: string,
  ) {
    super()
    this.cookies =
      partition === '' ? new OwnCookies(core.browser) : new PartitionCookies(work => this.#through(work))
  }

  onRequest(pattern: string, hook: RequestHook) {
    const entry = { pattern, matches: toExpression(pattern), hook }
    this.#hooks.add(entry)
    this.core.requests.hooksChanged(this)
    return () => {
      this.#hooks.delete(entry)
      this.core.requests.hooksChanged(this)
    }
  }

  get hookPatterns() {
    return [...this.#hooks].map(({ pattern }) => pattern)
  }

  async askHooks(request: PageRequest): Promise<RequestAnswer | undefined> {
    for (const { matches, hook } of this.#hooks) {
      const answer = matches.test(request.url) ? await hook(request) : undefined
      if (answer) return answer
    }
    return undefined
  }

  onPermission(mayHave: MayHave) {
    this.#mayHave = mayHave
  }
  mayHave(request: PermissionRequest) {
    return this.#mayHave(request)
  }

  async clear(
    what: readonly ('cache' | 'cookies' | 'databases' | 'storage')[] = ['cache', 'cookies', 'storage'],
  ) {
    const own = await this.core.windows.anyPage()
    const wants = (name: (typeof what)[number]) => what.includes(name)
    if (this.partition !== '') {
      // one that is there already may close meanwhile, and a slow disk takes its time
      const page = await this.#openEmpty(own)
      try {
        await page.clearData({
          ...(wants('cache') ? { cache: true } : {}),
          ...(wants('cookies') ? { cookies: true, sessionCookies: true, persistentCookies: true } : {}),
          ...(wants('databases') || wants('storage') ? { indexedDB: true } : {}),
        })
        // the element itself knows nothing of a site's workers and what they have kept
        if (wants('storage')) {
          await page.heldFrames.channel.send('Storage.clearDataForOrigin', { origin: '*', storageTypes })
        }
      } finally {
        page.close()
      }
      return
    }
    const { channel } = own.heldFrames
    if (wants('cache')) await channel.send('Network.clearBrowserCache')
    if (wants('cookies')) await this.cookies.clear()
    const types = wants('storage') ? storageTypes : wants('databases') ? 'indexeddb' : ''
    if (types) {
      await channel.send('Storage.clearDataForOrigin', { origin: this.core.origin, storageTypes: types })
    }
  }

  /** Pages close at any time, and all of them do when somebody signs out. Then another one does the work. */
  async #through<Result>(work: (page: Channel) => Promise<Result>): Promise<Result> {
    for (let tries = 1; ; tries++) {
      try {
        return await work((await this.#page()).heldFrames.channel)
      } catch (error) {
        if (tries === 5 || !isPageGone(error)) throw error
        await sleep(tries * 100)
      }
    }
  }

  /** The browser reaches a session through its pages alone. */
  async #page(): Promise<ShownPage> {
    const own = await this.core.windows.anyPage()
    if (this.partition === '') return own
    const pages = [...this.core.pages.values()]
    return pages.find(page => page.session === this && page.isAttached) ?? this.#openKeeper(own)
  }

  async #openEmpty(holder: ShownPage) {
    const page = new WebPage(this.core, 'guest', this, undefined, holder)
    await page.enter()
    return page
  }

  /** An empty page, while there is no other. It costs 20 MB, so it goes when it is not used. */
  async #openKeeper(holder: ShownPage) {
    const keeper = await this.#openEmpty(holder)
    setTimeout(() => keeper.close(), 10_000).unref()
    return keeper
  }
}

/** The browser has no name for it but this text. */
const isPageGone = (error: unknown) =>
  error instanceof ProtocolError
    ? error.message.endsWith('Session with given id not found.')
    : error instanceof RuntimeError && error.name === 'PageGone'

const storageTypes = 'local_storage,indexeddb,cache_storage,file_systems,service_workers'

const toExpression = (pattern: string) =>
  new RegExp(
    `^${pattern
      .split('*')
      .map(part => part.replace(/[.+?^${}()|[\]\\]/g, String.raw`\$&`))
      .join('.*')}$`,
  )
