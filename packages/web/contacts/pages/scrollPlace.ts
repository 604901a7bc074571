import { nextFrame } from '#common/nextFrame'

const patience = 3000

const scrolled = (pane: HTMLElement) =>
  [...pane.querySelectorAll<HTMLElement>('.boxes, .list')].find(
    ({ scrollHeight, clientHeight }) => scrollHeight > clientHeight,
  )

export const scrollPlaceOf = (pane: HTMLElement | null): number => (pane && scrolled(pane)?.scrollTop) ?? 0

/** Scrolls back to a place once so much of the page is there, unless the user has begun to scroll by himself. */
export async function scrollBack(pane: HTMLElement, top: number): Promise<void> {
  const until = performance.now() + patience
  const over = new AbortController()
  for (const event of ['wheel', 'pointerdown', 'keydown']) {
    pane.addEventListener(event, () => over.abort(), { signal: over.signal, passive: true })
  }
  while (!over.signal.aborted && pane.isConnected && performance.now() < until) {
    const box = scrolled(pane)
    if (box && box.scrollHeight - box.clientHeight >= top) {
      box.scrollTop = top
      over.abort()
    }
    await nextFrame()
  }
  over.abort()
}
