import { CHAT_TYPE } from '#im/client'
import { KWIMCache } from '../cache'
import { SEND_STATE } from '../config/vocabulary'
import type { IMMessage } from './message'
import type { SendTracking } from './records'

/** So long the service may take to accept a message. */
export const TIMEOUT = 10_000

export function setSendState(message: IMMessage, sendState: IMMessage['sendState']): void {
  if (message.sendState === sendState) return
  message.sendState = sendState
  KWIMCache.changed(message)
}

/** What becomes of the user's own messages. */
export function sendStates() {
  /** What waits for the service to accept a message. */
  const sendingList = new Map<string, SendTracking>()

  function wait(id: string, tracking: SendTracking): void {
    tracking.timer = KWIMCache.clock.after(TIMEOUT, () => expire(id, tracking))
  }

  function expire(id: string, tracking: SendTracking): void {
    // Somebody else may follow the message meanwhile.
    if (sendingList.get(id) !== tracking) return
    // the last of many leave later than that
    if (KWIMCache.isOnline() && KWIMCache.chat.getConnection().isQueued(id)) return wait(id, tracking)
    sendingList.delete(id)
    const message = KWIMCache.getMessageManager().get(id)
    if (message?.sendState === SEND_STATE.SENDSTART) setSendState(message, SEND_STATE.SENDERROR)
  }

  function stopWaiting(id: string): void {
    sendingList.get(id)?.timer?.()
    sendingList.delete(id)
  }

  return {
    sendingList,
    stopWaiting,

    /** Waits for the service while the message is on its way. */
    updateSendState(id: string): void {
      const message = KWIMCache.getMessageManager().get(id)
      if (!message || message.received || !message.data.contentType) return
      if (message.sendState !== SEND_STATE.SENDSTART) return stopWaiting(id)
      if (sendingList.has(id)) return
      const tracking: SendTracking = {}
      wait(id, tracking)
      sendingList.set(id, tracking)
    },

    /** Whoever has read or answered a message has read those before it. */
    clearSendState(id: string): void {
      const messages = KWIMCache.getMessageManager()
      const message = messages.get(id)
      if (!message?.opposite || message.type !== CHAT_TYPE.CHAT) return
      const { opposite, type, sessionVersion } = message
      let contactReadedVersion = 0
      for (const earlier of messages.listOf(opposite.id).getAll()) {
        if (earlier.sendState !== SEND_STATE.UNREAD || earlier.sessionVersion > sessionVersion) continue
        setSendState(earlier, SEND_STATE.READ)
        contactReadedVersion = Math.max(contactReadedVersion, earlier.sessionVersion)
      }
      if (!contactReadedVersion) return
      KWIMCache.getDigestManager().updateCache({ id: opposite.id, type, contactReadedVersion })
    },
  }
}
