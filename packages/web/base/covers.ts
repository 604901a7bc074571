/**
 * A page of others keeps the hand to itself: nothing tells that a dialog or card has come over it, but that it is new in
 * the document.
 */
export function followCovers() {
  let cameAt = new WeakMap<Node, number>()
  let isWatching = false
  const observer = new MutationObserver(records => {
    const now = performance.now()
    for (const { addedNodes } of records) for (const node of addedNodes) cameAt.set(node, now)
  })

  return {
    /** Only while the hand is in such a page. */
    watch(isWanted: boolean) {
      if (isWanted === isWatching) return
      isWatching = isWanted
      if (isWanted) observer.observe(document.body, { childList: true, subtree: true })
      else observer.disconnect()
      if (isWanted) cameAt = new WeakMap()
    },
    /** When the element came, or what it lies in; by the clock of events. */
    since(element: Element): number {
      let newest = -Infinity
      for (let node: Element | null = element; node; node = node.parentElement)
        newest = Math.max(newest, cameAt.get(node) ?? newest)
      return newest
    },
  }
}
