/*
 * Lists the pictures of a chat page by page from the service and leaves out those that may not be
 * shown. Each page is checked against the locally stored messages, since these tell which are
 * hidden. Pictures left out stay in the list as entries without an image, because paging counts
 * entries, while `hits` holds only the visible ones.
 */
import { computed } from 'vue'
import { compareDescBy } from '#common/text'
import { KWIMCache } from '#im/cache'
import type { ChatType, SharedFiles } from '#im/client'
import { DBManager } from '#im/database'
import { usePagedList } from '#web/shared/paging/usePagedList'
import { isHidden } from './hits'
import { type ChatSearchImage, keyOf, toImage } from './pictures'
import type { Conditions } from './useHits'

const pageSize = 120

interface Entry {
  key: string
  /** Missing when it is not shown. */
  image?: ChatSearchImage
}

/** The pictures of a chat, newest first, as the service knows them. A new search begins at once and drops the one before. */
export function useImages(id: string, type: string) {
  let conditions: Pick<Conditions, 'senderIds' | 'days'> = { senderIds: [], days: [] }

  const askService = (start: number) =>
    new Promise<SharedFiles>((success, error) => {
      // Without days both are undefined, and so are the dates below. Otherwise the range runs from
      // the first second of the first day to the last second of the last.
      const [first, last] = conditions.days
      KWIMCache.getFileManager().getSharedFiles({
        id,
        type: type as ChatType,
        fileType: 'image',
        creator: [...conditions.senderIds],
        startDate: first && `${first} 00:00:00`,
        endDate: last && `${last} 23:59:59`,
        start,
        size: pageSize,
        directUseInView: true,
        success: answer => success(answer as SharedFiles),
        error,
      })
    })

  const list = usePagedList<{ entries: Entry[]; total: number }, Entry>({
    event: '会话内图片搜索',
    async ask(page) {
      // The start is the number of entries held, with the hidden ones. Counting only visible
      // pictures would ask for the same files again.
      const { list: files = [], total } = await askService(page === 1 ? 0 : list.data.value.length)
      const stored = await DBManager.message.getMsgOriginContentByIds({ ids: files.map(file => file.id) })
      // A picture whose message is not among the stored rows counts as visible.
      const hidden = new Set(stored.filter(isHidden).map(message => message.id))
      const entries = files.map(file => ({
        key: keyOf(file),
        image: hidden.has(file.id) ? undefined : toImage(file),
      }))
      return { entries, total: Number(total) }
    },
    read: ({ entries }) => entries,
    keyOf: ({ key }) => key,
    // `held` has to count entries too, as `total` includes pictures that are not shown. Should the
    // total be no number, the comparison is false and the list ends.
    isMore: ({ total }, held) => held < total,
  })

  // Entries without an image drop out here, and the rest is sorted by time across all pages.
  return {
    ...list,
    hits: computed(() =>
      list.data.value.flatMap(({ image }) => image ?? []).toSorted(compareDescBy('dateline')),
    ),
    search(wanted: Conditions) {
      conditions = wanted
      list.restart()
    },
  }
}
