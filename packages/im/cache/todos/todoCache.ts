import type { Clock } from '#common/clock'
import { applicationStates } from './applications'
import { todoHistory } from './history'
import { todoReceipts } from './receipts'
import { TodoStore } from './todoList'

export type { PendingQuery, TodoHandlers } from './applications'

/** The to-dos, and what the user does with them. */
export type TodoCache = ReturnType<typeof createTodoCache>

export function createTodoCache(clock: Clock) {
  const todos = Object.assign(new TodoStore(), applicationStates(clock), todoHistory(), todoReceipts())
  return Object.assign(todos, {
    destory(): void {
      todos.removeHandlers()
      // A page still under way would otherwise keep `getHistoryTodo` blocked.
      todos.querying = false
      todos.clearCache()
    },
  })
}
