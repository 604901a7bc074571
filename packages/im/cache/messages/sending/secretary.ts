/*
 * Sends a text to an assistant and follows it until the service confirms it or the time runs out.
 * Once the client has built the message it is cached, stored and reported as started; then track
 * takes over with a timer and a callback in the shared sendingList. Whichever of the two comes
 * first calls stopWaiting, which ends the other.
 */
import { logger } from '#common/logger'
import { CHAT_TYPE, type MessageRow, type SentMessage } from '#im/client'
import { KWIMCache } from '../../cache'
import { SEND_STATE } from '../../config/vocabulary'
import { inSession } from '../../session'
import type { SendState } from '../../types'
import type { MessageSending, SecretaryDraft, SendTracking } from '../records'
import { TIMEOUT } from '../sendStates'

const { SENDSTART, SENDERROR, SUCCESS } = SEND_STATE

/**
 * Nobody waits for the write; a failure is logged and does not disturb the sending.
 */
const store = (row: MessageRow, sendState: SendState) =>
  void KWIMCache.database.message
    .insertMessage({ ...row, sendState })
    .catch((err: unknown) => logger.error({ message: '保存消息失败', extra: { messageId: row.id, err } }))

/** Writes to an assistant. Its panel follows each message, also one that nobody accepts: that is stored, too. */
export const sendSecretaryMessage: MessageSending['sendSecretaryMessage'] = draft => {
  const { to, id, type = CHAT_TYPE.CHAT, content, extend, spaceId, robotBusiness } = draft
  KWIMCache.chat.sendTextMessage({
    to: to || id || '',
    type,
    content,
    atuser: [],
    extend,
    spaceId,
    robotBusiness,
    success: inSession((sent: SentMessage, row: MessageRow) => {
      const messages = KWIMCache.getMessageManager()
      const message = messages.updateCache({ ...sent, sendState: SENDSTART })
      store(row, SENDSTART)
      draft.onSendStateChange?.({ id: sent.id, sendState: SENDSTART })
      // Ends any earlier wait under this id. It has to come before the new entry is set, which it
      // would otherwise remove.
      messages.stopWaiting(sent.id)
      messages.sendingList.set(sent.id, track(row, draft.onSendStateChange))
      draft.success?.(message)
    }),
  })
}

function track(row: MessageRow, tell: SecretaryDraft['onSendStateChange']): SendTracking {
  const { id } = row
  const messages = KWIMCache.getMessageManager()
  // The failure goes to the panel, the database and the cache, each of which keeps its own state.
  const timer = KWIMCache.clock.after(TIMEOUT, () => {
    messages.stopWaiting(id)
    tell?.({ id, sendState: SENDERROR })
    store(row, SENDERROR)
    messages.updateCache({ id, sendState: SENDERROR })
  })
  return {
    timer,
    sendCallback({ sessionVersion, dateline }) {
      messages.stopWaiting(id)
      tell?.({ id, sendState: SUCCESS, sessionVersion, dateline })
      messages.updateCache({ id, sessionVersion, dateline, sendState: SUCCESS })
    },
  }
}
