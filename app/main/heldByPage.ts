import type { Page } from '#runtime/types'

/** What a page has begun, by the names that it gave. It ends with the page's document. */
export function heldByPage<Held>(end: (held: Held) => void) {
  const all = new Map<Page, Map<string, Held>>()

  return function heldBy(page: Page): Map<string, Held> {
    const known = all.get(page)
    if (known) return known
    const own = new Map<string, Held>()
    all.set(page, own)
    const endAll = () => {
      own.forEach(end)
      own.clear()
    }
    page.on('navigated', ({ inPage }) => !inPage && endAll())
    page.on('crashed', endAll)
    page.once('closed', () => {
      endAll()
      all.delete(page)
    })
    return own
  }
}
