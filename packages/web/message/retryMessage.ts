import { watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { KWIMCache, extendTypeOf, isFailed } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { follow } from '#web/base'

function uploadAgain(message: IMMessage) {
  const { id, data } = message
  if (data.contentType === MESSAGE_CONTENT_TYPE.FILE) return void pageActions.retryFileUpload(id)
  if (data.contentType === MESSAGE_CONTENT_TYPE.IMAGE) return void pageActions.retryImageUpload(id)
  if (extendTypeOf(message) === 'imageTextMessage') void pageActions.retryImageTextMessage(id)
}

/** What leaves moves to the end of its chat, and the user with it. What fails again stays before his eyes. */
function goAlong(message: IMMessage) {
  const { dateline, opposite } = message
  function go() {
    if (message.dateline !== dateline) $eventbus.$emit('goToLatestMessage', opposite?.id)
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
