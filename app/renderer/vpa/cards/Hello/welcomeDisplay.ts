interface Suggestion {
  isTop?: unknown
}

/** A page of suggestions: what is pinned stands on each of them. */
export function createWelcomeDisplayInfo<Item extends Suggestion>(
  list: readonly Item[],
  index: number,
  size: number,
) {
  const pinned = list.filter(({ isTop }) => isTop)
  const others = list.filter(({ isTop }) => !isTop)
  const end = index + (size - pinned.length)
  return {
    list: pinned.length > size ? pinned.slice(0, size) : [...pinned, ...others.slice(index, end)],
    nextIndex: end >= others.length || end <= index ? 0 : end,
  }
}
