/**
 * For requests that make something, and may have made it though nobody has answered: what is there now and was not
 * before the first of them is theirs. Without a list nothing is found.
 */
export async function newcomerFinder<Item>(
  ask: () => Promise<readonly Item[] | undefined>,
  keyOf: (item: Item) => unknown,
) {
  const before = await ask()
  const known = new Set(before?.map(keyOf))
  return async (isMeant: (item: Item) => boolean): Promise<Item | undefined> => {
    const now = before && (await ask())
    return now?.find(item => !known.has(keyOf(item)) && isMeant(item))
  }
}

export type FindNewcomer<Item> = Awaited<ReturnType<typeof newcomerFinder<Item>>>
