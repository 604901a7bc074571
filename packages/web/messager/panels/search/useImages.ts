/*
 * Pages through a chat's shared images and shows them in smaller steps. `readOn` fetches pages of
 * 120 and drops hidden and known pictures, while `shownCount` decides how many of those held are
 * handed out. `loadMore` therefore first uncovers what is there and asks the service only when
 * that is used up. `received` is the position in the service's own list and must count entries
 * that are not shown, too.
 */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { compareDescBy } from '#common/text'
import { KWIMCache } from '#im/cache'
import type { ChatType, SharedFiles } from '#im/client'
import { DBManager } from '#im/database'
import { isHidden } from './hits'
import { type ChatSearchImage, toImage } from './pictures'
import type { Conditions } from './useHits'

const pageSize = 120
/** So many more are drawn at a time. */
const increase = 40

/** The pictures of a chat, newest first, as the service knows them. A new search begins at once and drops the one before. */
export function useImages(id: string, type: string) {
  const images = shallowRef<readonly ChatSearchImage[]>([])
  const shownCount = ref(0)
  const state = ref<'loading' | 'failed' | 'done'>('done')
  const newest = newestRequest()
  let conditions: Pick<Conditions, 'senderIds' | 'days'> = { senderIds: [], days: [] }
  /** What the service has sent, shown or not. */
  let received = 0
  let isEnd = false

  const readPage = () =>
    new Promise<SharedFiles>((success, error) => {
      // Without days both bounds stay undefined. The same day given twice covers that whole day.
      const [first, last] = conditions.days
      KWIMCache.getFileManager().getSharedFiles({
        id,
        type: type as ChatType,
        fileType: 'image',
        creator: [...conditions.senderIds],
        startDate: first && `${first} 00:00:00`,
        endDate: last && `${last} 23:59:59`,
        start: received,
        size: pageSize,
        directUseInView: true,
        success: answer => success(answer as SharedFiles),
        error,
      })
    })

  async function imagesOf({ list = [] }: SharedFiles): Promise<ChatSearchImage[]> {
    const stored = await DBManager.message.getMsgOriginContentByIds({ ids: list.map(file => file.id) })
    // Files whose message is not stored here are kept; only a stored message can mark one as
    // hidden.
    const hidden = new Set(stored.filter(isHidden).map(message => message.id))
    return list
      .flatMap(file => (hidden.has(file.id) ? [] : (toImage(file) ?? [])))
      .toSorted(compareDescBy('dateline'))
  }

  /** Pages of which nothing is shown must not end the list: it reads on until there is more to see. */
  async function readOn(before: readonly ChatSearchImage[]) {
    const isWanted = newest.begin()
    const known = new Set(before.map(({ key }) => key))
    let found = before
    state.value = 'loading'
    try {
      do {
        const page = await readPage()
        const added = await imagesOf(page)
        // Stands before `received` is touched: a late page of an old search would otherwise shift
        // the start of the new one.
        if (!isWanted()) return
        const count = page.list?.length ?? 0
        received += count
        // With a total of 250 the pages bring 120, 240 and 250, then it ends. If the total is
        // missing the comparison with NaN is false, and an empty page ends the list.
        isEnd = !count || received >= Number(page.total)
        // `add` returns the set, which counts as true, so a key that comes twice within one page
        // is also kept once.
        found = [...found, ...added.filter(({ key }) => !known.has(key) && known.add(key))]
      } while (!isEnd && found.length === before.length)
      images.value = found
      // The first search shows 40, and `loadMore` goes to 80 and 120. With 120 held the next call
      // reads on and shows up to 160.
      shownCount.value = before.length + increase
      state.value = 'done'
    } catch (err) {
      if (!isWanted()) return
      logger.warn({ message: '会话内图片搜索失败', extra: { err } })
      images.value = found
      state.value = 'failed'
    }
  }

  // The old pictures stay in view until the first answer or failure.
  function search(wanted: Conditions) {
    conditions = wanted
    received = 0
    isEnd = false
    return readOn([])
  }

  function loadMore() {
    if (shownCount.value < images.value.length) shownCount.value += increase
    else if (!isEnd && state.value === 'done') return readOn(images.value)
  }

  onScopeDispose(newest.drop)

  return {
    hits: computed(() => images.value.slice(0, shownCount.value)),
    state,
    search,
    loadMore,
    /** Goes on where it failed. */
    retry: () => readOn(received ? images.value : []),
  }
}
