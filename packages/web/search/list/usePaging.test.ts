import { expect, it, vi } from 'vitest'
import { nextTick, ref, shallowReactive } from 'vue'
import type { SearchCategory } from '../types'
import { usePaging } from './usePaging'

it('draws what is there before it asks for more, and fills a list that cannot be scrolled', async () => {
  const box = { clientHeight: 300, scrollHeight: 2500, scrollTop: 0, scrollTo: vi.fn() }
  const category = shallowReactive({
    type: 'outerMember',
    allData: Array.from({ length: 80 }, (_, id) => ({ id })),
    allNoMore: false,
  }) as unknown as SearchCategory
  const nextPage = vi.fn(async () => {})
  const paging = usePaging(ref(box as unknown as HTMLElement), () => category, nextPage)

  paging.onScroll()
  box.scrollTop = 1900
  paging.onScroll()
  expect(paging.drawn.value).toBe(50)
  box.scrollTop = 2000
  paging.onScroll()
  expect([paging.drawn.value, nextPage.mock.calls.length]).toEqual([100, 0])
  paging.onScroll()
  expect(nextPage).toHaveBeenCalledExactlyOnceWith('outerMember')

  box.scrollHeight = 300
  category.allData = category.allData.slice(0, 3)
  await nextTick()
  expect(nextPage).toHaveBeenCalledTimes(2)
  category.allNoMore = true
  category.allData = []
  await nextTick()
  paging.onScroll()
  expect(nextPage).toHaveBeenCalledTimes(2)
})
