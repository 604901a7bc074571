/*
 * Lets the user send a reminder about a document he started. The dialog opens with a ready text
 * made of his name and the title; on confirming, send passes the text to the service, shows the
 * outcome as a toast and returns it to the dialog.
 */
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import type { InitiatedItem } from '#http/messageCenterRecords'
import { Toast, launch } from '#web/base'
import TodoUrge from './TodoUrge.vue'

export const canUrgeTodo = ({ urge }: Pick<InitiatedItem, 'urge'>): boolean => urge === 1

/** Whether the service has passed the words on. */
async function send({ id }: InitiatedItem, content: string): Promise<boolean> {
  const reply = await serviceApi.todoCenter.urgeInitiate({ id, content })
  // A refusal need not be an error: `success` false or a flag other than 0 is one too. If both are
  // missing, the reminder counts as sent.
  const isSent = !isError(reply) && reply.success !== false && !reply.flag
  if (!isSent) logger.warn({ message: '我发起的待办催办失败', extra: { reply, id } })
  Toast(isSent ? lang('催办成功') : reply.message || lang('催办失败，请稍后重试'))
  return isSent
}

/** Lets the user remind those who have it, in his own words. */
export function openTodoUrgeDialog(item: InitiatedItem) {
  const container = document.querySelector('.KW-container') ?? undefined
  const names = { userName: vuexBridge.getLogonUser()?.name ?? '', todoTitle: item.title }
  const value = lang('<%=userName%>催您审批：“<%=todoTitle%>”请及时处理', names)
  return launch(TodoUrge, { value, onConfirm: (text: string) => send(item, text) }, { container })
}
