import { messageHistory } from './history'
import { laterMessages } from './later'
import { MessageStore } from './messageList'
import type { LaterMessages, MessageHistory, MessageSending, MessageUpdates, UrgentMessages } from './records'
import { messageSending } from './sending'
import { messageUpdates } from './updates'
import { urgentMessages } from './urgent'

/** All messages, and what can be done with them. */
export type MessageCache = MessageStore &
  MessageHistory &
  MessageSending &
  MessageUpdates &
  UrgentMessages &
  LaterMessages

export const createMessageCache = (): MessageCache =>
  Object.assign(
    new MessageStore(),
    messageHistory(),
    messageSending(),
    messageUpdates(),
    urgentMessages(),
    laterMessages(),
  )
