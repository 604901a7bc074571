import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { Toast } from '#web/base'

/** What a failed request says for the user, empty when that is nothing. The IM client gives source texts. */
export const reasonOf = (error: unknown): string => {
  const { msg, message } = fieldsOf(error)
  return lang(textOf(msg) || textOf(message))
}

/** Tells the user that something failed: why, or at least that. */
export const tellReason = (error?: unknown, otherwise = '操作失败，请稍后重试'): void =>
  void Toast(reasonOf(error) || lang(otherwise))

/** So soon a push tells what the service has done. */
const untilTold = 300

/** Whether it was not done. Of what was, only the answer may have been lost. */
export async function isUndone(isDone: () => boolean): Promise<boolean> {
  if (!isDone()) await new Promise(told => setTimeout(told, untilTold))
  return !isDone()
}

/** Tells the user that something failed, if it has. `otherwise`: why, where nobody has said it. */
export const tellUnless =
  (isDone: () => boolean, otherwise: () => string | undefined = () => undefined) =>
  async (error?: unknown) => {
    if (await isUndone(isDone)) tellReason(error, otherwise())
  }
