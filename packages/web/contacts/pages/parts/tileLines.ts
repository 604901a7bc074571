export interface TileSection<Item> {
  key: string
  title?: string
  items: readonly Item[]
}

/** What stands beside one another, or a section's title. */
export interface TileLine<Item> {
  key: string
  title?: string
  items: readonly Item[]
  isFirst: boolean
  isLast: boolean
}

/** Lays sections out in lines of so many columns. Of a closed section only the title is left. */
export function tileLines<Item>(
  sections: readonly TileSection<Item>[],
  columns: number,
  isClosed: (key: string) => boolean,
): TileLine<Item>[] {
  return sections.flatMap(({ key, title, items }) => {
    const count = isClosed(key) ? 0 : Math.ceil(items.length / columns)
    const lines: TileLine<Item>[] = Array.from({ length: count }, (_, index) => ({
      key: `${key} ${index}`,
      items: items.slice(index * columns, (index + 1) * columns),
      isFirst: index === 0,
      isLast: index === count - 1,
    }))
    return title === undefined ? lines : [{ key, title, items: [], isFirst: false, isLast: false }, ...lines]
  })
}
