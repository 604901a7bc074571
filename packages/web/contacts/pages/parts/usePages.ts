import { ref, shallowRef } from 'vue'
import { type ServiceError } from '#http'
import { type Id } from '#http/requestParts'
import { useAnswer } from './useAnswer'

interface PagesOptions<Reply, Item> {
  ask: (pageNum: number) => Promise<Reply | ServiceError>
  read: (reply: Reply) => readonly Item[]
  keyOf: (item: Item) => Id
  /** Whether the service has more than the `held` ones. */
  isMore: (reply: Reply, held: number) => boolean
  /** Hears of each page, once its items are there. */
  took?: (reply: Reply) => void
}

/**
 * A list that the service sends in pages. Who moves down in it meanwhile comes twice, and shows once; a page that failed
 * is the next one still.
 */
export function usePages<Reply, Item>({ ask, read, keyOf, isMore, took }: PagesOptions<Reply, Item>) {
  const data = shallowRef<readonly Item[]>([])
  const hasMore = ref(false)
  let page = 0

  const answer = useAnswer({
    ask: () => ask(page + 1),
    take(reply: Reply) {
      page++
      const held = new Set(data.value.map(item => String(keyOf(item))))
      const fresh = read(reply).filter(item => !held.has(String(keyOf(item))))
      data.value = [...data.value, ...fresh]
      hasMore.value = fresh.length > 0 && isMore(reply, data.value.length)
      took?.(reply)
    },
  })

  function clear() {
    answer.drop()
    page = 0
    data.value = []
    hasMore.value = false
  }

  function restart() {
    clear()
    answer.load()
  }

  return {
    data,
    hasMore,
    isLoading: answer.isLoading,
    hasFailed: answer.hasFailed,
    /** Asks for the next page, unless one is on its way. */
    loadMore: () => answer.isLoading.value || answer.load(),
    restart,
    clear,
  }
}

/** As much of such a list as its last line needs. */
export type Pages = Pick<ReturnType<typeof usePages>, 'hasMore' | 'isLoading' | 'hasFailed' | 'loadMore'>
