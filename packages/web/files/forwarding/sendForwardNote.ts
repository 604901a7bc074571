/*
 * Posts the line as a text message of its own, and does nothing when there is none.
 */
import type { ForwardTarget } from '#common/actions/forwarding'
import { $eventbus } from '#common/eventbus'
import { KWIMCache } from '#im/cache'
import type { ChatType } from '#im/client'

/** Sends what the user wrote beside the choice. */
export function sendForwardNote({ id, member_id, type, messageText }: ForwardTarget): void {
  if (!messageText) return
  const to = id || member_id || ''
  KWIMCache.getMessageManager().sendTextMessage({
    id: to,
    type: (type || 'chat') as ChatType,
    content: messageText,
    // The digest is told only once the message went through.
    success: () => $eventbus.$emit('updateDigestList', { id: to }),
  })
}
