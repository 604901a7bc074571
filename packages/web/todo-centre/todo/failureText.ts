import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { isError } from '#http'

/** What the service says to a failure, for the user. */
export function failureText(reply: unknown): string {
  const { message, msg } = fieldsOf(isError(reply) ? { ...reply.response, msg: reply.msg } : reply)
  return textOf(message) || textOf(msg) || lang('操作失败，请稍后再试')
}
