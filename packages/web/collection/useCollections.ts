import { shallowRef } from 'vue'
import { logger } from '#common/logger'
import { isError, serviceApi } from '#http'
import { Toast } from '#web/base'
import { usePages } from '#web/shared/usePages'
import { categoryOf } from './categories'
import { type Favourite, readFavourite } from './favourite'

const pageSize = 15

interface Wanted {
  category?: unknown
  keyword?: string
}

/** The favourites of a category, as far as they were looked at. */
export function useCollections(wanted: () => Wanted) {
  const collectionList = shallowRef<Favourite[]>([])

  async function getCollections(pageNum: number): Promise<Favourite[]> {
    const { category, keyword } = wanted()
    const request = { keyword, favType: categoryOf(category).favType, pageSize, pageNum }
    const result = await serviceApi.collection.getCollections(request)
    if (!isError(result)) return Promise.all((result ?? []).map(readFavourite))
    // it is asked for again until it comes
    const text = result.message || result.response.message
    if (text && !pages.hasFailed.value) Toast(text)
    logger.error({ message: '获取收藏列表失败', extra: { result, reqParams: request } })
    throw result
  }

  const pages = usePages<Favourite>({
    event: '收藏列表',
    pageSize,
    ask: getCollections,
    held: () => collectionList.value.length,
    take(page) {
      const known = new Set(collectionList.value.map(({ saved }) => saved.id))
      const added = page.filter(({ saved }) => !known.has(saved.id))
      collectionList.value = [...collectionList.value, ...added]
      return added.length > 0
    },
  })

  return {
    ...pages,
    collectionList,
    restart() {
      collectionList.value = []
      pages.restart()
    },
    /** It is no favourite any more. Those behind it have moved up. */
    drop({ saved }: Favourite) {
      collectionList.value = collectionList.value.filter(one => one.saved.id !== saved.id)
      if (pages.isLoading.value || !collectionList.value.length) pages.retry()
      else pages.goOn()
    },
  }
}
