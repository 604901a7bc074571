import { computed, onScopeDispose, ref, watch } from 'vue'
import { systemClock } from '#common/clock'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { untilAnswered } from '#http/untilAnswered'
import { isRefused } from '#http/serviceError'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { ask, isCard } from '#im/client'
import { follow } from '#web/base'
import { refreshWorkStatus } from '../conversationInfo'
import type { OpenChat } from '../openChat'
import { type ShownItem, foldMessages, messagesOf } from './repeatedTexts'

/** The versions above `start` up to `end`. */
export interface VersionRange {
  start: number
  end: number
}

const USUAL_PAGE = 20
/** After a page of which the service had nothing left. */
const LONG_PAGE = 100

/** So long a message may be on its way when a later one is there. Then it is lost, and asked for. */
const OVERTAKING = 3000

/** So many messages are drawn at most. Those far from the user are let go of, and come again as pages. */
export const MOST_SHOWN = 160

/** So many rows are made in one frame while the user scrolls: more would hold the scrolling up. A card takes as long. */
const ROWS_AT_ONCE = 3
const effortFor = (item: ShownItem) =>
  messagesOf(item).some(({ data }) => isCard(data.extend)) ? ROWS_AT_ONCE : 1

/** What came of a load: `gone` when the service no longer has that part, `dropped` when the user has moved on. */
export type Loaded = 'shown' | 'gone' | 'failed' | 'dropped'

/** Resolves when the next few rows may be drawn. */
export type Pace = () => Promise<unknown>

/** How many versions are asked for next. That outlives the conversation. */
export const paging = { size: USUAL_PAGE }

interface Hooks {
  /** New messages are there, and not drawn yet. */
  beforeShown: () => void
  /** A page has come whole. */
  loaded: () => void
  /** Whether the user is somewhere above the end. */
  isAway: () => boolean
}

/** Conversations in which people repeat each other. */
const foldingTypes = ['chat', 'groupchat']

/**
 * The part of a conversation that the list shows: one unbroken range of versions. Whatever else the cache holds stays
 * out of sight until the range has reached it.
 */
