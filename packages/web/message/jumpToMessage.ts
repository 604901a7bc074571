/*
 * Scrolls to a message that is already drawn, or else asks over the event bus for a stretch of
 * history around its version.
 */
import { $eventbus } from '#common/eventbus'
import { KWIMCache } from '#im/cache'
import { IMDigest } from '#im/cache/digests/digest'
import type { IMMessage } from '#im/cache/messages/message'

const pageSize = 20

/** Shows another message of the conversation, and the way back to the one that leads there. `row` is what draws that one. */
export function jumpToMessage(
  { id: target, version }: { id: string; version?: number },
  { id, opposite }: IMMessage,
  row: Element | null,
): void {
  const shown = document.getElementById(target)
  if (shown && KWIMCache.getMessageManager().getMessageIndex(target) >= 0) {
    shown.scrollIntoView()
    return void $eventbus.$emit('onObserveJumpBackMessageDom', id, row)
  }
  // Without a positive version there is nothing to ask for, and the call ends quietly.
  if (!version || version < 0) return
  const entry = KWIMCache.getDigestManager().get(opposite?.id ?? '')
  // An unknown or zero newest version sets no limit.
  const newest = (entry instanceof IMDigest && entry.maxVersion) || Infinity
  const startVersion = version - 1
  // Version 50 gives 49 to 69, a size of 20; if the newest is 60, it gives 49 to 60, a size of 11.
  const endVersion = Math.min(startVersion + pageSize, newest)
  const size = endVersion - startVersion
  const range = {
    startVersion,
    endVersion,
    size,
    searchState: true,
    sessionVersion: version,
    showSessionBox: false,
  }
  $eventbus.$emit('jump', undefined, false, range, { goBack: true, messageId: id })
}
