import type { CategoryHits, CategoryKey, SearchCategory } from '../types'
import { pageSize, previewSize } from './categories'

/** What a source has found. */
export interface Found<Hit> {
  hits: readonly Hit[]
  /** There is another page. */
  hasMore?: boolean
  /** Whether the tab with all results has shown everything, where the number of hits does not say it. */
  noMore?: boolean
  /** The list opens at this one. */
  top?: Hit
}

/** Shows as much of what is there as the tabs have room for. */
export function showHits(category: SearchCategory): void {
  const { totalData, allCount } = category
  category.data = totalData.slice(0, category.count)
  category.allData = totalData.slice(0, allCount)
  category.allNoMore = totalData.length <= allCount
  category.noMore = totalData.length <= category.count
}

/** A whole list has come. */
export function successLocalFun<Key extends CategoryKey>(
  category: SearchCategory<Key>,
  hits: readonly CategoryHits[Key][],
): void {
  category.totalData = hits
  category.allCount = pageSize
  showHits(category)
}

/** What tells the rows of the services that send pages apart. */
const keys: Partial<Record<CategoryKey, string>> = {
  contacts: 'memberId',
  g_apps: 'serviceCode',
  subscriptions: 'id',
}

/** A page has come. A row that was there already stays where it is. */
export function successAjaxFun<Key extends CategoryKey>(
  category: SearchCategory<Key>,
  { hits, hasMore }: Found<CategoryHits[Key]>,
  page: number,
): void {
  const key = keys[category.type] ?? 'id'
  const rows = new Map<unknown, CategoryHits[Key]>()
  for (const hit of [...(page === 1 ? [] : category.totalData), ...hits]) {
    const id = (hit as Record<string, unknown>)[key]
    if (!rows.has(id)) rows.set(id, hit)
  }
  category.totalData = category.allData = [...rows.values()]
  category.data = category.totalData.slice(0, previewSize)
  category.noMore = category.totalData.length <= previewSize
  category.allPage = page
  category.allNoMore = !hasMore
}

export function errorFun(category: SearchCategory): void {
  category.data = category.allData = category.totalData = []
}
