/*
 * Checks the size of video covers and the names of saved videos at their limits.
 */
import { expect, test } from 'vitest'
import { coverSize } from './coverSize'
import { savedName } from './savedName'

// For 480 × 300 the ratio is 1.6, so the width is cut to 246 and the height becomes 153.75,
// rounded to 154.
test.each([
  [492, 185, '246px', '93px'],
  [480, 300, '246px', '154px'],
  [100, 400, '46px', '185px'],
  [100, 150, '100px', '150px'],
  [246, 185, '246px', '185px'],
])('shows a cover of %i × %i as large as a message may be', (width, height, ...size) => {
  expect(coverSize(width, height)).toEqual({ width: size[0], height: size[1] })
})

test.each([
  ['a'.repeat(25), `${'a'.repeat(25)}.mp4`],
  ['a'.repeat(26), `${'a'.repeat(25)}...mp4`],
])('names a saved video "%s"', (short, told) => {
  // The copy's ` (2)` is dropped before the length is counted.
  expect(savedName({ name: `${short}.mp4`, type: 'mp4' }, `${short} (2).mp4`)).toBe(told)
})
