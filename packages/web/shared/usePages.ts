import { onScopeDispose, ref } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { untilAnswered } from '#common/untilAnswered'

export const pageSize = 20

interface Pages<Item> {
  /** For the log. */
  event: string
  /** 20, unless the service is asked for another number. */
  pageSize?: number
  ask: (pageNo: number) => Promise<Item[]>
  /** Files a page. Says whether it brought anything new. */
  take: (page: Item[]) => boolean
  /** How many rows the list holds. */
  held: () => number
  begins?: () => void
}

interface Answer<Item> {
  success: (page: Item[], pageNo: number) => void
  error: (reason: unknown) => void
}

/**
 * Loads a list whose rows leave it as they are dealt with. Each page is asked for until the service answers, or until
 * the user wants another list.
 */
export function usePages<Item>({ event, pageSize: size = pageSize, ask, take, held, begins }: Pages<Item>) {
  /** Until somebody says which list it is, too. */
  const isLoading = ref(true)
  const hasFailed = ref(false)
  const isEnd = ref(false)
  /** The end was reached once, also when more has to be asked for since. */
  const isWhole = ref(false)
  const newest = newestRequest()
  onScopeDispose(newest.drop)

  /** Rows have come and gone since the last page, so pages are counted from what is there. */
  const nextPage = () => Math.floor(held() / size) + 1

  function load(pageNo = nextPage(), isFurther = false) {
    const isWanted = newest.begin()
    isLoading.value = true
    begins?.()
    const askPage = ({ success, error }: Answer<Item>) =>
      void ask(pageNo).then(page => success(page, pageNo), error)
    untilAnswered<Answer<Item>>(
      askPage,
      {
        success(page) {
          if (!isWanted()) return
          isLoading.value = hasFailed.value = false
          const isNew = take(page)
          if (page.length === size && !isNew && !isFurther) return load(pageNo + 1, true)
          if (page.length < size || !isNew) isEnd.value = isWhole.value = true
        },
        error: () => void (hasFailed.value = true),
      },
      { event, isWanted },
    )
  }

  return {
    isLoading,
    hasFailed,
    isEnd,
    isWhole,
    /** From the first page; what was loaded is the caller's to forget. */
    restart() {
      isEnd.value = isWhole.value = hasFailed.value = false
      load(1)
    },
    /** Goes on behind what is loaded. */
    loadMore() {
      if (!isLoading.value && !isEnd.value) load()
    },
    retry: () => load(),
    /** Rows have left: others may wait behind what is loaded. */
    goOn: () => void (isEnd.value = false),
  }
}
