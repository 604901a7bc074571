import { computed, onScopeDispose, watch } from 'vue'
import { $eventbus } from '#common/eventbus'
import { type Digest, KWIMCache } from '#im/cache'
import { IMFoldDigest } from '#im/cache/digests/foldDigest'
import { IMGroup } from '#im/cache/groups/group'
import { follow } from '#web/base'
import type { useFoldedList } from './foldedList'
import { createUnreadJumps } from './unreadJumps'

function withoutDoubles(entries: Digest[]): Digest[] {
  const byId = new Map<string, Digest>()
  for (const entry of entries) if (!byId.has(entry.id)) byId.set(entry.id, entry)
  return [...byId.values()]
}

/** A list on the screen that can bring a row to its top. */
export interface Scroller {
  scrollToIndex: (index: number) => void
  shows: (index: number) => boolean
  /** The user has scrolled to where it stands. */
  isScrolledByHand: () => boolean
}

/** Whether the list moves for the row at this index. */
type Moves = (index: number, list: Scroller, isOpen: boolean) => boolean

export const moves = {
  unlessFirst: index => index > 0,
  /** After an own message. The open conversation may have gone to the first place, and its writer goes along. */
  unlessShown: (index, list, isOpen) =>
    (isOpen || index > 0) && !list.shows(index) && !list.isScrolledByHand(),
  untilShown: (index, list) => !list.shows(index),
  always: () => true,
} satisfies Record<string, Moves>

interface Surroundings {
  openId: () => string
  /** What the list shows, read from the cache. */
  entries: () => Digest[]
  /** The folds whose conversations this list shows over itself. */
  fold?: ReturnType<typeof useFoldedList>
  /** The list, and the one that lies over it while a fold is open. */
  lists: () => { main: Scroller | null; fold?: Scroller | null }
}

/** A group of which only the service knows the kind. */
const kindless = (entry?: Digest) => {
  const from = entry?.from
  return from instanceof IMGroup && from.loadedInfo && !from.groupTypeNum ? from.id : undefined
}

/** A list of conversations that follows the cache. */
export function useDigestList({ openId, entries, fold, lists }: Surroundings) {
  const digests = () => KWIMCache.getDigestManager()
  const digestList = computed(() => {
    follow(digests())
    return withoutDoubles(entries())
  })
  const jumps = createUnreadJumps(() => {
    // also what is drawn a frame later
    KWIMCache.tellChanges()
    return digestList.value
  })

  /** One question for each group: the service may not know more. */
  const askedFor = new Set<string>()
  function askForKind(id: string) {
    if (askedFor.has(id)) return
    askedFor.add(id)
    $eventbus.$emit('getGroupInfoByImGroupId', [id])
  }

  /** Its kind may be unknown, and it may lie in a fold. */
  function lookAfter(kindlessId?: string, foldId?: string) {
    if (kindlessId) askForKind(kindlessId)
    if (foldId) fold?.remember(foldId)
  }
  const openEntry = computed(() => follow(digests()).get(openId()))
  watch(
    () => {
      follow(openEntry.value?.from)
      return [kindless(openEntry.value), openEntry.value?.parent?.id] as const
    },
    known => lookAfter(...known),
    { immediate: true },
  )

  /** A conversation that was opened from elsewhere may not be in the list yet. */
  function findRow(id: string, type?: string) {
    const entry =
      digests().get(id) ??
      (type ? digests().updateCache({ id, type, dateline: KWIMCache.clock.now() }) : undefined)
    if (entry instanceof IMFoldDigest) return fold?.show(entry.id)
    lookAfter(entry || type !== 'groupchat' ? kindless(entry) : id, entry?.parent?.id)
  }

  let positioning: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(positioning))

  /** Brings the row to the top of its list, when the list has settled. What is open and can be seen stays in its place. */
  function scrollToDis(id: string, stick?: boolean, delay: number | boolean = 100, given?: Moves) {
    if (!stick) return
    const parent = digests().get(id)?.parent
    if (parent) fold?.show(parent.id)
    clearTimeout(positioning)
    positioning = setTimeout(
      () => {
        const [list, rows] = fold?.isShown.value
          ? [lists().fold, fold.foldList.value]
          : [lists().main, digestList.value]
        const index = rows.findIndex(entry => entry.id === id)
        const isOpen = id === openId()
        const when = given ?? (isOpen ? moves.untilShown : moves.unlessFirst)
        if (list && index >= 0 && when(index, list, isOpen)) list.scrollToIndex(index)
      },
      Math.max(0, Number(delay)) || 100,
    )
  }

  return { digestList, jumps, findRow, scrollToDis }
}
