import { computed, onScopeDispose, shallowRef, triggerRef } from 'vue'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import type { TodoRecord } from '#http/messageCenterRecords'
import { KWIMCache } from '#im/cache'
import type { TodoUpdate } from '#im/cache/types'
import { DBManager } from '#im/database'
import { follow, useUserStore } from '#web/base'
import { pageSize, usePages } from '#web/shared/paging/usePages'
import { DoneSortField, TodoSortOrder } from '../menuActions'
import { type TodoFilters, compareTodos, fitsFilters, noFilters, noRisk, todoRequest } from './filters'

/**
 * The to-dos that the service has for a list, as far as they are loaded, with those that have come since. They live
 * in the cache, which pushes change; the list is what there fits it.
 */
export function useTodoList() {
  const todos = KWIMCache.getTodoManager()
  const filters = shallowRef<TodoFilters>({
    ...noFilters,
    ...noRisk,
    status: 0,
    sortMode: TodoSortOrder.TODO_DESC,
    timeMode: DoneSortField.DONE_CREAT_TIME,
  })
  /** The ids that pages have brought. */
  const loaded = shallowRef(new Set<string>())
  let withLaterChanges = todos.changes.begin()
  /** To-dos that left while a page was on its way, which may still hold them. */
  const gone = new Set<string>()
  const pages = usePages({
    event: '获取待办列表',
    ask: askPage,
    take,
    held: (): number => rows.value.length,
    isQuiet: true,
  })
  const { isWhole } = pages

  const rows = computed(() => {
    follow(todos)
    const { status } = filters.value
    const present = follow(todos.listOf(todos.keyOf(status))).getAll()
    // read also while nothing is present: a page shows as soon as it is filed
    const ids = loaded.value
    const isListed = (id: string) => ids.has(id)
    const sorted = [...present].sort(compareTodos(filters.value))
    const last = isWhole.value ? sorted.length : sorted.findLastIndex(({ id }) => isListed(id))
    // What lies beyond the loaded part comes with its page.
    return sorted.filter(
      (todo, index) => isListed(todo.id) || (index <= last && fitsFilters(todo, filters.value)),
    )
  })

  async function askPage(pageNo: number): Promise<TodoRecord[]> {
    gone.clear()
    withLaterChanges = todos.changes.begin()
    const request = todoRequest(filters.value, pageNo, useUserStore().userInfo.vlt_user_id)
    const reply = await serviceApi.todoCenter.getTodolistByNet(request)
    if (!isError(reply) && reply.flag === 0) return reply.result ?? []
    logger.error({ message: '获取待办列表失败', extra: { res: reply, params: request } })
    throw reply
  }

  function put(update: TodoUpdate) {
    const todo = todos.updateCache(update)
    if (!todo) return
    // one that had left the list comes back to it
    todos.updateCacheByStatus(todo.id)
    loaded.value.add(todo.id)
  }

  function take(page: TodoRecord[]) {
    const isNew = page.some(({ primaryId }) => !loaded.value.has(String(primaryId)))
    const records = page.filter(({ primaryId }) => !gone.has(String(primaryId)))
    if (page.length) void DBManager.todoMessage.insertTodo(page.map(withLaterChanges))
    for (const record of records) put(withLaterChanges(record) as TodoUpdate)
    triggerRef(loaded)
    return { isNew, hasMore: page.length === pageSize }
  }

  let isOpen = true
  function restart() {
    if (!isOpen) return
    todos.clearCache()
    loaded.value = new Set()
    pages.restart()
  }

  onScopeDispose(() => {
    isOpen = false
    todos.destory()
  })

  return {
    filters,
    rows,
    ...pages,

    /** Another list: nothing of the one before stays. */
    change(changes: Partial<TodoFilters>) {
      filters.value = { ...filters.value, ...changes }
      restart()
    },
    isLoaded: (id: string) => loaded.value.has(id),
    /** A to-do has left the list: others may wait behind what is loaded. */
    left(id: string) {
      gone.add(id)
      pages.goOn()
    },
  }
}

export type TodoList = ReturnType<typeof useTodoList>
