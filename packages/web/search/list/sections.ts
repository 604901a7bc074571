import { computed } from 'vue'
import type { SearchCategory, SearchResults } from '../types'

/** So many categories have to have answered before the list may say that there is nothing. */
const awaited = 11

/**
 * The categories among all results, from the top down. Whoever is slow holds up nobody, and comes below what is there
 * by then: nothing moves away from under the pointer.
 */
export function useSections(results: () => SearchResults) {
  const all = computed(() => Object.values(results()) as SearchCategory[])

  const sections = computed<SearchCategory[]>(before => {
    const placed = (before ?? []).filter(category => all.value.includes(category))
    for (const category of all.value) {
      if (category.data.length && !placed.includes(category)) placed.push(category)
      // the others wait for their turn, but not for long
      if (category.isLoading && !category.isSlow && !placed.includes(category)) break
    }
    return placed
  })

  return {
    sections: computed(() => sections.value.filter(({ data }) => data.length)),
    isFinished: computed(() => all.value.slice(0, awaited).every(({ isLoading }) => !isLoading)),
  }
}
