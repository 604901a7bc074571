/*
 * Turns the filters of a notice list into a request to the service, and applies the same filters
 * on the client to notices that arrive later. Both sides and the sort order take their time field
 * from sortFieldOf, so a notice is placed by the same time that the service was asked to sort by.
 */
import { textOf } from '#common/json'
import { isInTimeRange } from '#common/timeRange'
import type { IMNotifyMessage } from '#im/cache/notifications/notifyMessage'
import type { CategoryNode, TimeWindow } from '../centre/types'
import { pageSize } from '#web/shared/paging/usePages'

export type Account = 'notify_app' | 'notify_alarm'
export type ReadType = 'unread' | 'read'
/** By the time at which a notification came, or was read. */
export type ReadSort = 'ctime' | 'utime'

export const typeOf = (account: Account) =>
  account === 'notify_alarm' ? ('ALARM' as const) : ('NOTIFY' as const)
export const sortKeyOf = (account: Account) => (account === 'notify_alarm' ? 'alarmReadSort' : 'workReadSort')

export interface NotifyFilters {
  account: Account
  readType: ReadType
  category?: CategoryNode
  time: TimeWindow
  keywords: string
  readSort: ReadSort
}

export const noTime: TimeWindow = { startTime: '', endTime: '' }

/** A search shows the newest first, whatever the order of the tab. */
export const sortFieldOf = ({ readType, keywords, readSort }: NotifyFilters): ReadSort =>
  readType === 'read' && !keywords ? readSort : 'ctime'

const timeOf = ({ dateline, utime }: IMNotifyMessage, field: ReadSort) =>
  field === 'utime' ? utime : dateline

/**
 * Newest first: a positive result puts the other notice ahead.
 */
export const compareNotices = (filters: NotifyFilters) => (one: IMNotifyMessage, other: IMNotifyMessage) =>
  timeOf(other, sortFieldOf(filters)) - timeOf(one, sortFieldOf(filters))

/** Ids of both levels: those of a whole category, or of something below it. */
function categoryOf(node?: CategoryNode) {
  // Without category fields the request covers all categories.
  if (!node?.cids.length || node.value === 'all_first') return {}
  const cids = node.cids.join(',')
  // The "cateAll" entry sits on the second level and has its parent's cid as pcid, but carries the
  // parent's cids, so it is asked for like the parent itself.
  if (node.pcid === 0 || node.type === 'cateAll') return { cateIds: cids }
  // For an entry "invitation" below "schedule" this gives cateIds "schedule" and catid2nd
  // "invitation".
  return { cateIds: String(node.pcid), catid2nd: cids }
}

export const noticeRequest = (filters: NotifyFilters, pageNo: number, userId?: string) => ({
  notifyType: typeOf(filters.account),
  userId,
  readStatus: filters.readType === 'read' ? ('READ' as const) : ('UNREAD' as const),
  pageNo,
  pageSize,
  startTs: filters.time.startTime,
  endTs: filters.time.endTime,
  sortFiled: sortFieldOf(filters),
  keyword: filters.keywords,
  ...categoryOf(filters.category),
})

export function isOfCategory({ catid }: { catid?: unknown }, { category }: NotifyFilters): boolean {
  // allCids also holds the categories below, so a notice filed under a child fits its parent. An
  // empty list restricts nothing.
  const all = category && category.value !== 'all_first' ? (category.allCids ?? category.cids) : []
  return !all.length || all.includes(textOf(catid))
}

/** Whether a notification that has just come belongs into the list. */
export function fitsFilters(notice: IMNotifyMessage, filters: NotifyFilters): boolean {
  const { keywords, time } = filters
  const { title = '', content = '' } = notice.notify ?? {}
  // A search looks at title and content alone and passes over category and time; the comparison is
  // case-sensitive.
  if (keywords) return title.includes(keywords) || content.includes(keywords)
  return isOfCategory(notice, filters) && isInTimeRange(timeOf(notice, sortFieldOf(filters)), time)
}
