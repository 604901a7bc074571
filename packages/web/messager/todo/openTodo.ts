import { logger } from '#common/logger'
import { textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { reportUsage } from '#common/shell'
import { vuexBridge } from '#common/vuexBridge'
import { pickHttpUrl, resolveVudUrl } from '#http/links'
import type { IMTodo } from '#im/cache/todos/todo'

/** Where an application is opened from, as its resolver counts the places. */
const fromTodo = 1

/** Opens the page of a to-do, if it has one. */
export function openTodoPage(todo: IMTodo, withNext = (url: string) => url): void {
  if (!todo.webUrl) return
  const user = vuexBridge.getLogonUser()
  const tenantId = todo.tenant_id || user?.tenant_id
  const spaceId = todo.space?.id || todo.spaceId || user?.qz_id
  const address = pickHttpUrl(todo.webUrl, textOf(todo.businessData?.httpUrl))
  const url = withNext(resolveVudUrl({ vudUrl: address, tenantId }))
  void pageActions.launchApp({ url, appId: '', spaceId, tenantId, moduleType: fromTodo }).catch(() => {})
  logger.info({ message: '待办消息打开外部链接', extra: { todoId: todo.id } })
  reportUsage({ dtxt: 'korvane_todo_openUrl' })
}
