import { isClaw, isRobot } from '#common/ids'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import { CHAT_TYPE } from '#im/client'
import { follow } from '#web/base'
import type { OpenConversation } from '#web/message/writing/records'
import { isAnswerable } from '../answerable'

const answers = () => [lang('收到'), lang('稍等，我看一下'), lang('稍后回复你'), lang('谢谢')]

/** What one could say to the last message of a person; nothing when the user has had the last word. */
export function suggestedReplies({ id, type }: OpenConversation): string[] {
  if (type !== CHAT_TYPE.CHAT || isClaw(id) || isRobot(id)) return []
  const last = follow(KWIMCache.getMessageManager().listOf(id)).getAll().at(-1)
  return last?.received && isAnswerable(last) ? answers() : []
}
