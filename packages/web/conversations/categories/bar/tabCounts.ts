/*
 * Keeps a reactive record of unread numbers by tab id. Tabs are counted from the local cache, some
 * at once and some after a wait, while the total of the later list is asked of the service. A
 * change of the tabs or an event on the bus starts a new count. A guard for each tab, and one for
 * the later list, drops results that a newer count has overtaken.
 */
import { onScopeDispose, shallowReactive, watch } from 'vue'
import { DigestFilter } from '#common/constants'
import { fieldsOf } from '#common/json'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import type { ConversationCategory } from '#common/records'
import { untilAnswered } from '#http/untilAnswered'
import { KWIMCache } from '#im/cache'
import { unreadOf } from '#im/cache/digests/filters'
import { isMuted } from '#im/cache/digests/order'
import { useBusEvents } from '#web/base'
import { admitted } from '#web/base/store/session'
import { codeOf, isCustom, isPreset } from '#web/shared/categories/storedCategories'

const digests = () => KWIMCache.getDigestManager()
const messages = () => KWIMCache.getMessageManager()

/** Nothing until it is known what is muted. */
const unread = () => (KWIMCache.getProfileManager().getMuteInfo() ? digests().getUnreadList() : [])

/**
 * An id without a digest in the cache is passed over, and muted ones do not count.
 */
const secretaries = () =>
  digests()
    .secretaryList.flatMap(id => digests().get(id) ?? [])
    .filter(entry => !isMuted(entry))

/** What this computer can count. The first and the fifth only tell whether there is something. */
const presetCounts: Record<string, () => number | Promise<number>> = {
  [DigestFilter.AT_ME]: async () => Number(await messages().hasUnreadAtMe()),
  [DigestFilter.CHAT]: () => unreadOf(unread().filter(({ type }) => type === 'chat')),
  [DigestFilter.UNREAD]: () => digests().getUnreadListNum(),
  [DigestFilter.FOLLOW]: async () => Number(await messages().hasUnreadFollow()),
  [DigestFilter.URGENT]: () => messages().getUrgentCount(),
  [DigestFilter.AI]: () => unreadOf(secretaries()),
}

/**
 * Undefined means that nothing can be said, and the caller then leaves the number that is there.
 */
function countOf(category: ConversationCategory): number | Promise<number> | undefined {
  // The later list has no counter in the table, so counting all tabs does not touch the total that
  // countLater has set.
  if (isPreset(category)) return presetCounts[codeOf(category)]?.()
  if (isCustom(category)) {
    // A group without a list of members gives an empty set, and so nothing unread.
    const members = new Set(category.chatList?.map(({ businessId }) => businessId))
    return unreadOf(unread().filter(({ id }) => members.has(id)))
  }
  const label = digests().getLabelCate()[codeOf(category)]
  return label && digests().getUnreadByLabels(label.id)
}

/** How much is unread in each tab, by the tab's id. */
export function useTabCounts(tabs: () => ConversationCategory[]) {
  const counts = shallowReactive<Record<string, number>>({})
  // One guard per tab, so that counting one tab does not discard the count under way for another.
  const questions = new Map<string, ReturnType<typeof newestRequest>>()

  async function count(category: ConversationCategory) {
    const { id } = category
    const question = questions.get(id) ?? newestRequest()
    questions.set(id, question)
    const isWanted = question.begin()
    try {
      // Inside the try, as a counter may throw at once as well as reject; either way the old
      // number stays.
      const result = countOf(category)
      const number = result instanceof Promise ? await result : result
      if (number !== undefined && isWanted()) counts[id] = number
    } catch (error) {
      logger.warn({ message: '统计分组未读数失败', extra: { id, error } })
    }
  }
  const countAll = () => void tabs().forEach(count)

  const laterQuestion = newestRequest(() => digests().session)
  function countLater() {
    const isWanted = laterQuestion.begin()
    untilAnswered(
      options => messages().getLaterCount(options),
      {
        token: KWIMCache.getAccessToken() ?? '',
        success(answer: unknown) {
          // The code may come as text, and a total that is missing or no number becomes 0: '2'
          // gives 2, undefined gives NaN and then 0.
          const { code, data } = fieldsOf(answer)
          if (isWanted() && Number(code) === 200 && data) {
            counts[DigestFilter.LATER] = Number(fieldsOf(data).total) || 0
          }
        },
        error: (err: unknown) => logger.error({ message: '获取分组数量请求失败', extra: { err } }),
      },
      { event: 'laterCount', isWanted, clock: KWIMCache.clock },
    )
  }
  // An answer that comes after the scope has ended writes nothing.
  onScopeDispose(laterQuestion.drop)

  // Being immediate, this makes the first count during setup, without waiting for a change.
  watch(tabs, countAll, { immediate: true })
  void admitted().then(countLater)
  useBusEvents({
    unreadNumChanged: countAll,
    onUrgentChange: () =>
      void tabs()
        .filter(({ id }) => id === DigestFilter.URGENT)
        .forEach(count),
    onLaterListChange: countLater,
    // Only undefined asks the service; 0 is a total like any other. Dropping the open question
    // first keeps an older answer from overwriting the number just told.
    initLaterCount(total) {
      if (total === undefined) return countLater()
      laterQuestion.drop()
      counts[DigestFilter.LATER] = total
    },
    // what changed meanwhile was told to nobody
    toggleBreakLine: isBroken => void (isBroken || countLater()),
  })

  return counts
}
