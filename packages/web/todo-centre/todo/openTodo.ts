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

/** Whatever has a page in the to-do centre. */
type Opened = Pick<IMTodo, 'id' | 'webUrl' | 'spaceId' | 'tenant_id'> & {
  space?: { id?: string }
  businessData?: { httpUrl?: unknown }
}

/** Opens its page, if it has one. */
export function openPage(
  { webUrl, businessData, space, spaceId, tenant_id }: Opened,
  complete = (url: string) => url,
) {
  if (!webUrl) return
  const user = vuexBridge.getLogonUser()
  const tenantId = tenant_id || user?.tenant_id
  const address = pickHttpUrl(webUrl, textOf(businessData?.httpUrl))
  void pageActions
    .launchApp({
      url: complete(resolveVudUrl({ vudUrl: address, tenantId })),
      appId: '',
      spaceId: space?.id || spaceId || user?.qz_id,
      tenantId,
      moduleType: fromTodo,
    })
    .catch(() => {})
}

/** With a list the page of the to-do goes on to what follows there. */
export function openTodoPage(todo: IMTodo, list?: IMTodo[]): void {
  if (!todo.webUrl) return
  const next = list && buildAutoNextRecord(list, todo)
  openPage(todo, url => (next ? appendAutoNextParams(url, next) : url))
  if (next) void uploadAutoNextList(next)
  logger.info({ message: '待办消息打开外部链接', extra: { todoId: todo.id } })
  reportUsage({ dtxt: 'korvane_todo_openUrl' })
}
