import { logger } from '#common/logger'
import { textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { pickHttpUrl, resolveVudUrl } from '#http/links'
import type { IMTodo } from '#im/cache/todos/todo'
import { appendAutoNextParams, buildAutoNextRecord, uploadAutoNextList } from './autoNext'

/** Where an application is opened from, as its resolver counts the places. */
const fromTodo = 1

/** Opens the page of a to-do, if it has one. With a list the page goes on to what follows there. */
export function openTodoPage(todo: IMTodo, list?: IMTodo[]): void {
  if (!todo.webUrl) return
  const user = vuexBridge.getLogonUser()
  const tenantId = todo.tenant_id || user?.tenant_id
  const spaceId = todo.space?.id || todo.spaceId || user?.qz_id
  const address = pickHttpUrl(todo.webUrl, textOf(todo.businessData?.httpUrl))
  const own = resolveVudUrl({ vudUrl: address, tenantId })
  const next = list && buildAutoNextRecord(list, todo)
  const url = next ? appendAutoNextParams(own, next) : own
  void pageActions.launchApp({ url, appId: '', spaceId, tenantId, moduleType: fromTodo }).catch(() => {})
  if (next) void uploadAutoNextList(next)
  logger.info({ message: '待办消息打开外部链接', extra: { todoId: todo.id } })
  reportUsage({ dtxt: 'korvane_todo_openUrl' })
}
