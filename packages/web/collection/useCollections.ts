/*
 * Loads favourites page by page through usePagedList and lets the caller drop one that was
 * removed.
 */
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import { usePagedList } from '#web/shared/paging/usePagedList'
import { categoryOf } from './categories'
import { type Favourite, readFavourite } from './favourite'

const pageSize = 15

interface Wanted {
  category?: unknown
  keyword?: string
}

/** The favourites of a category, as far as they were looked at. */
export function useCollections(wanted: () => Wanted) {
  const list = usePagedList({
    event: '收藏列表',
    pageSize,
    shrinks: true,
    async ask(pageNum) {
      // Read anew for each request, so a page is asked for with the current category and keyword.
      const { category, keyword } = wanted()
      const request = { keyword, favType: categoryOf(category).favType, pageSize, pageNum }
      const result = await serviceApi.collection.getCollections(request)
      // A missing reply counts as an empty page; an error is logged and handed on as a value.
      if (!isError(result)) return Promise.all((result ?? []).map(readFavourite))
      logger.error({ message: '获取收藏列表失败', extra: { result, reqParams: request } })
      return result
    },
    read: (page): readonly Favourite[] => page,
    keyOf: ({ saved }) => saved.id,
    // A full page of 15 promises more, while 14 or fewer end the list.
    isMore: page => page.length === pageSize,
  })

  return {
    ...list,
    /** It is no favourite any more. Those behind it have moved up. */
    drop({ saved }: Favourite) {
      list.data.value = list.data.value.filter(one => one.saved.id !== saved.id)
      if (list.isLoading.value) list.retry()
      else list.goOn()
    },
  }
}
