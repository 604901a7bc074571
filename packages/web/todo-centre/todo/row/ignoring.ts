/*
 * Puts a to-do aside or takes it back, from a context menu with a single entry. The state of the
 * to-do decides which of the two is offered. Either way the service is asked first, and the local
 * database follows only once it has agreed.
 */
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import type { IMTodo } from '#im/cache/todos/todo'
import { DBManager } from '#im/database'
import { Toast, showContextMenu } from '#web/base'
import { failureText } from '../failureText'

const ignored = 11

async function ignore({ id }: IMTodo) {
  const reply = await serviceApi.todoCenter.ignorePartTodos({ primaryIds: [id] })
  // A failed or refused call ends here with its reason in a toast, and the stored state stays as
  // it was.
  if (isError(reply) || reply.flag !== 0) return Toast(failureText(reply))
  Toast(lang('忽略成功'))
  await DBManager.todoMessage.updateTodoState({ primaryId: id, doneStatus: 1 })
}

async function cancelIgnore({ id }: IMTodo) {
  const reply = await serviceApi.todoCenter.cancelIgnore({ ids: id })
  if (isError(reply) || reply.flag !== 0) {
    logger.warn({ message: '取消忽略失败', extra: { id } })
    return Toast(failureText(reply))
  }
  Toast(lang('取消成功，可去待办中继续处理'))
  await DBManager.todoMessage.updateTodoState({ primaryId: id, doneStatus: 0 })
  logger.info({ message: '取消忽略成功', extra: { id } })
}

/** Whether the user may put the to-do aside, or take it back. */
export const canIgnore = ({ doneStatus }: IMTodo, multiMode: boolean, showIgnore: boolean): boolean =>
  doneStatus === ignored || (doneStatus === 0 && !multiMode && showIgnore)

/** Offers the one or the other beside the pointer, or below the button that was clicked. */
export function openIgnoreMenu(todo: IMTodo, event: MouseEvent): void {
  const isIgnored = todo.doneStatus === ignored
  const change = isIgnored ? cancelIgnore : ignore
  // The browser keeps currentTarget only while the event is being handled, so it is read now and
  // not in the entry's click.
  const { currentTarget: button } = event
  const isButton = button instanceof HTMLButtonElement
  const { right, bottom } = isButton ? button.getBoundingClientRect() : { right: 0, bottom: 0 }
  // A button whose right edge is at 300 and bottom at 40 opens the menu at 300, 52; otherwise the
  // event gives the place.
  showContextMenu(isButton ? { pageX: right, pageY: bottom + 12 } : event, {
    menuTemplate: [
      {
        label: lang(isIgnored ? '取消忽略' : '忽略'),
        icon: 'icon-todo-ignore',
        click: () => void change(todo),
      },
    ],
    data: { received: !isButton },
  })
}
