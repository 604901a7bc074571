/*
 * Saves a message as a favourite and tells the user how it went. What is stored comes from the
 * shared payload builder, joined here with the sender and the user.
 */
import { fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast } from '#web/base'
import { buildCollectionPayload } from '#web/shared/collectionPayload'
import { senderOf } from '#web/shared/senders'

const savedMessage = 170

/** Adds a message to the user's favourites. */
export async function collect(message: IMMessage) {
  const payload = buildCollectionPayload(message)
  // Messages for which no payload can be built are passed over without a word.
  if (!payload) return
  const sender = senderOf(message)
  const memberId = KWIMCache.chat.getUserID()
  // A sender called `mobile` is replaced by the user's own id. The payload is spread last, so its
  // fields win over those above.
  const request = {
    favMid: sender?.id === 'mobile' ? memberId : (sender?.id ?? ''),
    objType: savedMessage,
    objId: message.id,
    favName: sender?.name ?? '',
    favAvatar: textOf(fieldsOf(sender).photo),
    memberId,
    ...payload,
  }
  const result = await serviceApi.collection.addCollections(request)
  // Failures come back as a value, so they are told apart here and not caught.
  if (!isError(result)) return void Toast(lang('收藏成功'))
  Toast(result.msg)
  logger.error({ message: '收藏失败', extra: { result, reqParams: { objId: message.id } } })
}
