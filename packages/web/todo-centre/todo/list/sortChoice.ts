import { systemClock } from '#common/clock'
import { logger } from '#common/logger'
import { DBManager } from '#im/database'
import { changeCentreSettings, readCentreSettings } from '../../centre/settings'
import type { CentreSettings } from '../../centre/types'
import { DoneSortField, TodoSortOrder } from '../menuActions'
import type { TodoFilters } from './filters'

export type SortChoice = Pick<TodoFilters, 'sortMode' | 'timeMode'>

/** Where older clients kept the user's order. */
const legacyKey = (status: number) => (status === 0 ? 'todo_sortByTime' : 'done_sortByTime')
export const getTodoSortCacheKey = () => legacyKey(0)
export const readTodoSortCache = (status: number) =>
  DBManager.manager.readCache({ keyword: legacyKey(status) })
export const saveTodoSortCache = (status: number, value: string) =>
  DBManager.manager.saveCache({ keyword: legacyKey(status), value })

const { TODO_ASC, TODO_DESC } = TodoSortOrder
const { DONE_CREAT_TIME, DONE_FINISH_TIME } = DoneSortField

export const todoSortOf = (sortMode: TodoSortOrder): CentreSettings => ({
  todoSort: { sortFiled: DONE_CREAT_TIME, sortType: sortMode },
})
export const doneSortOf = (timeMode: DoneSortField): CentreSettings => ({
  doneSort: { sortFiled: timeMode, sortType: 'desc' },
})

/** The user's orders; nothing while the service does not say them. A choice of an older client moves to the service. */
export async function readSortChoice(isWanted?: () => boolean): Promise<SortChoice | undefined> {
  const [settings, oldTodo, oldDone] = await Promise.all([
    readCentreSettings(isWanted),
    readTodoSortCache(0),
    readTodoSortCache(1),
  ])
  if (!settings) return void logger.warn({ message: '获取远端排序异常' })
  const order = settings.todoSort?.sortType ?? oldTodo
  const field = settings.doneSort?.sortFiled ?? (oldDone === 'finishTime' ? DONE_FINISH_TIME : '')
  const sortMode = order === TODO_ASC ? TODO_ASC : TODO_DESC
  const timeMode = field === DONE_FINISH_TIME ? DONE_FINISH_TIME : DONE_CREAT_TIME
  const moved = {
    ...(oldTodo && !settings.todoSort?.sortType && todoSortOf(sortMode)),
    ...(oldDone && !settings.doneSort?.sortFiled && doneSortOf(timeMode)),
  }
  if (Object.keys(moved).length) void changeCentreSettings(moved)
  return { sortMode, timeMode }
}

/** In ms. Longer the list does not wait for its order. */
const patience = 300

/** The order in which the list begins. One that comes too late is told of, for the list to begin anew. */
export async function firstSortChoice(
  isWanted: () => boolean,
  late: (choice: SortChoice) => void,
): Promise<SortChoice | undefined> {
  let isLate = false
  const asked = readSortChoice(isWanted).then(choice => {
    if (choice && isLate && isWanted()) late(choice)
    return choice
  })
  const choice = await Promise.race([
    asked,
    new Promise<undefined>(resolve => systemClock.after(patience, () => resolve(undefined))),
  ])
  isLate = true
  return choice
}
