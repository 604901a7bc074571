import { type ShellMessages } from '#constant/channels'
import { type Page, type Runtime } from '#runtime/types'

/** Carries messages from page to page, and remembers which page had which other one opened. */
export function createRelay(runtime: Pick<Runtime, 'page'>) {
  const openedBy = new WeakMap<Page, Set<unknown>>()

  const noteOpened = (opener: Page, opened: unknown) => {
    const known = openedBy.get(opener) ?? new Set()
    openedBy.set(opener, known.add((opened as { webContentsId?: unknown } | undefined)?.webContentsId))
  }

  return {
    opened: (page: Page, id: unknown) => id !== undefined && !!openedBy.get(page)?.has(id),
    carry(_from: Page, { webContentsId, channel, args }: ShellMessages['sendToWebContents'][0]) {
      const target = runtime.page(webContentsId)
      if (!target) return
      const list: unknown[] = Array.isArray(args) ? args : [args]
      if (channel === 'browser.windowOpened') noteOpened(target, list[0])
      target.send(channel, ...list)
    },
  }
}
