/*
 * Scrolls to the quoted message if it is both in the document and in the message index, and
 * otherwise asks the pane to jump to a range of versions around it. Without a positive version in
 * the extend data nothing happens.
 */
import { $eventbus } from '#common/eventbus'
import { fieldsOf, numberIn } from '#common/json'
import { KWIMCache } from '#im/cache'
import { IMDigest } from '#im/cache/digests/digest'
import type { IMMessage } from '#im/cache/messages/message'

const pageSize = 20

/** Shows the message that this one answers, and the way back. */
export function scrollToReply({ id, reply, opposite, data }: IMMessage, row: Element | null) {
  const quoted = reply && document.getElementById(reply.id)
  if (quoted && KWIMCache.getMessageManager().getMessageIndex(reply.id) >= 0) {
    quoted.scrollIntoView()
    return void $eventbus.$emit('onObserveJumpBackMessageDom', id, row)
  }
  const sessionVersion = numberIn(fieldsOf(fieldsOf(data.extend).reply_message).sessionVersion)
  if (!sessionVersion || sessionVersion < 0) return
  const entry = KWIMCache.getDigestManager().get(opposite?.id ?? '')
  const newest = (entry instanceof IMDigest && entry.maxVersion) || Infinity
  // Version 50 gives 49 to 69, size 20; if the newest is 60, it gives 49 to 60, size 11.
  const startVersion = sessionVersion - 1
  const endVersion = Math.min(startVersion + pageSize, newest)
  const size = endVersion - startVersion
  const range = { startVersion, endVersion, size, searchState: true, sessionVersion, showSessionBox: false }
  $eventbus.$emit('jump', undefined, false, range, { goBack: true, messageId: id })
}
