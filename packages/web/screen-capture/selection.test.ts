/*
 * Checks the geometry of the screenshot selection with plain numbers: resizing, moving, conversion
 * to display pixels and the place of the toolbar. The functions are pure, so each case needs just
 * its input and the expected result.
 */
import { expect, it } from 'vitest'
import { barWidth, moved, pixelsUnder, placeBar, resized } from './selection'

const page = { width: 1000, height: 800 }
const area = { x: 100, y: 100, width: 200, height: 100 }

// The edges opposite the handle stay put: for `p1` that is the corner 300, 200, so a pointer at
// 350, 250 spans 50 by 50 from there.
it.each([
  ['a corner', 'p8', { x: 400, y: 300 }, { x: 100, y: 100, width: 300, height: 200 }],
  ['a corner over the opposite one', 'p1', { x: 350, y: 250 }, { x: 300, y: 200, width: 50, height: 50 }],
  ['the right side alone', 'p5', { x: 150, y: 700 }, { x: 100, y: 100, width: 50, height: 100 }],
  ['the upper side over the lower one', 'p2', { x: 0, y: 260 }, { x: 100, y: 200, width: 200, height: 60 }],
] as const)('is resized by %s', (_, handle, pointer, expected) => {
  expect(resized(area, handle, pointer)).toEqual(expected)
})

it('stays on the page when it is moved', () => {
  expect(moved(area, { x: -500, y: 5000 }, page)).toEqual({ ...area, x: 0, y: 700 })
})

it('takes whole pixels of the display, none beyond it, and nothing from an empty selection', () => {
  const picture = { width: 1250, height: 1000 }
  // The left edge is 0.4 * 1.25 = 0.5, rounded to 1; the right one is 1250.375, cut to 1250, which
  // leaves 1249.
  expect(pixelsUnder({ x: 0.4, y: 0, width: 999.9, height: 800.3 }, picture, 1.25)).toEqual({
    x: 1,
    y: 0,
    width: 1249,
    height: 1000,
  })
  expect(pixelsUnder({ ...area, width: 0 }, picture, 1.25)).toBeUndefined()
})

it.each([
  ['below', area, { x: 0, y: 210 }],
  ['above, near the lower edge', { x: 500, y: 600, width: 300, height: 150 }, { x: 800 - barWidth, y: 550 }],
  ['within, where all is taken', { x: 0, y: 0, ...page }, { x: 1000 - barWidth - 5, y: 680 }],
])('has its bar %s', (_, selected, expected) => {
  expect(placeBar(selected, page)).toEqual(expected)
})
