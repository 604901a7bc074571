import { computed, watch } from 'vue'
import { type Fields, fieldsOf, textOf } from '#common/json'
import { $eventbus } from '#common/eventbus'
import { KWIMCache } from '#im/cache'
import type { TodoUpdate } from '#im/cache/types'
import { useBusEvents } from '#web/base'
import type { TodoList } from './useTodoList'

interface Followers {
  /** The service counts anew what waits in each category. */
  loadCategories: () => void
  /** Nothing waits any more, in no category and at no risk. */
  countAnew: () => void
  /** The service knows better what has been counted here. */
  countAgain: () => void
  count: (todo: Fields, type?: string) => void
  /** Nothing is left in the chosen category. */
  showAllCategories: () => void
}

const idOf = (detail: Fields) => textOf(detail.primaryId) || textOf(detail.id)

/** Keeps the list in step with what happens to to-dos elsewhere. The cache has taken the push in before. */
export function useLiveTodos(
  list: TodoList,
  { loadCategories, countAnew, countAgain, count, showAllCategories }: Followers,
): void {
  const todos = KWIMCache.getTodoManager()
  const { filters, rows, isEnd, isLoading } = list

  /** Something was there when the category was chosen. */
  let hasLeft = false
  watch(filters, () => void (hasLeft = false), { flush: 'sync' })
  const isBare = computed(
    () => filters.value.catid.length > 0 && !rows.value.length && isEnd.value && !isLoading.value,
  )
  watch(isBare, now => now && hasLeft && showAllCategories())

  /** Its row has gone by itself: the cache's lists follow each change (`im/cache/todos/todoList.ts`). */
  function leave(id: string) {
    hasLeft = true
    list.left(id)
  }

  /** Puts the to-do into the list of the status that it has now. */
  function file(detail: Fields) {
    const todo = todos.updateCache(detail as TodoUpdate)
    if (!todo) return
    todos.updateCacheByStatus(todo.id)
    if (todo.status !== filters.value.status && list.isLoaded(todo.id)) leave(todo.id)
  }

  useBusEvents({
    onTodoConnect({ data }) {
      for (const detail of data.map(fieldsOf)) file(detail)
      if (filters.value.status === 0) loadCategories()
    },
    onTodoUpdate({ detailData, type }) {
      const detail = fieldsOf(detailData)
      file(detail)
      count(detail, textOf(type))
      if (!KWIMCache.getTodoTypeManager().getCate(textOf(detail.catid1st))) loadCategories()
      $eventbus.$emit('todoCountChange', detail, textOf(type))
    },
    onTodoDone(_todo, push) {
      const detail = fieldsOf(fieldsOf(push?.attributes).detailData)
      const isChecked = filters.value.isRiskCheck && list.isLoaded(idOf(detail))
      count({ ...(isChecked && { warningCount: 0 }), ...todos.get(idOf(detail)), ...detail }, 'TODO_DONE')
      $eventbus.$emit('todoCountChange', detail, 'TODO_DONE')
      if (filters.value.status === 1) return file(detail)
      leave(idOf(detail))
    },
    onTodoCancel(given) {
      const detail = fieldsOf(given)
      if (!idOf(detail)) return
      count({ ...todos.get(idOf(detail)), ...detail }, 'TODO_IGNORE_CANCEL')
      $eventbus.$emit('todoCountChange', detail, 'TODO_IGNORE_CANCEL')
      file(detail)
    },
    onAllTodosIgnored: countAnew,
    todoCountChange(todo, change) {
      countAgain()
      if (change === 'TODO_DELETE') leave(idOf(fieldsOf(todo)))
    },
  })
}
