import { setTimeout as sleep } from 'node:timers/promises'
import type { Core } from '#runtime/core'
import type { Handed, WindowState, WindowUse } from '#runtime/messageForm'
import type { ShownPage } from '#runtime/page'
import type { Page } from '#runtime/types'

/** Milliseconds. Two pages of one process wait for each other in vain. */
const patience = 5000

/** What pages do with the windows of pages that they have opened, or that have opened them. */
export function connectOpeners({ messages, pages }: Core) {
  /** These stand still until another one has answered. */
  const waiting = new Set<Page>()

  /** Numbers of others say nothing: a page may name any. */
  const known = (from: Page, id: number) => {
    const page = pages.get(id)
    return page && (page.opener === from || from.opener === page) ? page : undefined
  }

  /** `origin`: what the runtime in the page says. Of a new document the browser may tell a moment later. */
  async function isSame(from: Page, origin: string, page: Page) {
    if (!/^https?:/.test(origin)) return false
    for (let turn = 0; from.origin !== origin && turn < 100; turn++) await sleep(10)
    return from.origin === origin && page.origin === origin
  }

  async function unlessLate(answer: Promise<unknown>, page: ShownPage): Promise<Handed> {
    const late = async () => {
      do await sleep(patience, undefined, { ref: false })
      while (await page.isAsking())
      return { error: 'the other page does not answer' }
    }
    return (await Promise.race([answer, late()])) as Handed
  }

  messages.handleSync(
    'runtime:windowState',
    async (from, origin: string, id: number): Promise<WindowState> => {
      const page = known(from, id)
      if (!page || page.closed) return { closed: true }
      if (/^(about:blank(#.*)?)?$/.test(page.url)) return { closed: false, url: 'about:blank' }
      return { closed: false, url: (await isSame(from, origin, page)) ? page.url : undefined }
    },
  )

  messages.handleSync('runtime:useWindow', async (from, origin: string, id: number, use: WindowUse) => {
    const page = known(from, id)
    if (!page) return {}
    if (!(await isSame(from, origin, page))) return { error: 'foreign' }
    // a document that is left by it needs no answer
    const answer = page.askPage('useWindow', from.id, origin, use).catch(() => ({}))
    // it does so as soon as it has its own answer
    if (waiting.has(page)) return {}
    waiting.add(from)
    return unlessLate(answer, page).finally(() => waiting.delete(from))
  })

  /** As links do, so that who leads there is known. */
  messages.on('runtime:leadWindow', (from, id: number, address: string) => {
    if (!/^https?:/i.test(address)) return
    known(from, id)
      ?.load(address, { referrer: from.url })
      .catch(() => {})
  })
}
