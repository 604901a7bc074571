import type { SentMessage } from '#im/client'
import { KWIMCache } from '../../cache'
import { SEND_STATE } from '../../config/vocabulary'
import { inSession } from '../../session'
import type { IMMessage } from '../message'

/** Shows a message that is on its way, and then tells the sender. The service's receipt moves it on. */
export const shown = (tell?: (message: IMMessage) => void) =>
  inSession((sent: SentMessage) => {
    const state = { sendState: SEND_STATE.SENDSTART, temped: true }
    const message = KWIMCache.getMessageManager().updateCache({ ...sent, ...state })
    if (message) tell?.(message)
  })
