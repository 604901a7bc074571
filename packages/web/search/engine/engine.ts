/*
 * Holds one record per category and fills them by searching all sources side by side, or the
 * source of one tab. Messages have a search of their own; the other categories share one, and both
 * report to the same runs, which tell whether an answer is still wanted. The records are replaced
 * as a whole on a reset, so the helpers get functions that read the current ones.
 */
import { onScopeDispose, shallowRef, watch } from 'vue'
import { type Router, useRouter } from 'vue-router'
import { type Clock, systemClock } from '#common/clock'
import { isError } from '#http'
import { Toast, useCommonStore, useUserStore } from '#web/base'
import type { CategoryKey, SearchCategory, SearchEngine, SearchHost } from '../types'
import { newCategories, pageSize } from './categories'
import { type OtherKey, categorySearch, isPaged } from './categorySearch'
import { searchFileDetails } from './documents'
import { showHits } from './fills'
import { hitActions } from './hitActions'
import { messageSearch } from './messages'
import { categoryRuns } from './runs'

interface Surroundings {
  clock?: Clock
  router?: Router
}

/** Searches everything at once. It ends with the component that makes it. */
export function createSearchEngine(
  host: SearchHost,
  { clock = systemClock, router = useRouter() }: Surroundings = {},
): SearchEngine {
  const common = useCommonStore()
  const user = useUserStore()
  const runs = categoryRuns(clock)

  // Lives as long as the engine and is not emptied by a reset, so a new keyword does not repeat a
  // message.
  const said = new Set<string>()
  /** What a service says, the user reads once. Without a status nobody answered, which the window says already. */
  function tellOnce(error: unknown) {
    if (!isError(error) || !error.response.status || said.has(error.message)) return
    said.add(error.message)
    Toast(error.message)
  }

  const search = categorySearch({ host, runs, results: () => resultData.value, tellOnce })
  const messages = messageSearch({ host, runs, category: () => resultData.value.message })

  const again = (type: OtherKey) => () => void search(type)
  let cancel = () => {}
  // The arrow looks up cancel when the scope ends; passing cancel itself would hand over the empty
  // first function.
  onScopeDispose(() => cancel())
  /** Several ticks in a row are one choice. */
  function searchDocuments() {
    cancel()
    cancel = clock.after(300, () => {
      host.scrollToTop()
      void search('documents')
    })
  }
  const repeated: Partial<Record<CategoryKey, () => void>> = {
    documents: searchDocuments,
    pendingNotice: again('pendingNotice'),
    workNotice: again('workNotice'),
  }
  const open = hitActions({ host, router, openMessage: messages.open })
  const fresh = () => newCategories(open, repeated, Boolean(user.userSetting.superEntrance))
  const resultData = shallowRef(fresh())

  const find = ({ type, totalData }: SearchCategory) => {
    // Rows already shown stay until the new answer is there.
    const isQuiet = totalData.length > 0
    return type === 'message' ? messages.search(isQuiet) : search(type, { isQuiet })
  }

  watch(
    () => common.onLine,
    isOnline => {
      if (!isOnline || !host.keyword) return
      for (const category of Object.values(resultData.value)) if (category.hasFailed) void find(category)
    },
  )

  return {
    resultData,

    reset() {
      // Runs are dropped before the records change, so that a late answer is no longer wanted.
      runs.dropAll()
      resultData.value = fresh()
    },

    async init(tab = host.selectedTab) {
      if (!host.keyword) return
      const categories = Object.values(resultData.value)
      await Promise.all(categories.filter(({ type }) => tab === 'all' || type === tab).map(find))
    },

    getMessage: () => messages.search(),
    getGroup: () => search('group'),

    async nextPage(type) {
      const category = resultData.value[type]
      // A list that is complete or still loading has no next page to ask for.
      if (!category || category.allNoMore || category.isLoading) return
      if (type === 'message') return messages.nextPage()
      // Scrolling can call this repeatedly, and a second call must not ask for the same page.
      if (runs.isBusy(type)) return
      if (isPaged(type)) return search(type, { page: category.allPage + 1, isQuiet: true })
      // These lists are here as a whole, so the window just grows, say from 10 to 20 rows.
      category.allCount += pageSize
      showHits(category)
      if (type === 'documents') tellOnce(await searchFileDetails(resultData.value.documents))
    },

    restoreGlobalMessageAggregate: messages.restoreGlobalMessageAggregate,
  }
}
