import type { Core } from '#runtime/core'
import type { Handed, WindowQuestion, WindowUse } from '#runtime/messageForm'
import type { ShownPage } from '#runtime/page'
import type { Page } from '#runtime/types'
import { WebPage } from '#runtime/webPage'

/** Milliseconds. Two pages of one process wait for each other in vain. */
const patience = 5000
/** Questions of a page at a time: each while it does what the one before has led to. */
const deepest = 50

/** What pages do with the windows of pages that they have opened, or that have opened them. */
export function connectOpeners({ messages, pages }: Core) {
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
    await from.parted
    known(from, id)
      ?.lead(address, { referrer: handed?.referrer ?? from.url, post: handed?.postBody })
      .catch(() => {})
  })
  messages.on('runtime:disownWindow', (from, mark: string) => from instanceof WebPage && from.disown(mark))
}
