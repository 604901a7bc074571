import type { Router } from 'vue-router'
import { ServiceCode, TodoWidgetMessage } from '#common/constants'
import { fieldsOf, textOf } from '#common/json'
import { sendMsgToWidge, winShow } from '#common/mainWindow'
import { reportUsage } from '#common/shell'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import type { TodoUpdate } from '#im/cache/types'
import { openTodo } from '#web/shared/openTodo'

const { TODO_REQUEST_COUNT, TODO_COUNT_REPLY, TODO_GOTO, TODO_OEPN } = TodoWidgetMessage

function openFromWidget(record: TodoUpdate) {
  const id = textOf(record.id) || textOf(record.primaryId)
  if (id) void serviceApi.todoCenter.sendTodoRead({ primaryId: id })
  const todos = KWIMCache.getTodoManager()
  const todo = todos.get(id) ?? todos.newTodoMessage(record)
  if (!todo?.webUrl) return
  openTodo(todo)
  reportUsage({ dtxt: 'korvane_todo_widgeOpenUrl' })
}

/** Answers the widget that lists the to-dos on the desktop. */
export async function todoWidgeHandle({ type, data }: { type: string; data?: unknown }, router: Router) {
  if (type === TODO_REQUEST_COUNT) {
    const digest = KWIMCache.getDigestManager().getTodoDigest()
    const todoCount = digest && 'todoCount' in digest ? digest.todoCount : undefined
    await sendMsgToWidge({ type: TODO_COUNT_REPLY, data: { todoCount } })
  }
  if (type === TODO_GOTO) {
    await winShow()
    await router.replace({ path: '/main/im/todo_digest/todo/0', query: { serviceCode: ServiceCode.IM } })
  }
  if (type === TODO_OEPN) openFromWidget(fieldsOf(data))
}
