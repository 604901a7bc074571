import { onScopeDispose, ref, shallowRef } from 'vue'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import type { StoredMessage } from '#im/database/message/records'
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
  { readPage, isWanted: belongs = () => true, listsAll = false }: HitsOptions,
) {
  const hits = shallowRef<readonly ChatSearchHit[]>([])
  const state = ref<'loading' | 'failed' | 'done'>('done')
  const newest = newestRequest()
  let conditions: Conditions = { keyword: '', senderIds: [], days: [] }
  let beforeSessionVersion = 0
  let hasMore = false

  function readNext() {
    const { keyword, senderIds, days } = conditions
    const [first, last] = days
    return readPage({
      oppositeId,
      matchText: keyword,
      senderIds,
      startTime: first ? startOfDay(first) : undefined,
      endTime: last ? endOfDay(last) : undefined,
      beforeSessionVersion,
      pageSize,
    })
  }

  /** Rows that are not shown must not end the list: it reads on until there is a page to see. */
  async function readOn(before: readonly ChatSearchHit[]) {
    const isWanted = newest.begin()
    const known = new Set(before.map(({ id }) => id))
    let found = before
    state.value = 'loading'
    try {
      do {
        const { result, page } = await readNext()
        if (!isWanted()) return
        ;({ hasMore, nextSessionVersion: beforeSessionVersion } = page)
        const rows = result.toReversed().filter(row => !known.has(row.id) && belongs(row))
        const shown = rows.flatMap(row => toHit(row) ?? [])
        for (const { id } of shown) known.add(id)
        hits.value = found = [...found, ...shown]
      } while (hasMore && found.length < before.length + pageSize)
      state.value = 'done'
    } catch (err) {
      if (!isWanted()) return
      logger.warn({ message: '会话内消息搜索失败', extra: { err } })
      hits.value = found
      state.value = 'failed'
    }
  }

  function search(wanted: Conditions) {
    conditions = wanted
    beforeSessionVersion = 0
    hasMore = false
    if (listsAll || isSearching(wanted)) return readOn([])
    newest.drop()
    hits.value = []
    state.value = 'done'
  }

  onScopeDispose(newest.drop)

  return {
    hits,
    state,
    search,
    loadMore: () => (hasMore && state.value === 'done' ? readOn(hits.value) : undefined),
    /** Goes on where it failed. */
    retry: () => readOn(beforeSessionVersion ? hits.value : []),
  }
}
