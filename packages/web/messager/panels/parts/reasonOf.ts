import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { Toast } from '#web/base'

/** What a failed request says for the user. Empty when it says nothing. */
export const reasonOf = (error: unknown): string => {
  const { msg, message } = fieldsOf(error)
  return textOf(msg) || textOf(message)
}

/** Tells the user that something failed: why, or at least that. */
export const tellReason = (error?: unknown, otherwise = '操作失败，请稍后重试'): void =>
  void Toast(reasonOf(error) || lang(otherwise))
