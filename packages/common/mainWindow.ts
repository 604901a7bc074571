import { type TodoWidgetMessage, WidgetId } from './constants'
import { logger } from './logger'
import { askShell, bridge, hasShell } from './shell'

/** Brings the main window to the front. */
export async function winShow() {
  if (!hasShell()) return
  try {
    await askShell('win-show')
    await askShell('win-focus')
  } catch (error) {
    logger.error({ message: '显示主窗口失败', extra: { error } })
  }
}

/** Tells the to-do widget on the desktop, if it is there. */
export async function sendMsgToWidge(message: {
  type: (typeof TodoWidgetMessage)[keyof typeof TodoWidgetMessage]
  data?: unknown
}) {
  try {
    await bridge()?.dataSync.sendToWidget(WidgetId.TODO_LIST, 'dataSync.todolistData', message)
  } catch (error) {
    logger.error({ message: '通知待办组件失败', extra: { type: message.type, error } })
  }
}
