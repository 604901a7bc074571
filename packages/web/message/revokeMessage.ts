import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast } from '#web/base'

/** Takes a message back, and says when that fails. */
export function revokeMessage({ id, type }: IMMessage): void {
  const messages = KWIMCache.getMessageManager()
  // the service may have done it, and its answer alone was lost
  const error = () => void (messages.get(id)?.revoker || Toast(lang('撤回失败，请重试')))
  if (type === 'groupchat') messages.revokeMessageByOther({ id, error })
  else messages.revokeMessage({ id, error })
}
