import { nextTick } from 'vue'
import { $eventbus } from '#common/eventbus'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import type { ParsedMessage } from '#im/client'
import { updateFormateTime } from '../session/dayChange'
import type { createNotices } from '#web/notification/notices'
import type { Surroundings } from '#web/notification/surroundings'

/** Subscriptions that stand together under one name ask for nobody's attention. */
const isFolded = ({ type, opposite }: IMMessage) =>
  type === 'pubaccount' && Boolean(opposite && 'group' in opposite && opposite.group)

const isNotification = (id?: string) => KWIMCache.getConfig().isNotifyMessage(id)

/** What follows when a message comes, and when some are deleted elsewhere. */
export function messageEvents(
  { openConversation }: Surroundings,
  isFocused: () => Promise<boolean>,
  { initNotification }: Pick<ReturnType<typeof createNotices>, 'initNotification'>,
) {
  async function onMessage(message: IMMessage, { repeated }: ParsedMessage) {
    const conversationId = message.opposite?.id ?? ''
    if (await isFocused()) {
      KWIMCache.paced('open chat', () => $eventbus.$emit('messageCurrentUpdated', { type: 'onMessage' }))
      // the focus may be going just now
      if (isNotification(conversationId)) void initNotification(message)
    } else {
      const isNew = message.received && !repeated && !isFolded(message)
      if (isNew && conversationId !== KWIMCache.getConfig().AI.id) void initNotification(message)
    }
    updateFormateTime()
    $eventbus.$emit('setUnReadNumBtm', conversationId, message.received, repeated)
    if (isNotification(message.from?.id)) $eventbus.$emit('onNotifyUpdate', message.id)
    if (message.data.extend?.extend_type !== 'liveCardMessages') return
    await nextTick()
    $eventbus.$emit('onReceiveLiveCardMessage', message)
  }

  /** The row shows the newest message that is left. Without any the conversation goes. */
  async function removeMessage(conversationId: string, packetIds: string[]) {
    logger.info({ message: '删除消息', extra: { oppositeId: conversationId, packetIds } })
    await KWIMCache.database.message.insertDeleteMsg(packetIds)
    const digests = KWIMCache.getDigestManager()
    if (!digests.get(conversationId)) return
    await digests.getLocalDigest(conversationId)
    if (digests.get(conversationId)) return
    const open = openConversation()
    if (open?.id === conversationId && open.type === 'chat') $eventbus.$emit('goToMessage', {})
  }

  return { onMessage, removeMessage }
}