export function useMessageWindow(
  { id, type }: Pick<OpenChat, 'id' | 'type'>,
  { beforeShown, loaded, isAway }: Hooks,
) {
  const newestVersion = () => KWIMCache.getDigestManager().getConversation(id)?.sessionVersion
  const cached = () => KWIMCache.getMessageManager().listOf(id)

  const loading = ref(false)
  /** At first only what comes from now on. Of a conversation without an entry nobody knows where that begins. */
  const start = ref(newestVersion())
  /** Absent: new messages join in. */
  const end = ref<number>()
  const topEnd = computed(() => start.value !== undefined && start.value <= 0)
  const bottomEnd = computed(() => end.value === undefined)

  /** What was not sent stands at its time: above the first message it waits for the page that it belongs to. */
  const list = computed(() => {
    const [from = 0, to = Infinity, isOpen] = [start.value, end.value, bottomEnd.value]
    const { array } = follow(cached())
    const isShown = ({ sessionVersion: version }: IMMessage) => version > from && version <= to
    const first = array.findIndex(isShown)
    const above = first < 0 ? array.findLastIndex(({ sessionVersion }) => sessionVersion) : first
    const top = from > 0 ? above : -1
    const bottom = isOpen ? Infinity : array.findLastIndex(isShown)
    return array.filter((message, place) =>
      message.sessionVersion ? isShown(message) : place > top && place < bottom,
    )
  })
  /** What the user has not got sent yet is in the list before any page is. */
  const hasPage = () => list.value.some(({ sessionVersion }) => sessionVersion)
  const itemsOf = (messages: IMMessage[]): ShownItem[] =>
    foldingTypes.includes(type) ? foldMessages(messages) : messages.filter(one => !one.deleteMsg)
  const agList = computed(() => itemsOf(list.value.map(message => follow(message))))

  /** The service has said no to the last load: the user may have left the group. */
  let isDenied = false

  /** Of overlapping loads the last one holds, and none once the conversation is closed. */
  const load = newestRequest()
  let isClosed = false
  onScopeDispose(() => {
    isClosed = true
    load.drop()
  })

  /** As long as nothing else is there, what lies on this computer of the end of the conversation will do. */
  function showStored(): void {
    if (start.value === undefined || hasPage()) return
    KWIMCache.tellChanges()
    const versions = new Set(cached().map(({ sessionVersion }) => sessionVersion))
    while (versions.has(start.value)) start.value--
  }

  function askFor(range?: VersionRange) {
    const size = range ? range.end - range.start : paging.size
    const versions = range && { startVersion: range.start, endVersion: range.end }
    const hooks = { updateWorkStatus: refreshWorkStatus, partly: showStored }
    return ask(KWIMCache.getMessageManager().getHistoryMessage, { id, type, size, ...versions, ...hooks })
  }

  /** All versions that are there. */
  function cachedRange(): VersionRange {
    const versions = cached().array.flatMap(({ sessionVersion }) => sessionVersion || [])
    return versions.length
      ? { start: Math.min(...versions) - 1, end: Math.max(...versions) }
      : { start: 0, end: 0 }
  }

  /** How far nothing is missing: new messages come one after the other, but not without a connection. */
  let known = start.value ?? 0
  function knownEnd(): number {
    if (end.value !== undefined) return end.value
    // a gap that was let go of is none of the range
    known = Math.max(known, start.value ?? 0)
    for (const { sessionVersion } of cached().array) if (sessionVersion === known + 1) known++
    return known
  }

  function letGoAbove(): void {
    const last = list.value.at(-MOST_SHOWN - 1)
    if (last?.sessionVersion) start.value = last.sessionVersion
  }

  function letGoBelow(): void {
    const next = list.value[MOST_SHOWN]
    if (next?.sessionVersion) end.value = next.sessionVersion - 1
  }

  /** When more than a page has arrived at once, the user gets its end, or else finds it when he comes down. */
  watch([list, bottomEnd], ([now], [before, wasAtEnd]) => {
    const last = before.findLast(({ sessionVersion }) => sessionVersion)?.sessionVersion
    if (!wasAtEnd || !last) return
    const arrived = now.filter(({ sessionVersion }) => sessionVersion > last)
    if (arrived.length <= USUAL_PAGE) return
    if (isAway()) end.value = last
    else start.value = arrived.at(-USUAL_PAGE / 2 - 1)!.sessionVersion
  })

  /** The service no longer has messages up to this version. */
  let forgotten = 0
  const isInside = ({ start: from, end: to }: VersionRange) =>
    cached().some(({ sessionVersion: version }) => version > from && version <= to)

  const joins = (range: VersionRange) => range.end >= (start.value ?? Infinity) && range.start <= knownEnd()

  const shownPages = ref(0)
  /** What joins the range makes it longer. Anything else takes its place. */
  function show(range: VersionRange, newest = 0): void {
    shownPages.value++
    beforeShown()
    const from = start.value ?? Infinity
    const to = knownEnd()
    const isJoined = joins(range)
    known = isJoined ? Math.max(range.end, to) : range.end
    start.value = isJoined ? Math.min(range.start, from) : range.start
    const isOpen = known >= newest || (isJoined && bottomEnd.value)
    end.value = isOpen ? undefined : known
    if (range.start >= from) letGoAbove()
    else if (isAway()) letGoBelow()
  }

  /** Within the conversation as far as it has come; without a range its newest page. */
  function pageOf(range: VersionRange | undefined, newest?: number): VersionRange | undefined {
    if (newest === undefined) return range
    if (range && range.start < newest) return { start: range.start, end: Math.min(range.end, newest) }
    return { start: Math.max(newest - paging.size, 0), end: newest }
  }

  /**
   * Ever larger parts of a page, from the side at which it joins the list; the last rows are left for the whole. The
   * first is one row: its frame has had the reading of the page to do.
   */
  function partsOf(page: VersionRange): VersionRange[] {
    const isAbove = page.end === start.value
    const isInPage = ({ sessionVersion: version }: IMMessage) => version > page.start && version <= page.end
    const items = itemsOf(cached().filter(isInPage))
    let effort = ROWS_AT_ONCE - 1
    function isLastOfPart(item: ShownItem, place: number): boolean {
      effort += effortFor(item)
      if (effort < ROWS_AT_ONCE || place + 1 >= items.length) return false
      effort = 0
      return true
    }
    return (isAbove ? items.toReversed() : items)
      .filter(isLastOfPart)
      .map(messagesOf)
      .map(row =>
        isAbove
          ? { ...page, start: row[0]!.sessionVersion - 1 }
          : { ...page, end: row.at(-1)!.sessionVersion },
      )
  }

  /** All but the last rows of a page. False when the user has gone elsewhere meanwhile. */
  async function showInParts(page: VersionRange, pace: Pace, isCurrent: () => boolean): Promise<boolean> {
    const isWanted = () => isCurrent() && joins(page)
    for (const part of partsOf(page)) {
      if (!isWanted()) return false
      show(part, newestVersion())
      await pace()
    }
    return isWanted()
  }

  /** Adds a part of the conversation. Nothing changes when it could not be had. */
  async function loadPage(range?: VersionRange, pace?: Pace): Promise<Loaded> {
    const newest = newestVersion()
    const page = pageOf(range, newest)
    const isWanted = load.begin()
    loading.value = true
    isDenied = false
    try {
      const { remoteList } = await askFor(page)
      if (!isWanted()) return 'dropped'
      paging.size = remoteList?.length === 0 ? LONG_PAGE : USUAL_PAGE
      KWIMCache.tellChanges()
      // a jump into nothing would take away what is shown
      if (range && page && !joins(page) && !isInside(page)) {
        forgotten = Math.max(forgotten, page.end)
        return 'gone'
      }
      if (page && pace && !(await showInParts(page, pace, isWanted))) return 'dropped'
      show(page ?? cachedRange(), newest ?? newestVersion())
      loaded()
      return 'shown'
    } catch (reason) {
      if (!isWanted()) return 'dropped'
      isDenied = isRefused(reason)
      const isEmpty = newest === 0 || (reason as { isEnd?: boolean } | undefined)?.isEnd
      if (!isEmpty) {
        logger.warn({ message: '加载历史消息失败', extra: { id, page, reason } })
        return 'failed'
      }
      start.value = 0
      return 'gone'
    } finally {
      if (isWanted()) loading.value = false
    }
  }

  const getHistoryMessage = async (range?: VersionRange, pace?: Pace) =>
    (await loadPage(range, pace)) === 'shown'

  /** The page before the first message. After a failure the same one is asked for again. */
  async function requestPreData(pace?: Pace): Promise<boolean> {
    if (loading.value || topEnd.value) return false
    const to = start.value
    if (to === undefined) return getHistoryMessage()
    return getHistoryMessage({ start: Math.max(to - paging.size, 0), end: to }, pace)
  }

  const hasGap = () => end.value === undefined && (newestVersion() ?? 0) > knownEnd()

  /** After a long time only the newest page, and for somebody who reads further up nothing before he comes there. */
  async function closeGap(): Promise<void> {
    while (loading.value) await new Promise(done => watch(loading, done, { once: true }))
    if (!hasGap()) return
    const newest = newestVersion() ?? 0
    if (newest - known <= LONG_PAGE) await getHistoryMessage({ start: known, end: newest })
    else if (isAway()) end.value = known
    else await getHistoryMessage()
  }

  /** For what nobody scrolls to: it comes, however long the service is away, unless that refuses it. */
  function loadUntil(isThere: () => boolean, begin: () => Promise<unknown>, ended = () => {}): void {
    untilAnswered(
      ({ success, error }: { success: () => void; error?: () => void }) =>
        void begin().then(() => (isThere() || isDenied ? success() : error?.())),
      { success: ended },
      { event: `messages${id}`, isWanted: () => !isClosed && !isThere(), clock: KWIMCache.clock },
    )
  }

  /** What came while there was no connection, or else the list would stay without it. */
  const catchUp = () => loadUntil(() => !hasGap(), closeGap)

  /** Each message has the version after the one before it. */
  let isDoubting = false
  watch(list, () => {
    if (isDoubting || !hasGap()) return
    isDoubting = true
    KWIMCache.clock.after(OVERTAKING, () => {
      isDoubting = false
      catchUp()
    })
  })

  /** How many pages were there when one was last asked for that nobody had scrolled to. */
  const filledAt = ref(-1)
  const isFilling = computed(() => filledAt.value === shownPages.value && !topEnd.value)

  /** The page before the first message, for a list that is too short to scroll in. */
  function fillUp(): void {
    if (isFilling.value) return
    const before = (filledAt.value = shownPages.value)
    const isThere = () => shownPages.value !== before || topEnd.value
    loadUntil(isThere, requestPreData, () => (filledAt.value = -1))
  }

  return {
    loading,
    /** Messages are missing where the user looks, and will come. */
    isMissing: computed(() => loading.value || isFilling.value),
    list,
    agList,
    topEnd,
    bottomEnd,
    hasPage,
    loadPage,
    getHistoryMessage,

    /** What is on its way is not shown. */
    dropLoad(): void {
      load.drop()
      loading.value = false
    },

    /** Whether the range reaches the version, which need not have a message any more. */
    reaches: (version: number) => version > (start.value ?? Infinity) && version <= (end.value ?? Infinity),

    requestPreData,

    fillUp,

    /** The page after the last message. */
    async requestNextData(pace?: Pace): Promise<boolean> {
      const from = end.value
      if (from === undefined || loading.value) return false
      return getHistoryMessage({ start: from, end: from + paging.size }, pace)
    },

    letGoAbove,
    isForgotten: (version: number) => version <= forgotten,

    /** Goes back to the end. What was just sent there shows soon, however long the page before it takes. */
    async showNewest(): Promise<void> {
      if (bottomEnd.value) return
      function leave(): void {
        start.value = known = newestVersion() ?? 0
        end.value = undefined
      }
      const stopWaiting = systemClock.after(100, leave)
      const isThere = await getHistoryMessage()
      stopWaiting()
      if (isThere) return
      leave()
      fillUp()
    },

    catchUp,
  }
}

export type MessageWindow = ReturnType<typeof useMessageWindow>
