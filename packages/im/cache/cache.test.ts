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

test('does in a flood only the last work of each name, in their order, and none of it for the next user', () => {
  const { clock } = createTestCache()
  const done: string[] = []
  const ask = (...works: string[]) => works.forEach(work => KWIMCache.paced(work[0]!, () => done.push(work)))
  const flood = () => Array.from({ length: 50 }, () => KWIMCache.countArrival())

  ask('a1', 'a2')
  flood()
  ask('a3', 'b1', 'a4')
  expect(done.splice(0)).toEqual(['a1', 'a2'])
  clock.advance(250)
  expect(done.splice(0)).toEqual(['b1', 'a4'])

  // the flood ends while something waits
  flood()
  clock.advance(200)
  ask('a5', 'b2')
  clock.advance(100)
  ask('a6')
  clock.advance(250)
  expect(done.splice(0)).toEqual(['a6', 'b2'])

  flood()
  ask('a7')
  KWIMCache.destory()
  clock.advance(250)
  expect(done).toEqual([])
})
