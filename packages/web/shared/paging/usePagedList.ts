import { shallowRef } from 'vue'
import type { Id } from '#http/requestParts'
import { type PagesOptions, usePages } from './usePages'

interface PagedListOptions<Reply, Item> extends Omit<PagesOptions<Reply>, 'take' | 'held'> {
  read: (reply: Reply) => readonly Item[]
  keyOf: (item: Item) => Id
  /** Whether the service has more than the `held` ones. */
  isMore: (reply: Reply, held: number) => boolean
  /** Hears of each page, once its items are there. */
  took?: (reply: Reply) => void
  /** Items leave it: pages are counted from those that are left. */
  shrinks?: boolean
}

/** A list that the service sends in pages. Who moves down in it meanwhile comes twice, and shows once. */
export function usePagedList<Reply, Item>({
  read,
  keyOf,
  isMore,
  took,
  shrinks,
  ...options
}: PagedListOptions<Reply, Item>) {
  const data = shallowRef<readonly Item[]>([])
  let isAnew = false

  const pages = usePages<Reply>({
    ...options,
    held: shrinks ? (): number => data.value.length : undefined,
    take(reply) {
      const before = isAnew ? [] : data.value
      isAnew = false
      const held = new Set(before.map(item => String(keyOf(item))))
      const page = read(reply)
      const fresh = page.filter(item => !held.has(String(keyOf(item))))
      data.value = [...before, ...fresh]
      took?.(reply)
      return { isNew: fresh.length > 0, hasMore: page.length > 0 && isMore(reply, data.value.length) }
    },
  })

  /** Begins again. What is shown stays until the first page has come. */
  function refresh() {
    isAnew = true
    pages.restart()
  }

  return {
    ...pages,
    data,
    refresh,
    restart() {
      data.value = []
      refresh()
    },
    clear() {
      data.value = []
      pages.clear()
    },
  }
}

/** Such a list, whatever it holds. */
export type PagedList = Omit<ReturnType<typeof usePagedList>, 'data'>
