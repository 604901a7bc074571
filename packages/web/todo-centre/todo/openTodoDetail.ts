import { logger } from '#common/logger'
import { reportUsage } from '#common/shell'
import type { IMTodo } from '#im/cache/todos/todo'
import { openTodo } from '#web/shared/openTodo'
import { appendAutoNextParams, buildAutoNextRecord, uploadAutoNextList } from './autoNext'

/** With a list the page of the to-do goes on to what follows there. */
export function openTodoDetail(todo: IMTodo, list?: IMTodo[]): void {
  if (!todo.webUrl) return
  const next = list && buildAutoNextRecord(list, todo)
  openTodo(todo, url => (next ? appendAutoNextParams(url, next) : url))
  if (next) void uploadAutoNextList(next)
  logger.info({ message: '待办消息打开外部链接', extra: { todoId: todo.id } })
  reportUsage({ dtxt: 'korvane_todo_openUrl' })
}
