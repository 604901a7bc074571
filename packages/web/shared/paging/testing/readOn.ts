import { until } from '#common/testing/until'
import type { ListPages } from '../usePages'

/** What a user does who scrolls on: he sees so many more pages, unless the list ends or fails before. */
export async function readOn(pages: ListPages, count = Infinity) {
  const settled = () => until('the page', () => !pages.isLoading.value)
  await settled()
  for (let page = 0; page < count && !pages.isEnd.value && !pages.hasFailed.value; page++) {
    pages.loadMore()
    await settled()
  }
}
