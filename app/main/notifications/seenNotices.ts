import type { CustomNotification } from '#main/notifications/item'

/** So long a press that is on its way cannot be called back: it is for what lay there before. */
const onItsWay = 400

/**
 * Which notice a press means: the one that lay there when the hand set out, also where another one has just taken its
 * place. Until nobody can mean it any more, a replaced notice is kept, and only then released.
 */
export function createSeenNotices(release: (item: CustomNotification) => void) {
  /** The oldest first; the last one is on the screen. */
  let seen: { item: CustomNotification; isKnown: boolean; settling: NodeJS.Timeout }[] = []
  const find = (id: string) => seen.find(({ item }) => item.id === id)

  return {
    /** It stands on the screen now. */
    add(item: CustomNotification) {
      if (find(item.id)) return
      const settling = setTimeout(() => {
        const at = seen.findIndex(each => each.settling === settling)
        for (const { item: gone } of seen.splice(0, at)) release(gone)
        seen[0]!.isKnown = true
      }, onItsWay)
      seen.push({ item, isKnown: false, settling })
    },
    /** To the hand, another message of the same chat is the same notice. */
    renew(item: CustomNotification) {
      const known = find(item.id)
      if (known) known.item = item
    },
    has: (id: string) => find(id) !== undefined,
    meant: () => (seen[0]?.isKnown ? seen[0].item : undefined),
    /** Nothing is on the screen any more; whoever closed `closed` releases it himself. */
    clear(closed: CustomNotification | undefined) {
      for (const { item, settling } of seen) {
        clearTimeout(settling)
        if (item !== closed) release(item)
      }
      seen = []
    },
  }
}
