import { expect, test } from 'vitest'
import { KWIMCache } from '.'
import { createTestCache } from './testing/testCache'

test('tells the page of a burst of changes once for each record and list', () => {
  const { clock, changed, changedLists } = createTestCache()
  const [record, list] = [{}, {}]
  for (let change = 0; change < 1000; change++) {
    KWIMCache.changed(record)
    KWIMCache.changedList(list)
  }
  expect(changed).toEqual([])
  clock.advance(16)
  expect([changed, changedLists]).toEqual([[record], [list]])
})
