import { computed, ref } from 'vue'
import type { ListPages } from './usePages'

/** A long list that is there at once, and drawn as far as the user looks: `size` rows of it. */
export function useGrowingList<Item>(list: () => readonly Item[], step = 60) {
  const size = ref(step)
  const pages: ListPages = {
    isLoading: ref(false),
    hasFailed: ref(false),
    isEnd: computed(() => size.value >= list().length),
    loadMore: () => void (size.value += step),
    retry() {},
  }
  return { size, pages, shown: computed(() => list().slice(0, size.value)) }
}
