import type { SentMessage } from '#im/client'
import { KWIMCache } from '../../cache'
import { SEND_STATE } from '../../config/vocabulary'
import { inSession } from '../../session'
import type { IMMessage } from '../message'

/**
 * A new message stands below those that the user has before him, also when the clock of his computer is late. When it is
 * fast, what comes later stands below a message that does not leave.
 */
export function timeBelow(conversationId: string, written: number): number {
  const messages = KWIMCache.getMessageManager()
  const time = Math.min(written, messages.serviceNow())
  const list = messages.listOf(conversationId).getAll()
  const newest = list.findLast(({ sessionVersion }) => sessionVersion)
  return newest && newest.dateline >= time ? newest.dateline + 1 : time
}

/** Shows a message that is on its way, and then tells the sender. The service's receipt moves it on. */
export const shown = (tell?: (message: IMMessage) => void) =>
  inSession((sent: SentMessage) => {
    const conversationId = typeof sent.from === 'string' ? sent.to : sent.from.room
    const dateline = timeBelow(conversationId, sent.dateline)
    const state = { dateline, sendState: SEND_STATE.SENDSTART, temped: true }
    const message = KWIMCache.getMessageManager().updateCache({ ...sent, ...state })
    if (message) tell?.(message)
  })
