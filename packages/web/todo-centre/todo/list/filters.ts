import { isInTimeRange } from '#common/timeRange'
import type { IMTodo } from '#im/cache/todos/todo'
import type { TimeWindow } from '../../centre/types'
import { DoneSortField, TodoSortOrder } from '../menuActions'
import { isChecked, todoTagIds } from '../risk/tags'
import type { PlanQuery } from './queryPlan'
import { pageSize } from '#web/shared/paging/usePages'

/** What the list is of, and in which order. */
export interface TodoFilters {
  /** 0: to do, 1: done. */
  status: 0 | 1
  keywords: string
  /** Ids of categories of either level. */
  catid: string[]
  /** Of the first level alone, where such a one was chosen. */
  catid1st: string[]
  time: TimeWindow
  /** Stands in place of category and time. */
  plan?: PlanQuery
  /** Any of these marks. */
  tagIds: string[]
  /** Only what the risk check has looked at. */
  isRiskCheck: boolean
  sortMode: TodoSortOrder
  timeMode: DoneSortField
}

export const allTime: TimeWindow = { startTime: '', endTime: '' }

export const noFilters = { keywords: '', catid: [], catid1st: [], time: allTime, plan: undefined }
export const noRisk = { tagIds: [], isRiskCheck: false }

type Order = Pick<TodoFilters, 'status' | 'keywords' | 'sortMode' | 'timeMode'>

/** A search shows the newest first, and so does what is done. */
const directionOf = ({ status, keywords, sortMode }: Order) =>
  status === 1 || keywords ? TodoSortOrder.TODO_DESC : sortMode

const timeFieldOf = ({ status, timeMode }: Order) => (status === 1 ? timeMode : DoneSortField.DONE_CREAT_TIME)

export function compareTodos(order: Order): (one: IMTodo, other: IMTodo) => number {
  const field = timeFieldOf(order)
  const direction = directionOf(order) === TodoSortOrder.TODO_ASC ? 1 : -1
  return (one, other) => direction * (one[field] - other[field])
}

/** Without a beginning there is no end either: what comes later belongs to it, too. */
const boundsOf = ({ startTime, endTime }: TimeWindow) =>
  startTime ? { createStartTs: startTime, createEndTs: endTime } : { createStartTs: '', createEndTs: '' }

function conditionsOf({ plan, time, catid, catid1st }: TodoFilters) {
  return plan ?? { ...boundsOf(time), catid1st, catid2nd: catid }
}

/** Sorted by when it was handled, the list is also narrowed down by that time. */
function timed<Conditions extends { createStartTs: unknown; createEndTs: unknown }>(
  filters: TodoFilters,
  conditions: Conditions,
) {
  if (timeFieldOf(filters) !== DoneSortField.DONE_FINISH_TIME) return conditions
  const { createStartTs: finishStartTs, createEndTs: finishEndTs, ...rest } = conditions
  return { ...rest, finishStartTs, finishEndTs }
}

/** A page of the list, as the service is asked for it. */
export function todoRequest(filters: TodoFilters, pageNo: number, userId = '') {
  const { status, keywords, tagIds, timeMode } = filters
  return {
    ...timed(filters, conditionsOf(filters)),
    userId,
    pageNo,
    pageSize,
    itemStatus: status === 1 ? 'unfolded_done' : 'todo',
    sortType: directionOf(filters),
    ...(status === 1 && { sortFiled: timeMode }),
    ...(tagIds.length && { tagIds }),
    ...(keywords && { keyword: keywords }),
  }
}

/** The clocks of the service and of this computer differ a little. */
const tolerance = 1000

/**
 * Whether a to-do belongs to the list. The service has looked at those of its pages; this is for the ones that come
 * in any other way.
 */
export function fitsFilters(todo: IMTodo, filters: TodoFilters): boolean {
  const { keywords, tagIds, isRiskCheck } = filters
  const { title = '', content = '', catid = '', catid1st = '', catid2nd = '' } = todo
  if (keywords && !title.includes(keywords) && !content.includes(keywords)) return false
  if (isRiskCheck ? !isChecked(todo) : tagIds.length && !todoTagIds(todo).some(id => tagIds.includes(id)))
    return false
  const conditions = conditionsOf(filters)
  const wanted = [...conditions.catid1st, ...conditions.catid2nd]
  const isWanted = !wanted.length || [catid, catid1st, catid2nd].some(id => id && wanted.includes(id))
  const range = { startTime: conditions.createStartTs, endTime: conditions.createEndTs }
  return isWanted && isInTimeRange(todo[timeFieldOf(filters)], range, tolerance)
}
