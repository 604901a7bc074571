/*
 * These tests pin down how many chips fit and how the list of past searches is kept, with a fixed
 * chip width in place of measured text.
 */
import { beforeEach, expect, it } from 'vitest'
import { storage } from '#common/storage'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { countFitting, useRecentSearches } from './recentSearches'

/**
 * The key is made of the `qz_id` and `member_id` set below, so lists are kept apart by both.
 */
const key = 'Search_Record_8_1001'
beforeEach(() => {
  storage.clear()
  vuexBridge.connect({ ...emptyStore, userInfo: { member_id: '1001', qz_id: '8' } })
})

it.each([
  [240, 6],
  [210, 9],
  [100, 10],
])('finds room for chips of %i px', (width, count) => {
  expect(countFitting(Array.from({ length: 10 }, String), () => width)).toBe(count)
})

it('keeps what was searched for last, each text once', () => {
  // A stored value that is no list must count as an empty one.
  storage.set(key, { not: 'a list' })
  const { recentSearchList, save, clear } = useRecentSearches(() => 240)
  for (const text of ['一', '二', '三', '四', '五', '六', '', '一']) save(text)
  expect(recentSearchList.value).toEqual(['一', '六', '五', '四', '三', '二'])
  save('七')
  // With room for six chips of 240 px, the seventh text pushes out the oldest. The second instance
  // shows that the list was stored.
  expect(useRecentSearches().recentSearchList.value).toEqual(['七', '一', '六', '五', '四', '三'])
  clear()
  expect([recentSearchList.value, storage.get(key)]).toEqual([[], undefined])
})
