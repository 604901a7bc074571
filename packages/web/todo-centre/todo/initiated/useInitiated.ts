import { logger } from '#common/logger'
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

  const list = usePagedList({
    event: '我发起的待办',
    isQuiet: true,
    async ask(pageNo) {
      const { time, catid1st, catid2nd } = filter
      const query = {
        pageNo,
        pageSize,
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
    },
    read: ({ result }) => result ?? [],
    keyOf: ({ id }) => id,
    isMore: ({ result }) => result?.length === pageSize,
  })

  return {
    ...list,
    /** Begins anew; without a filter with all of it. */
    change(changes: Partial<typeof noFilter> = noFilter) {
      filter = { ...filter, ...changes }
      list.restart()
    },
  }
}
