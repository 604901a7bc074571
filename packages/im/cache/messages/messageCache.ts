/*
 * Builds the message cache as one object: a MessageStore onto which the functions of the
 * neighbouring modules are copied. The store calls them back through
 * KWIMCache.getMessageManager(), as follow does with getShowInterval and updateSendState.
 */
import type { KWIMChat } from '#im/client'
import { KWIMCache } from '../cache'
import { updateDigest } from './entry'
import { messageHistory } from './history'
import { laterMessages } from './later'
import { MessageStore } from './messageList'
import { reading } from './reading'
import type { LaterMessages, MessageHistory, MessageSending, UrgentMessages } from './records'
import { removal } from './removal'
import { revoking } from './revoking'
import { messageSending } from './sending'
import { sendStates } from './sendStates'
import { unsentMessages } from './unsent'
import { separators } from './separators'
import { serviceTime } from './serviceTime'
import { urgentMessages } from './urgent'

const operations = () => ({
  updateDigest,
  // Reads KWIMCache.chat at the call, so this entry needs no chat while the cache is being built.
  processLiveCard: (...request: Parameters<KWIMChat['processLiveCard']>) =>
    KWIMCache.chat.processLiveCard(...request),
  ...serviceTime(),
  ...sendStates(),
  ...unsentMessages(),
  ...revoking(),
  ...separators(),
  ...reading(),
  ...removal(),
})

/** All messages, and what can be done with them. */
export type MessageCache = MessageStore &
  ReturnType<typeof operations> &
  MessageHistory &
  MessageSending &
  UrgentMessages &
  LaterMessages

/**
 * Object.assign writes onto the store itself: a name returned by two factories goes to the later
 * one, and a name of a store method hides that method.
 */
export const createMessageCache = (): MessageCache =>
  Object.assign(
    new MessageStore(),
    operations(),
    messageHistory(),
    messageSending(),
    urgentMessages(),
    laterMessages(),
  )
