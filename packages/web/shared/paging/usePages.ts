import { type Ref, computed, ref } from 'vue'
import type { ServiceError } from '#http'
import { useAnswer } from '../useAnswer'

export const pageSize = 20

/** As much of a list as its end needs. */
export interface ListPages {
  isLoading: Readonly<Ref<boolean>>
  hasFailed: Readonly<Ref<boolean>>
  isEnd: Readonly<Ref<boolean>>
  loadMore: () => void
  retry: () => void
}

export interface PagesOptions<Reply> {
  /** For the log. */
  event: string
  /** Pages count from 1. */
  ask: (pageNo: number) => Promise<Reply | ServiceError>
  /** Files a page. Says whether it brought anything new, and whether others follow. */
  take: (reply: Reply) => { isNew: boolean; hasMore: boolean }
  /** Where rows leave the list and come to it by themselves: how many there are. */
  held?: () => number
  /** 20, unless the service is asked for another number. */
  pageSize?: number
  /** Nobody is told of a failure but by the list itself. */
  isQuiet?: boolean
}

/**
 * Loads a list page by page. Each is asked for until the service answers, or until another list is wanted. `ListEnd`,
 * behind the last row, says when the next one is due.
 */
export function usePages<Reply>({
  event,
  ask,
  take,
  held,
  pageSize: size = pageSize,
  isQuiet,
}: PagesOptions<Reply>) {
  const isEnd = ref(false)
  /** The end was reached once, also when more has to be asked for since. */
  const isWhole = ref(false)
  /** The last page that has come. */
  const page = ref(0)
  let isRepeated = false
  let asked = 0

  /** Rows have come and gone since the last page, so pages are counted from what is there. */
  const nextPage = () => (held && page.value && !isRepeated ? Math.floor(held() / size) : page.value) + 1

  const { isLoading, hasFailed, load, drop } = useAnswer<Reply>({
    event,
    isQuiet,
    ask: () => ask((asked = nextPage())),
    take(reply) {
      const { isNew, hasMore } = take(reply)
      page.value = asked
      // rows that have moved down hide those behind them; a second such page is the service's last
      isEnd.value = !hasMore || (!isNew && isRepeated)
      isRepeated = !isNew
      if (isEnd.value) isWhole.value = true
      else if (isRepeated) load()
    },
  })
  // until somebody says which list it is
  isLoading.value = true

  function forget() {
    drop()
    page.value = 0
    isRepeated = isEnd.value = isWhole.value = false
  }

  return {
    isLoading,
    hasFailed,
    isEnd,
    isWhole,
    /** What has come says that others follow. */
    hasMore: computed(() => page.value > 0 && !isEnd.value),
    /** From the first page; what was loaded is the caller's to forget. */
    restart() {
      forget()
      load()
    },
    /** No list is wanted. */
    clear() {
      forget()
      isEnd.value = true
    },
    /** Goes on behind what is loaded. */
    loadMore() {
      if (!isLoading.value && !hasFailed.value && !isEnd.value) load()
    },
    retry: load,
    /** Rows have left: others may wait behind what is loaded. */
    goOn: () => void (isEnd.value = isRepeated = false),
  }
}
