/** Cuts a list into consecutive slices: a transaction holds so many rows, a statement takes so many parameters. */
export function slicesOf<Item>(list: readonly Item[], size = 1000): Item[][] {
  return Array.from({ length: Math.ceil(list.length / size) }, (_, index) =>
    list.slice(index * size, (index + 1) * size),
  )
}
