/*
 * Retries a message by its send state: a failed upload is started again by content type, and
 * anything else is handed to the message manager.
 */
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { KWIMCache, extendTypeOf } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { isFailed } from './menu/rules'

/**
 * The page actions get only the id, so they must find the message by it.
 */
function uploadAgain(message: IMMessage) {
  const { id, data } = message
  if (data.contentType === MESSAGE_CONTENT_TYPE.FILE) return void pageActions.retryFileUpload(id)
  if (data.contentType === MESSAGE_CONTENT_TYPE.IMAGE) return void pageActions.retryImageUpload(id)
  if (extendTypeOf(message) === 'imageTextMessage') void pageActions.retryImageTextMessage(id)
}

/** Sends a message again that has not arrived: it stands at the end then. Others are left alone. */
export function retryMessage(message: IMMessage) {
  const messages = KWIMCache.getMessageManager()
  if (isFailed(message)) $eventbus.$emit('goToLatestMessage')
  if (message.sendState !== 'uploadError') return messages.operateMessage(message.id)
  // Marked as started before the upload is asked for, so this state cannot overwrite a later one.
  messages.updateCache({ id: message.id, sendState: 'uploadStart' })
  uploadAgain(message)
}
