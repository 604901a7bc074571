import { KWIMCache } from '../cache'
import type { IMMessage } from './message'

const isLate = (message: IMMessage, previous?: IMMessage) =>
  !previous || message.dateline - previous.dateline >= KWIMCache.getConfig().MESSAGE_MININTERVAL

function show(message: IMMessage, showInterval: boolean): void {
  if (message.showInterval === showInterval) return
  message.showInterval = showInterval
  KWIMCache.changed(message)
}

/** The time stands above a message when the one before it on the screen is long ago. */
export const separators = () => ({
  /** Takes an earlier separator away only with `reset`. */
  getShowInterval(id: string, reset?: boolean): void {
    const messages = KWIMCache.getMessageManager()
    const message = messages.get(id)
    if (!message?.opposite) return
    const list = messages.listOf(message.opposite.id).getAll()
    let position = list.indexOf(message) - 1
    while (position >= 0 && !list[position]!.isVisible) position--
    if (isLate(message, list[position])) show(message, true)
    else if (reset) show(message, false)
  },

  /** Looks at the last message of the list. */
  getRemoveInterval(list: IMMessage[]): void {
    const message = list.at(-1)
    if (message) show(message, isLate(message, list.at(-2)))
  },

  /** Looks at the whole conversation, as it is after messages were deleted or hidden. */
  updateRemoveMessage(conversationId: string): void {
    let previous: IMMessage | undefined
    for (const message of KWIMCache.getMessageManager().listOf(conversationId).getAll()) {
      if (message.deleteMsg || !message.isVisible) continue
      show(message, isLate(message, previous))
      previous = message
    }
  },
})
