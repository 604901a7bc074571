import { askShell } from '#common/shell'
import { type Digest, KWIMCache } from '#im/cache'
import { isMuted } from '#im/cache/digests/order'

interface TrayFlashParts {
  entries: () => Digest[]
  /** How many conversations ask for attention; with none the tray rests. */
  flash: (count: number | false) => Promise<void>
}

/** The tray blinks while conversations have more unread messages than when the window lost the focus. */
export function createTrayFlash({ entries, flash }: TrayFlashParts) {
  /** Conversation → what was unread. Nothing while the user looks at the window. */
  let seen: Map<string, number> | undefined

  const conversations = () => entries().filter(({ type }) => type !== 'fold')

  async function snapshotUnreadForFlash() {
    seen = new Map(conversations().map(({ id, unreadNum }) => [id, unreadNum]))
  }

  async function updateTrayFlash() {
    if (!seen) return
    let count = 0
    for (const entry of conversations()) {
      const { id, unreadNum } = entry
      // read on another device: the next message is a new one
      if (!unreadNum && seen.get(id)) seen.set(id, 0)
      if (unreadNum > (seen.get(id) ?? 0) && !isMuted(entry)) count++
    }
    await flash(count)
  }

  async function clearTrayFlash() {
    seen = undefined
    await flash(false)
  }

  return { snapshotUnreadForFlash, updateTrayFlash, clearTrayFlash }
}

export const { snapshotUnreadForFlash, updateTrayFlash, clearTrayFlash } = createTrayFlash({
  entries: () => KWIMCache.getDigestManager().getAllList(),
  flash: count => askShell('tray-flashFrame', { flag: count }),
})
