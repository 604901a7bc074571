import { computed, watch } from 'vue'
import type { SearchCategory, SearchResults } from '../types'

/** So many categories have to have answered before the list may say that there is nothing. */
const awaited = 11

/**
 * The categories among all results, from the top down: none pushes in above another one. Whoever is slow keeps a line
 * for himself, and what stands below him waits no longer.
 */
export function useSections(results: () => SearchResults, isInUse: () => boolean) {
  const all = computed(() => Object.values(results()) as SearchCategory[])
  /** Those that had their turn keep it while they are looked through again. */
  const placed = new WeakSet<SearchCategory>()

  const sections = computed(() => {
    const end = all.value.findIndex(category => {
      if (!category.isLoading || category.isSlow) placed.add(category)
      return !placed.has(category)
    })
    const shown = end < 0 ? all.value : all.value.slice(0, end)
    return shown.filter(({ data, isLoading }) => data.length || isLoading)
  })

  /** What comes late opens only while nobody is at the list, or rows would move away from under his hand. */
  watch(
    () => sections.value.filter(({ data }) => !data.length),
    (_, before) => {
      if (!isInUse()) return
      for (const late of before) if (late.data.length) late.isShow = false
    },
  )

  return {
    sections,
    isLoading: computed(() => all.value.every(({ isLoading }) => isLoading)),
    isFinished: computed(() => all.value.slice(0, awaited).every(({ isLoading }) => !isLoading)),
  }
}
