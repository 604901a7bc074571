/*
 * Paging is driven through `readOn`, as a list read to its end would, over a category whose rows
 * are replaced by the mocked `nextPage`.
 */
import { expect, it, vi } from 'vitest'
import { shallowReactive } from 'vue'
import { readOn } from '#web/shared/paging/testing/readOn'
import type { SearchCategory } from '../types'
import { usePaging } from './usePaging'

it('draws what is there before it asks for more, and stops where nothing comes', async () => {
  const hits = (count: number) => Array.from({ length: count }, (_, id) => ({ id })) as never[]
  const category = shallowReactive({
    type: 'outerMember',
    allData: hits(80),
    allNoMore: false,
  }) as unknown as SearchCategory
  // The first call brings ten rows more, the second leaves the count at 90. A page that adds
  // nothing while there should be more counts as failed, and reading stops after two calls.
  const nextPage = vi.fn(async () => void (category.allData = hits(90)))
  const { drawn, pages } = usePaging(() => category, nextPage)

  await readOn(pages, 1)
  expect([drawn.value, nextPage.mock.calls.length]).toEqual([100, 0])
  await readOn(pages)
  expect([nextPage.mock.calls.length, pages.hasFailed.value]).toEqual([2, true])

  nextPage.mockImplementation(async () => {
    category.allData = hits(120)
    category.allNoMore = true
  })
  pages.retry()
  await readOn(pages)
  // Of the 120 rows 100 were drawn, so one more step of 50 covers them and the end is reached.
  expect([drawn.value, pages.isEnd.value, pages.hasFailed.value]).toEqual([150, true, false])
})
