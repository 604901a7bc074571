import type { QueryPlan } from '#http/messageCenterRecords'
import type { CategoryNode, TimeWindow } from '../centre/types'

/** By when they were received: the oldest or the newest first. */
export const TodoSortOrder = { TODO_ASC: 'asc', TODO_DESC: 'desc' } as const
export type TodoSortOrder = (typeof TodoSortOrder)[keyof typeof TodoSortOrder]

/** What is done, by when it was received or handled; the newest first. */
export const DoneSortField = { DONE_CREAT_TIME: 'createTsLong', DONE_FINISH_TIME: 'finishTsLong' } as const
export type DoneSortField = (typeof DoneSortField)[keyof typeof DoneSortField]

/** What the bar above the list asks of it. */
export const TodoMenuAction = {
  CATEGORY_FILTER: 'category_filter',
  TIME_FILTER: 'time_filter',
  QUERY_FILTER: 'query_filter',
  MULTI_SELECT: 'multi_select',
  IGNORE_ALL: 'ignore_all',
  CATEGORY_EDIT: 'category_edit',
  TODO_SORT: 'todo_sort',
  DONE_SORT: 'done_sort',
} as const

export type TodoMenuCall =
  | [code: typeof TodoMenuAction.CATEGORY_FILTER, node: CategoryNode]
  | [code: typeof TodoMenuAction.TIME_FILTER, window: TimeWindow]
  | [code: typeof TodoMenuAction.QUERY_FILTER, plan: QueryPlan]
  | [code: typeof TodoMenuAction.MULTI_SELECT | typeof TodoMenuAction.IGNORE_ALL]
  | [code: typeof TodoMenuAction.TODO_SORT, order: TodoSortOrder]
  | [code: typeof TodoMenuAction.DONE_SORT, field: DoneSortField]
