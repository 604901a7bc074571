/*
 * Loads older to-dos from the service and puts them into the cache, from where the lists by status
 * and kind follow. `getHistoryTodo` pages back from the first cached to-do and allows one request
 * at a time, while `getHistoryTodo2` pages back within one list and allows one request for each
 * list. Both drop an answer that arrives after its session has ended.
 */
import type { BaseList, Callbacks, KWIMChat } from '#im/client'
import { KWIMCache } from '../cache'
import { IMTodoDigest } from '../digests/todoDigest'
import { currentSession } from '../session'
import { ALL } from '../templates/todoTypeCache'
import type { TodoUpdate } from '../types'
import type { IMTodo } from './todo'
import { oldestTime } from './todoList'

type Page = Callbacks<{ isEnd: boolean }>

const SIZE = 10

/** Caches a page from the service, the oldest first. */
function take(page: TodoUpdate[], isUpdateByTypeName = false): void {
  const time = ({ createTsLong }: TodoUpdate) => Number(createTsLong) || 0
  // Oldest first, because `updateCache` compares a to-do with the one before it to decide on
  // `showInterval`. A missing or unreadable time counts as 0 and goes first.
  for (const todo of [...page].sort((one, other) => time(one) - time(other))) {
    // The flag keeps new to-dos of one kind out of the list by status. If that list reached back
    // to 500 and a kind's page added 200, its next page would start before 200 and skip the other
    // kinds in between.
    KWIMCache.getTodoManager().updateCache({ ...todo, isUpdateByTypeName })
  }
}

/** There is nothing to do, whatever the conversation list still shows. */
function showNothing(): void {
  const digests = KWIMCache.getDigestManager()
  const entry = digests.getTodoDigest()
  if (entry instanceof IMTodoDigest) entry.message = undefined
  digests.updateCache({ id: KWIMCache.getConfig().TODO_CONFIG.id })
}

/** Older to-dos, page by page. */
export function todoHistory() {
  /** The lists for which a page is under way. */
  const loading = new WeakSet<BaseList<IMTodo>>()

  return {
    querying: false,

    getHistoryTodo({
      todoState,
      pageSize,
      success,
      error,
    }: { todoState?: string | number; pageSize?: number } & Page): void {
      // `querying` was copied onto the manager, so the flag is read and set there. A call during a
      // request ends without `success` or `error`.
      const todos = KWIMCache.getTodoManager()
      if (todos.querying) return
      todos.querying = true
      const isCurrent = currentSession()
      KWIMCache.chat.getHistoryTodo({
        beforeTs: todos.getFirst()?.createTsLong,
        todoState,
        pageSize,
        success(page) {
          if (!isCurrent()) return
          take(page)
          todos.querying = false
          // With the default of 10, a page of 7 is the last; a full page means asking once more.
          success?.({ isEnd: page.length < (pageSize || SIZE) })
        },
        error(reason) {
          todos.querying = false
          error?.(reason)
        },
      })
    },

    /** Of one status, and of one kind or of all. */
    getHistoryTodo2({
      status,
      typeName,
      limit = SIZE,
      skip = 0,
      success,
      error,
    }: { status: number; typeName?: string; limit?: number; skip?: number } & Page): void {
      const todos = KWIMCache.getTodoManager()
      const type = typeName === ALL ? '' : (typeName ?? '')
      const list = todos.listOf(todos.keyOf(status, type))
      if (loading.has(list)) return
      loading.add(list)
      const isCurrent = currentSession()
      const request: Parameters<KWIMChat['getHistoryTodo2']>[0] = {
        status: status === 0 ? 'todo' : 'done',
        type,
        skip,
        limit,
        beforeTs: oldestTime(list),
        success(answer) {
          // Released before the session check, so a dropped answer does not block the list.
          loading.delete(list)
          if (!isCurrent()) return
          const page = (Array.isArray(answer) ? answer : (answer.list ?? [])) as TodoUpdate[]
          // An empty page clears the conversation row only if it was asked for open to-dos of all
          // kinds and none are cached.
          if (page.length) take(page, Boolean(type))
          else if (status === 0 && !type && !list.length) showNothing()
          success?.({ isEnd: page.length < limit })
        },
        error(reason) {
          loading.delete(list)
          error?.(reason)
        },
      }
      KWIMCache.chat.getHistoryTodo2(request)
    },
  }
}
