import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { confirm } from '#web/base'
import { tellReason } from '#web/shared/reasonOf'
import { pointAt } from './pointed'

/** Asks first: messages go from all devices of the user. */
export function deleteMessages(
  chatId: string | undefined,
  messages: readonly IMMessage[],
  success?: () => void,
): void {
  const packetIds = messages.map(({ id, sessionVersion }) => ({ packetId: id, version: sessionVersion }))
  confirm({
    title: lang('确认删除'),
    message: lang('消息将从你的所有设备上消失且不可恢复，但仍对会话内的其他人可见'),
    success: () =>
      KWIMCache.getMessageManager().removeMessage({
        chatId,
        packetIds,
        success,
        error: tellReason,
      }),
    closed: pointAt(messages),
  })
}
