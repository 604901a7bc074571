import { KWIMCache } from '../cache'
import { cachedOrigin } from '../messages/origins'

/** The user has deleted messages of a conversation on another device. */
export function takeDeleted(conversationId: string, ids: string[]): void {
  const messages = KWIMCache.getMessageManager()
  const last = KWIMCache.getDigestManager().getConversation(conversationId)?.message
  for (const id of ids) {
    messages.updateCache({ id, deleteMsg: true })
    if (last?.id === id) last.deleteMsg = true
  }
  // The time above a deleted message moves to the next one.
  if (ids.length > 1 || messages.get(ids[0]!)?.showInterval) messages.updateRemoveMessage(conversationId)
  KWIMCache.callbacks.removeMessage?.(conversationId, ids)
}

/** The same while this client had no connection, and still shows them: in the conversation or as its last message. */
export function takeMissedDeletions(ids: string[], conversationIds: string[]): void {
  const digests = KWIMCache.getDigestManager()
  const lastIn = new Map(conversationIds.map(id => [digests.getConversation(id)?.message?.id, id]))
  const shown = ids.flatMap(id => {
    const place = cachedOrigin(id)?.conversationId ?? lastIn.get(id)
    return place && !KWIMCache.getMessageManager().get(id)?.deleteMsg ? [{ id, place }] : []
  })
  for (const place of new Set(shown.map(each => each.place))) {
    takeDeleted(
      place,
      shown.filter(each => each.place === place).map(({ id }) => id),
    )
  }
}
