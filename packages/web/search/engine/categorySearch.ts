import { logger } from '#common/logger'
import { useCommonStore } from '#web/base'
import type { CategoryKey, SearchCategory, SearchHit, SearchHost, SearchResults } from '../types'
import { pageSize } from './categories'
import { errorFun, showHits, successAjaxFun, successLocalFun } from './fills'
import type { CategoryRuns } from './runs'
import { type Source, type Sources, sources } from './sources'

export type OtherKey = keyof Sources

/** Their services send a page at a time. */
const paged: readonly CategoryKey[] = ['contacts', 'g_apps', 'subscriptions']
export const isPaged = (type: CategoryKey) => paged.includes(type)

const failures: Partial<Record<CategoryKey, string>> = {
  documents: '全局文件搜索失败',
  subscriptions: '全局订阅号搜索失败',
  group: '本地查询群组数据失败',
}

interface Parts {
  host: SearchHost
  runs: CategoryRuns
  results: () => SearchResults
  tellOnce(error: unknown): void
}

/** Asks the source of a category, shows what it has found, and asks again when it failed. */
export function categorySearch({ host, runs, results, tellOnce }: Parts) {
  function openAt<Hit extends SearchHit>(category: SearchCategory, hit: Hit) {
    category.allCount = category.totalData.indexOf(hit) + pageSize
    showHits(category)
    host.scrollToHit(hit)
  }

  /** A quiet search leaves what is shown until its answer is there. */
  return async function search<Key extends OtherKey>(
    type: Key,
    { page = 1, isQuiet = false } = {},
  ): Promise<void> {
    const category = results()[type] as SearchCategory<Key> | undefined
    if (!category) return
    const isWanted = runs.begin(category, isQuiet)
    let isFilled = isQuiet

    function take(found: Awaited<ReturnType<Source<Key>>>) {
      if (!isWanted()) return
      isFilled = true
      if (isPaged(type)) return successAjaxFun(category!, found, page)
      successLocalFun(category!, found.hits)
      category!.noMore = found.noMore ?? category!.noMore
      if (found.top) openAt(category!, found.top)
    }

    /** A part is better than nothing, but not than all that was found before. */
    function show(part: Awaited<ReturnType<Source<Key>>>) {
      if (!isQuiet || !category!.totalData.length) take(part)
    }

    try {
      const { keyword } = host
      const find = sources[type] as Source<Key>
      take(await find({ keyword, page, status: category.status, host, show }))
      if (!isWanted()) return
      runs.end(category)
    } catch (error) {
      if (!isWanted()) return
      if (useCommonStore().onLine)
        logger.error({ message: failures[type] ?? '全局搜索模块请求失败', extra: { type, error } })
      if (type === 'contacts') tellOnce(error)
      if (!isFilled) errorFun(category)
      runs.end(category, true)
      runs.retry(category, () => void search(type, { page, isQuiet: true }), error)
    }
  }
}
