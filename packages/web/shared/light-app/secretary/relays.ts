import type { LightAppHost } from '#common/hostedPages'
import { authorOf, roomOf } from '#common/ids'
import { fieldsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { KWIMCache } from '#im/cache'
import type { ParsedMessage } from '#im/client'
import { toSecretaryMessages } from './messages'

type Relay = (host: LightAppHost, data: unknown) => unknown

/** Tells the app what the client has heard, as it is. */
const passOn =
  (type: string): Relay =>
  (host, data) =>
    host.sendDataBySubscribeEvent({ type, data })

/** Here and for the service. */
export function markSecretaryMessageRead(roomId: string): void {
  const digests = KWIMCache.getDigestManager()
  const message = digests.getConversation(roomId)?.message
  if (!message) return logger.info({ message: 'Sekretta标记已读未成功', extra: { roomId } })
  const { id, sessionVersion } = message
  digests.updateCache({ id: roomId, type: 'pubaccount', readedVersion: sessionVersion })
  void KWIMCache.database.digest.updateReadVersion({ room: roomId, readedVersion: sessionVersion })
  KWIMCache.chat.sendReadedReceiptsPacket({ id, sessionVersion, to: roomId, type: 'pubaccount' })
}

/** A message of the conversation that the app shows. Only who looks at it has read it. */
function onSecretaryMessage(host: LightAppHost, data: unknown) {
  const message = data as ParsedMessage
  const roomId = roomOf(message)
  if (roomId !== host.id) return
  const rosterId = KWIMCache.chat.getUserID()
  host.sendDataBySubscribeEvent({
    type: 'onSecretaryMessageReceived',
    data: {
      messageId: message.id,
      roomId,
      rosterId,
      direction: authorOf(message) === rosterId ? 1 : 0,
      message: message.originContent,
      type: message.data.contentType,
      date: message.dateline,
      sessionVersion: message.sessionVersion,
      isLargeText: Boolean(message.isLargeText),
      largeTextContent: message.largeTextContent,
      largeTextUrl: message.largeTextUrl,
    },
  })
  host.whenSeen(() => markSecretaryMessageRead(roomId))
}

/** What the secretary's app hears, by the name of the event. */
export const relays: Record<string, Relay> = {
  onSecretaryMessage,
  onSecretaryMessageSendStatusChange: passOn('onSecretaryMessageSendStatusChange'),
  onSecretaryOpinionScheduleNotify: passOn('onSecretaryOpinionScheduleNotify'),
  onSecretaryTransparentMsg: passOn('onSecretaryTransparentMsg'),
  onSecretaryUrgentBedingMsg: passOn('onSecretaryUrgentBedingMsg'),
  onCommandDigitalListChange: passOn('onCommandDigitalListChange'),
  markSecretaryMessageRead: (_host, data) => markSecretaryMessageRead(textOf(fieldsOf(data).roomId)),
  async onSecretaryMessageLargeTextUpdate(host, data) {
    const [message] = await toSecretaryMessages([fieldsOf(fieldsOf(data).changedMsg)], 'local')
    host.sendDataBySubscribeEvent({ type: 'onSecretaryMessageLargeTextUpdate', data: message })
  },
}
