/*
 * Switches a message between waiting on the user's later list and being handled. The cache decides
 * the direction: a known later event is finished, otherwise a new one is added, and the outcome
 * comes back through callbacks as a toast.
 */
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast } from '#web/base'

/**
 * Number lets 200 and '200' both count; an answer without a code becomes NaN and is not done.
 */
const isDone = (answer: unknown) => Number(fieldsOf(answer).code) === 200

/** Puts a message on the user's list of things to handle, or takes it off again. */
export function handleLater(message: IMMessage) {
  const messages = KWIMCache.getMessageManager()
  const token = vuexBridge.getLogonUser()?.token ?? ''
  const id = messages.getLaterEvent(message.id)
  if (id) {
    return messages.finishLaterMessage({
      token,
      id,
      success: answer => void Toast(isDone(answer) ? lang('已处理') : textOf(fieldsOf(answer).message)),
    })
  }
  messages.addLaterMessage({
    token,
    message,
    success: answer => void (isDone(answer) && Toast(lang('已添加到稍后处理'))),
    error: () => void Toast(lang('添加失败，请重试')),
  })
}
