import type { SentMessage } from '#im/client'
import { KWIMCache } from '../../cache'
import { SEND_STATE } from '../../config/vocabulary'
import { inSession } from '../../session'
import type { IMMessage } from '../message'
import { timeBelow } from '../writingOrder'

/** Shows a message that is on its way, and then tells the sender. The service's receipt moves it on. */
export const shown = (tell?: (message: IMMessage) => void) =>
  inSession((sent: SentMessage) => {
    const conversationId = typeof sent.from === 'string' ? sent.to : sent.from.room
    const dateline = timeBelow(conversationId, sent.dateline)
    const state = { dateline, sendState: SEND_STATE.SENDSTART, temped: true }
    const message = KWIMCache.getMessageManager().updateCache({ ...sent, ...state })
    if (message) tell?.(message)
  })
