import { type Ref, ref, watch } from 'vue'
import type { CategoryKey, SearchCategory } from '../types'

const drawnAtOnce = 50
const nearEnd = 200

/** Shows more of a category as its list is scrolled. `nextPage` gets what is not there yet. */
export function usePaging(
  list: Ref<HTMLElement | null>,
  category: () => SearchCategory | undefined,
  nextPage: (type: CategoryKey) => Promise<void>,
) {
  /** Of a long list that came at once, as many rows as the user has scrolled to. */
  const drawn = ref(drawnAtOnce)

  function goOn() {
    const shown = category()
    if (!shown) return
    if (drawn.value < shown.allData.length) drawn.value += drawnAtOnce
    else if (!shown.allNoMore) void nextPage(shown.type)
  }

  /** A list that does not fill its place cannot be scrolled, so it goes on by itself. */
  watch(
    () => category()?.allData,
    hits => {
      const { clientHeight = 0, scrollHeight = 0 } = list.value ?? {}
      if (hits?.length && clientHeight && scrollHeight <= clientHeight) goOn()
    },
    { flush: 'post' },
  )

  return {
    drawn,
    startOver() {
      drawn.value = drawnAtOnce
      list.value?.scrollTo(0, 0)
    },
    onScroll() {
      const { scrollTop = 0, clientHeight = 0, scrollHeight = 0 } = list.value ?? {}
      if (scrollTop && scrollTop + clientHeight + nearEnd >= scrollHeight) goOn()
    },
  }
}
