import { expect, it } from 'vitest'
import { findAnchorMessageId, isVisibleIn, planSessionAnchor } from './anchors'

it.each([
  [{ sessionVersion: '25', messageId: 'm' }, 25, true, true],
  [{ sessionVersion: 25, messageId: 'm', hasRenderedMessage: true }, 25, false, true],
  [{ sessionVersion: 25, hasRenderedMessage: true }, 25, true, false],
  [{ sessionVersion: 0, messageId: 'm' }, 0, false, false],
  [{ sessionVersion: 'abc' }, 0, false, false],
])('plans the way to %j', (place, sessionVersion, shouldLoad, shouldAnchor) => {
  expect(planSessionAnchor(place)).toEqual({ sessionVersion, shouldLoad, shouldAnchor })
})

it.each([
  [{ messageId: 'b' }, 'b'],
  [{ messageId: 'gone', sessionVersion: 2 }, 'b'],
  [{ sessionVersion: '2' }, 'b'],
  [{ sessionVersion: 'abc' }, ''],
  [{ sessionVersion: 9 }, ''],
])('finds %j', (place, id) => {
  const list = [
    { id: 'unsent', sessionVersion: 0 },
    { id: 'a', sessionVersion: 1 },
    { id: 'b', sessionVersion: 2 },
  ]
  expect(findAnchorMessageId(list, place)).toBe(id)
})

it('sees an element that is partly inside', () => {
  const at = (top: number, bottom: number) => ({
    getBoundingClientRect: () => ({ left: 0, right: 9, top, bottom }) as DOMRect,
  })
  const list = at(100, 200)
  const places = [at(90, 101), at(199, 250), at(90, 100), at(200, 250), undefined]
  expect(places.map(row => isVisibleIn(list, row))).toEqual([true, true, false, false, false])
})
