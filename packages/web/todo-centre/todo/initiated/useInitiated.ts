import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { getTimeRange } from '#common/timeRange'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { usePagedList } from '#web/shared/paging/usePagedList'
import { pageSize } from '#web/shared/paging/usePages'
import type { TimeWindow } from '../../centre/types'

/** Without a time that somebody chose, the list ends with the present moment. */
const noFilter = {
  catid1st: [] as string[],
  catid2nd: [] as string[],
  time: undefined as TimeWindow | undefined,
}

/** What the user started, page by page. */
export function useInitiated(keywords: () => string) {
  let filter = noFilter

  async function ask(pageNo: number, size = pageSize) {
    const { time, catid1st, catid2nd } = filter
    const query = {
      pageNo,
      pageSize: size,
      catid1st,
      catid2nd,
      initiateStartTs: Number(time?.startTime) || Number(getTimeRange('lastYearToNow').startTime),
      initiateEndTs: time ? time.endTime : Date.now(),
      keyword: keywords(),
      userId: vuexBridge.getLogonUser()?.vlt_user_id,
    }
    const reply = await serviceApi.todoCenter.getInitiateList(query)
    if (isError(reply)) logger.error({ message: '我发起的待办获取失败', extra: { reply, query } })
    return reply
  }

  const list = usePagedList({
    event: '我发起的待办',
    isQuiet: true,
    ask,
    read: ({ result }) => result ?? [],
    keyOf: ({ id }) => id,
    isMore: ({ result }) => result?.length === pageSize,
  })

  const updates = newestRequest(() => filter)

  /** What has become of the listed ones, and what is new. The user keeps his place among them. */
  async function update() {
    if (list.isLoading.value) return
    const isWanted = updates.begin()
    const pages = Math.ceil(list.data.value.length / pageSize) || 1
    const reply = await ask(1, pages * pageSize)
    if (!isWanted() || isError(reply) || !reply.result) return
    const ids = new Set(reply.result.map(({ id }) => id))
    list.data.value = [...reply.result, ...list.data.value.filter(({ id }) => !ids.has(id))]
  }

  return {
    ...list,
    update,
    /** Begins anew; without a filter with all of it. */
    change(changes: Partial<typeof noFilter> = noFilter) {
      filter = { ...filter, ...changes }
      list.restart()
    },
  }
}
