import { computed } from 'vue'
import type { StoredMessage } from '#im/database/message/records'
import type { SearchPage } from '#im/database/message/searching'
import { usePagedList } from '#web/shared/paging/usePagedList'
import { endOfDay, startOfDay } from '#web/shared/search/days'
import { type ChatSearchHit, toHit } from './hits'
import type { ReadPage } from './storedPages'

export interface Conditions {
  keyword: string
  senderIds: readonly string[]
  /** First and last day, "yyyy-MM-dd", or none. */
  days: readonly string[]
}

export const isSearching = ({ keyword, senderIds, days }: Conditions) =>
  Boolean(keyword || senderIds.length || days.length)

const pageSize = 20

interface HitsOptions {
  readPage: ReadPage
  /** What is left out of the pages. */
  isWanted?: (row: StoredMessage) => boolean
  /** Without a condition everything is listed, not nothing. */
  listsAll?: boolean
}

/** What a search in a chat has found, newest first. A new search begins at once, and what comes late for an old one is dropped. */
export function useHits(
  oppositeId: string,
  { readPage, isWanted = () => true, listsAll = false }: HitsOptions,
) {
  let conditions: Conditions = { keyword: '', senderIds: [], days: [] }
  let beforeSessionVersion = 0
  const isWithHits = () => listsAll || isSearching(conditions)

  /** Rows that are not shown must not end the list. */
  const list = usePagedList<SearchPage, { id: string; hit?: ChatSearchHit }>({
    event: '会话内消息搜索',
    ask(page): Promise<SearchPage> {
      const { keyword, senderIds, days } = conditions
      const [first, last] = days
      return readPage({
        oppositeId,
        matchText: keyword,
        senderIds,
        startTime: first ? startOfDay(first) : undefined,
        endTime: last ? endOfDay(last) : undefined,
        beforeSessionVersion: page === 1 ? 0 : beforeSessionVersion,
        // where the list is read again, the user may be far down in it
        pageSize: page === 1 ? Math.max(pageSize, list.data.value.length) : pageSize,
      })
    },
    read: ({ result }) =>
      result.toReversed().map(row => ({ id: row.id, hit: isWanted(row) ? toHit(row) : undefined })),
    keyOf: ({ id }) => id,
    isMore: ({ page }) => page.hasMore,
    took: ({ page }) => void (beforeSessionVersion = page.nextSessionVersion),
  })

  return {
    ...list,
    hits: computed(() => list.data.value.flatMap(({ hit }) => hit ?? [])),
    search(wanted: Conditions) {
      conditions = wanted
      if (isWithHits()) list.restart()
      else list.clear()
    },
    /** Other messages have been stored. The hits stay where they are: one may be under the pointer, half pressed. */
    refresh: () => void (isWithHits() && list.refresh()),
  }
}
