import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'

/** Nobody answers what was taken back. The message of a draft is an old record, which has not heard of that. */
export function isAnswerable(held: IMMessage): boolean {
  const messages = KWIMCache.getMessageManager()
  const { data } = messages.get(held.id) ?? held
  return data.contentType !== MESSAGE_CONTENT_TYPE.REVOCATION && !messages.takenBack.has(held.id)
}
