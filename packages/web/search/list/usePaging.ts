import { computed, ref, watch } from 'vue'
import type { ListPages } from '#web/shared/paging/usePages'
import type { CategoryKey, SearchCategory } from '../types'

const drawnAtOnce = 50

/** The list of a category. Of one that came at once it draws as many rows as the user looks at; `nextPage` gets what is not there yet. */
export function usePaging(
  category: () => SearchCategory | undefined,
  nextPage: (type: CategoryKey) => Promise<void>,
) {
  const drawn = ref(drawnAtOnce)
  const isAsking = ref(false)
  /** The next page has brought nothing, though there is more. */
  const isMissing = ref(false)
  const held = () => category()?.allData.length ?? 0
  watch(held, () => void (isMissing.value = false), { flush: 'sync' })

  async function askForMore() {
    const shown = category()
    if (!shown) return
    const before = held()
    isAsking.value = true
    await nextPage(shown.type)
    isAsking.value = false
    isMissing.value = shown === category() && !shown.allNoMore && held() === before
  }

  const pages: ListPages = {
    isLoading: computed(() => isAsking.value || category()?.isLoading === true),
    hasFailed: computed(() => isMissing.value || category()?.hasFailed === true),
    isEnd: computed(() => category()?.allNoMore !== false && drawn.value >= held()),
    loadMore() {
      if (drawn.value < held()) drawn.value += drawnAtOnce
      else void askForMore()
    },
    retry: () => void askForMore(),
  }
  return { drawn, pages, startOver: () => void (drawn.value = drawnAtOnce) }
}
