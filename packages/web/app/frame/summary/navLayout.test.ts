/*
 * Checks the arithmetic of the navigation's layout with worked numbers, then the repeated passes
 * of `useNavLayout`. For those, the test puts its own queue in the place of the browser's frames
 * and runs it by hand, so the passes can be counted.
 */
import { mount } from '@vue/test-utils'
import { expect, it } from 'vitest'
import { expectedSettingHeight, layOut, recentHeight, recentPlaces, useNavLayout } from './navLayout'

// First row: 800 - 44 - 128 leaves 628, less 4 above the list 624; (624 - 3) / 36 gives 17 places,
// and 17 * 33 + 18 * 3 is 615.
it.each([
  ['nothing used lately', true, 20, 0, { countLimit: 17, recentHeight: 0, navHeight: 615 }],
  ['as much as was used lately', true, 20, 239, { countLimit: 10, recentHeight: 239, navHeight: 363 }],
  ['at most two fifths of it', true, 20, 300, { countLimit: 10, recentHeight: 0.4 * 628, navHeight: 363 }],
  ['fewer entries than places', false, 3, 0, { countLimit: 3, recentHeight: 0, navHeight: 122 }],
])('shares the height: %s', (_, isStretch, entryCount, recentWanted, shares) => {
  expect(layOut(800, 128, { isStretch, entryCount, recentWanted })).toEqual(shares)
  // Only 14 pixels remain for the list here, too few for an entry in either width.
  expect(layOut(190, 128, { isStretch, entryCount, recentWanted: 0 })).toMatchObject({ countLimit: 0 })
})

// Wide with two: 26 for the head, 2 * 32 and three margins of 3 make 99. One pixel less costs a
// place.
it.each([
  [true, 2, 99],
  [true, 10, 379],
  [false, 1, 47],
  [false, 10, 389],
])('gives recently used entries the height that shows them all: wide %s, %i', (isStretch, count, height) => {
  expect(recentHeight(count, isStretch)).toBe(height)
  expect(recentPlaces(height, isStretch)).toBe(count)
  expect(recentPlaces(height - 1, isStretch)).toBe(count - 1)
  expect(recentHeight(0, isStretch)).toBe(0)
})

it('works the layout out again while the settings menu changes its height, five times at most', () => {
  const frames: (() => void)[] = []
  const after = (run: () => void) => {
    frames.push(run)
    return () => void frames.splice(frames.indexOf(run), 1)
  }
  let height = () => expectedSettingHeight(3, false, false)
  let nav!: ReturnType<typeof useNavLayout>
  const bar = () => ({ isStretch: false, entryCount: 20, recentWanted: 0 })
  const view = mount({
    setup: () => {
      nav = useNavLayout(bar, () => height(), { bodyHeight: () => 800, after })
      return () => null
    },
  })
  function passes(reset: boolean) {
    nav.scheduleCountLimit(true)
    // Replaces the pass asked for just before, so the two calls leave one frame in the queue.
    nav.scheduleCountLimit(reset)
    let count = 0
    for (; frames.length; count++) frames.shift()?.()
    return count
  }
  // The settings height stays at 124: the first pass notes it, the second finds it unchanged and
  // stops.
  expect([passes(true), nav.layout.value.countLimit]).toEqual([2, 16])
  let grown = 200
  // Never the same twice, so only the limit on repeats ends the passes.
  height = () => grown++
  expect(passes(true)).toBe(5)
  nav.scheduleCountLimit()
  view.unmount()
  expect(frames).toEqual([])
})
