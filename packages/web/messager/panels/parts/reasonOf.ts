import { fieldsOf, textOf } from '#common/json'
import { Toast } from '#web/base'

/** What a failed request says for the user. Empty when it says nothing. */
export const reasonOf = (error: unknown): string => {
  const { msg, message } = fieldsOf(error)
  return textOf(msg) || textOf(message)
}

/** Shows the reason, if there is one. */
export const tellReason = (error?: unknown): void => void Toast(reasonOf(error))
