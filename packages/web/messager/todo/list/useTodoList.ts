import { computed, onScopeDispose, ref, shallowRef, triggerRef } from 'vue'
import { newestRequest } from '#common/newestRequest'
import { untilAnswered } from '#common/untilAnswered'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import type { ToDoRecord } from '#http/messageCenterRecords'
import { KWIMCache } from '#im/cache'
import type { TodoUpdate } from '#im/cache/types'
import { DBManager } from '#im/database'
import { follow, useUserStore } from '#web/base'
import { DoneSortField, TodoSortOrder } from '../menuActions'
import {
  type TodoFilters,
  compareTodos,
  fitsFilters,
  noFilters,
  noRisk,
  pageSize,
  todoRequest,
} from './filters'

interface Answer {
  success: (page: ToDoRecord[], pageNo: number) => void
  error: (reason: unknown) => void
}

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
  /** To-dos that left while a page was on its way, which may still hold them. */
  const gone = new Set<string>()
  /** Until somebody says which list it is, too. */
  const isLoading = ref(true)
  const hasFailed = ref(false)
  const isEnd = ref(false)
  /** The end was reached once, also when more has to be asked for since. */
  const isWhole = ref(false)
  const newest = newestRequest()

  const rows = computed(() => {
    follow(todos)
    const { status } = filters.value
    const present = follow(todos.listOf(todos.keyOf(status))).getAll()
    const isListed = (id: string) => loaded.value.has(id)
    const sorted = [...present].sort(compareTodos(filters.value))
    const last = isWhole.value ? sorted.length : sorted.findLastIndex(({ id }) => isListed(id))
    // What lies beyond the loaded part comes with its page.
    return sorted.filter(
      (todo, index) => isListed(todo.id) || (index <= last && fitsFilters(todo, filters.value)),
    )
  })

  async function askPage(pageNo: number): Promise<ToDoRecord[]> {
    const request = todoRequest(filters.value, pageNo, useUserStore().userInfo.vlt_user_id)
    const reply = await serviceApi.todoCenter.getTodolistByNet(request)
    if (!isError(reply) && reply.flag === 0) return reply.result ?? []
    logger.error({ message: '获取待办列表失败', extra: { res: reply, params: request } })
    throw reply
  }

  /** To-dos have come and gone since the last page, so pages are counted from what is there. */
  const nextPage = () => Math.floor(rows.value.length / pageSize) + 1

  function put(update: TodoUpdate) {
    const todo = todos.updateCache(update)
    if (!todo) return
    // one that had left the list comes back to it
    todos.updateCacheByStatus(todo.id)
    loaded.value.add(todo.id)
  }

  function take(page: ToDoRecord[]): boolean {
    const isNew = page.some(({ primaryId }) => !loaded.value.has(String(primaryId)))
    const records = page.filter(({ primaryId }) => !gone.has(String(primaryId)))
    if (page.length) void DBManager.todoMessage.insertTodo(page)
    for (const record of records) put(record as TodoUpdate)
    triggerRef(loaded)
    return isNew
  }

  /** Asks until the service answers, or until the user wants another list. */
  function load(pageNo = nextPage(), isFurther = false) {
    const isWanted = newest.begin()
    isLoading.value = true
    gone.clear()
    const ask = ({ success, error }: Answer) =>
      void askPage(pageNo).then(page => success(page, pageNo), error)
    untilAnswered<Answer>(
      ask,
      {
        success(page) {
          if (!isWanted()) return
          isLoading.value = hasFailed.value = false
          const isNew = take(page)
          if (page.length === pageSize && !isNew && !isFurther) return load(pageNo + 1, true)
          if (page.length < pageSize || !isNew) isEnd.value = isWhole.value = true
        },
        error: () => void (hasFailed.value = true),
      },
      { event: '获取待办列表', isWanted },
    )
  }

  let isOpen = true
  function restart() {
    if (!isOpen) return
    todos.clearCache()
    loaded.value = new Set()
    isEnd.value = isWhole.value = hasFailed.value = false
    load(1)
  }

  onScopeDispose(() => {
    isOpen = false
    newest.drop()
    todos.destory()
  })

  return {
    filters,
    rows,
    isLoading,
    hasFailed,
    isEnd,

    /** Another list: nothing of the one before stays. */
    change(changes: Partial<TodoFilters>) {
      filters.value = { ...filters.value, ...changes }
      restart()
    },
    /** Goes on behind what is loaded. */
    loadMore() {
      if (!isLoading.value && !isEnd.value) load()
    },
    retry: () => load(),
    isLoaded: (id: string) => loaded.value.has(id),
    /** A to-do has left the list: others may wait behind what is loaded. */
    left(id: string) {
      gone.add(id)
      isEnd.value = false
    },
  }
}

export type TodoList = ReturnType<typeof useTodoList>
