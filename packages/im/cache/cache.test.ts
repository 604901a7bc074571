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

test('tells the page less often while messages flood in, and at once again afterwards', () => {
  const { clock, changed } = createTestCache()
  /** How long a change waits that comes with so many messages. */
  function wait(arrivals: number) {
    for (let count = 0; count < arrivals; count++) KWIMCache.countArrival()
    KWIMCache.changed({})
    const [begin, told] = [clock.now(), changed.length]
    while (changed.length === told) clock.advance(1)
    return clock.now() - begin
  }
  expect([20, 20, 20, 50, 20].map(wait)).toEqual([16, 16, 250, 250, 16])
})
