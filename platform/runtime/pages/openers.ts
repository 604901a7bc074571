import { setTimeout as sleep } from 'node:timers/promises'
import type { Core } from '#runtime/core'
import type { Handed, WindowChange, WindowQuestion, WindowUse } from '#runtime/messages/messageForm'
import type { ShownPage } from '#runtime/pages/page'
import type { LoadOptions, Page } from '#runtime/types'
import { WebPage } from '#runtime/pages/webPage'

/** Milliseconds for which a page waits before it leads its opener on: as a rule its document is there by then. */
const longestPart = 1000

interface Ties {
  opener?: ShownPage
  /** What the opener calls this window. */
  mark?: string
  /** Windows that must not know this page. */
  readonly disowned: Set<string>
  firstLoad?: Promise<void>
  parted?: Promise<void>
}

/** Who has opened whom. */
export class Openers {
  readonly #ties = new WeakMap<Page, Ties>()

  constructor(private readonly core: Core) {}

  #tiesOf(page: Page): Ties {
    const ties = this.#ties.get(page) ?? { disowned: new Set() }
    this.#ties.set(page, ties)
    return ties
  }

  of(page: Page) {
    return this.#tiesOf(page).opener
  }
  isKnown(page: Page) {
    const { opener, mark } = this.#tiesOf(page)
    return Boolean(opener && mark && !this.#tiesOf(opener).disowned.has(mark))
  }

  set(page: ShownPage, opener: ShownPage, mark?: string) {
    const firstLoad = new Promise<void>(done => page.once('started', done))
    Object.assign(this.#tiesOf(page), { opener, mark, firstLoad } satisfies Partial<Ties>)
    page.on('loaded', () => opener.origin === page.origin && this.#tellOpener(page, 'loaded'))
    page.on('closed', () => this.#tellOpener(page, 'closed'))
    opener.on('closed', () => page.tellPage('windowChanged', opener.id, 'closed'))
    page.renewPreload()
  }
  #tellOpener(page: Page, change: WindowChange) {
    this.of(page)?.tellPage('windowChanged', page.id, change)
  }

  /** The window with the mark is to know nothing of the page that has opened it. */
  disown(opener: ShownPage, mark: string) {
    this.#tiesOf(opener).disowned.add(mark)
    for (const page of this.core.pages.values()) {
      const ties = this.#tiesOf(page)
      if (ties.opener !== opener || ties.mark !== mark) continue
      const tell = () => page.tellPage('windowChanged', opener.id, 'closed')
      tell()
      // its document may have begun, and hear nothing yet
      page.once('domReady', tell)
      page.renewPreload()
    }
  }

  /** `url`: of the document, also where that stands for one that did not load. */
  navigated(page: ShownPage, url: string) {
    if (!page.url.startsWith('about:blank')) this.#tellOpener(page, 'shown')
    const ties = this.#tiesOf(page)
    // what a page has written has the rules of that page
    if (ties.opener && /^https?:/.test(url)) ties.parted = this.#part(page, ties.opener).catch(() => {})
  }

  async #policy({ heldFrames, frameId }: ShownPage) {
    const { status } = await heldFrames.channel.send('Network.getSecurityIsolationStatus', { frameId })
    return status.coop?.value ?? 'UnsafeNone'
  }
  /** A document may want to be apart from those of other sites, and then neither window knows the other one. */
  async #part(page: ShownPage, opener: ShownPage) {
    // the browser may still tell of the document before
    await Promise.race([new Promise<void>(done => page.once('domReady', done)), sleep(longestPart)])
    const [own, other] = await Promise.all([this.#policy(page), this.#policy(opener)])
    const isApart = own === other ? own !== 'UnsafeNone' && page.origin !== opener.origin : true
    if (!isApart || (own === 'UnsafeNone' && other === 'SameOriginAllowPopups')) return
    this.#tellOpener(page, 'closed')
    const ties = this.#tiesOf(page)
    if (ties.mark !== undefined) this.disown(opener, ties.mark)
    ties.opener = undefined
  }

  /** Ends once the page's document has no hold of a page that wants none. */
  parted(page: Page) {
    return this.#tiesOf(page).parted
  }

  /** Another page leads it on: from the page for which it was opened, which would come last otherwise. */
  async lead(page: ShownPage, url: string, options: LoadOptions) {
    await this.#tiesOf(page).firstLoad
    await page.load(url, options)
  }
}

/** Milliseconds. Two pages of one process wait for each other in vain. */
const patience = 5000
/** Questions of a page at a time: each while it does what the one before has led to. */
const deepest = 50

/** What pages do with the windows of pages that they have opened, or that have opened them. */
export function connectOpeners({ messages, pages, openers }: Core) {
  let last = 0
  const unanswered = new Map<number, { question: WindowQuestion; page: Page; give(answer: Handed): void }>()
  /** What a page waits for; the last one first. */
  const awaited = new WeakMap<Page, { origin: string; answer: Promise<Handed> }[]>()
  /** Pages that stand still until they have their answer. */
  const standing = new Map<Page, () => void>()

  /** Numbers of others say nothing: a page may name any. */
  const known = (from: Page, id: number) => {
    const page = pages.get(id)
    return page?.opener === from || (from.knowsOpener && from.opener === page) ? page : undefined
  }
  const isSame = (from: Page, page: Page) => /^https?:/.test(from.origin) && from.origin === page.origin

  function ask(from: Page, page: ShownPage, use: WindowUse) {
    const question = { number: ++last, from: from.id, origin: from.origin, use }
    let late: ReturnType<typeof setInterval>
    const answer = new Promise<Handed>(give => {
      unanswered.set(question.number, { question, page, give })
      const tell = (found: unknown) => found && give(found as Handed)
      // a document that is left by it needs no answer
      page.askPage('useWindow', question).then(tell, () => give({}))
      const error = 'the other page does not answer'
      late = setInterval(async () => (await page.isAsking()) || give({ error }), patience).unref()
    }).finally(() => {
      clearInterval(late)
      unanswered.delete(question.number)
    })
    awaited.set(from, [{ origin: from.origin, answer }, ...(awaited.get(from) ?? [])].slice(0, deepest))
    standing.get(page)?.()
  }

  /** Answers with what another page asks of this one meanwhile, if it has not `begun` with that: both would wait for ever. */
  async function wait(from: Page, begun: number): Promise<Handed | WindowQuestion> {
    const [own] = awaited.get(from) ?? []
    if (own?.origin !== from.origin) return {}
    const asked = new Promise<WindowQuestion>(found => {
      const look = () => {
        for (const { question, page } of unanswered.values())
          if (page === from && question.origin === from.origin && question.number > begun) found(question)
      }
      standing.set(from, look)
      look()
    })
    const reply = await Promise.race([asked, own.answer])
    standing.delete(from)
    if (!('number' in reply)) awaited.get(from)?.shift()
    return reply
  }

  messages.handleSync('runtime:useWindow', (from, begun: number, id: number, use: WindowUse) => {
    const page = known(from, id)
    if (!page) return {}
    if (!isSame(from, page)) return { error: 'foreign' }
    const open = [...unanswered.values()].filter(({ question }) => question.from === from.id)
    if (open.length >= deepest) return { error: 'too much recursion' }
    ask(from, page, use)
    return wait(from, begun)
  })

  messages.handleSync('runtime:answerWindow', (from, begun: number, number: number, answer: Handed) => {
    const { question, page, give } = unanswered.get(number) ?? {}
    if (page === from && question?.origin === from.origin) give?.(answer)
    return wait(from, begun)
  })

  /** As links do, so that who leads there is known. */
  messages.on('runtime:leadWindow', async (from, id: number, address: string) => {
    if (!(from instanceof WebPage) || !/^(https?|blob):/i.test(address)) return
    const handed = from.openings.takeHanded(address)
    await openers.parted(from)
    const page = known(from, id)
    const options = { referrer: handed?.referrer ?? from.url, post: handed?.postBody }
    if (page) await openers.lead(page, address, options).catch(() => {})
  })
  messages.on('runtime:disownWindow', (from, mark: string) => {
    if (from instanceof WebPage) openers.disown(from, mark)
  })
}
