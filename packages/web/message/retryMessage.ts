import { watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { lang } from '#common/language'
import { pageActions } from '#common/pageActions'
import { KWIMCache, extendTypeOf, isFailed } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { Toast, follow } from '#web/base'

function uploadAgain(message: IMMessage) {
  const { id, data } = message
  if (data.contentType === MESSAGE_CONTENT_TYPE.FILE) return void pageActions.retryFileUpload(id)
  if (data.contentType === MESSAGE_CONTENT_TYPE.IMAGE) return void pageActions.retryImageUpload(id)
  if (extendTypeOf(message) === 'imageTextMessage') void pageActions.retryImageTextMessage(id)
}

/** Nothing reaches a colleague whose account is gone, however often it is sent. */
function tellIfGone({ type, opposite, sendState }: IMMessage) {
  if (type !== CHAT_TYPE.CHAT || sendState !== 'sendError' || !opposite) return
  const success = (card?: unknown) => void (card || Toast(lang('该用户不存在')))
  KWIMCache.chat.getBatchVCards({ id: opposite.id, success })
}

/** What leaves moves to the end of its chat, and the user with it. What fails again stays before his eyes. */
function goAlong(message: IMMessage) {
  const { dateline, opposite } = message
  function go() {
    if (message.dateline !== dateline) $eventbus.$emit('goToLatestMessage', opposite?.id)
    tellIfGone(message)
  }
  watch(() => follow(message).sendState, go, { once: true })
}

/** Sends a message again that has not arrived. Others are left alone. */
export function retryMessage(message: IMMessage) {
  if (!isFailed(message)) return
  const messages = KWIMCache.getMessageManager()
  const { id, sendState } = message
  if (sendState === 'sendError') messages.operateMessage(id)
  else {
    messages.updateCache({ id, sendState: 'uploadStart' })
    uploadAgain(message)
  }
  goAlong(message)
}
