/*
 * Keeps a growing list of what the user has started and fetches it one page at a time. Every
 * request goes through load, which asks for the page after the last one that came and appends the
 * items whose ids are not yet listed. A change of the filter empties the list and asks again after
 * a short pause, while retry asks at once. The flags for loading, end and failure together decide
 * whether loadMore may ask.
 */
import { onScopeDispose, ref, shallowRef } from 'vue'
import { debounceCall } from '#common/calls'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { getTimeRange } from '#common/timeRange'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import type { InitiatedItem } from '#http/messageCenterRecords'
import { answered } from '../answered'
import { pageSize } from '#web/shared/usePages'
import { allTime } from '../list/filters'

const noFilter = { catid1st: [] as string[], catid2nd: [] as string[], time: allTime }

/** What the user started, page by page, the newest request first. */
export function useInitiated(keywords: () => string) {
  const items = shallowRef<InitiatedItem[]>([])
  const isLoading = ref(true)
  const hasFailed = ref(false)
  const isEnd = ref(false)
  const newest = newestRequest()
  onScopeDispose(newest.drop)
  let filter = noFilter
  /** Those that have come. The list may have grown at its head since. */
  let pages = 0

  function request(pageNo: number) {
    const { time, catid1st, catid2nd } = filter
    return {
      pageNo,
      pageSize,
      catid1st,
      catid2nd,
      initiateStartTs: Number(time.startTime) || Number(getTimeRange('lastYearToNow').startTime),
      initiateEndTs: Number(time.endTime) || 0,
      keyword: keywords(),
      userId: vuexBridge.getLogonUser()?.vlt_user_id,
    }
  }

  async function load() {
    const isWanted = newest.begin()
    isLoading.value = true
    // Built once outside ask, so however often ask runs it sends the same query. The count of
    // pages grows only after a reply without error, so a retry asks for the same page again.
    const query = request(pages + 1)
    const ask = async () => {
      const reply = await serviceApi.todoCenter.getInitiateList(query)
      if (isWanted()) hasFailed.value = isError(reply)
      if (isError(reply)) logger.error({ message: '我发起的待办获取失败', extra: { reply, query } })
      return reply
    }
    const reply = await answered('我发起的待办', ask, isWanted)
    isLoading.value = false
    if (isError(reply)) return
    if (!reply.result) logger.warn({ message: '我发起的待办结果为空', extra: { query } })
    pages++
    const page = reply.result ?? []
    const known = new Set(items.value.map(({ id }) => id))
    // Two new items at the head push two older ones onto the next page, where they turn up a
    // second time and are left out here.
    const fresh = page.filter(({ id }) => !known.has(id))
    items.value = [...items.value, ...fresh]
    isEnd.value = page.length < pageSize || !fresh.length
  }
  /** Quick changes of the filter ask once. */
  const loadSoon = debounceCall(() => void load(), 100)

  return {
    items,
    isLoading,
    hasFailed,
    isEnd,
    retry: () => void load(),
    loadMore() {
      // what the service has refused waits for the user
      if (!isLoading.value && !isEnd.value && !hasFailed.value) void load()
    },
    /** Begins anew; without a filter with all of it. */
    change(changes: Partial<typeof noFilter> = noFilter) {
      newest.drop()
      filter = { ...filter, ...changes }
      items.value = []
      pages = 0
      isEnd.value = hasFailed.value = false
      // Set before the request goes out, so that loadMore stays quiet during the 100 ms of delay.
      isLoading.value = true
      loadSoon()
    },
  }
}
