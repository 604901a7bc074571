/*
 * Checks the limit from both sides: 1000 of 10,000 pixels is exactly a tenth and passes, 1001 does
 * not.
 */
import { expect, it } from 'vitest'
import { comparePixels } from './fontCheck'

it('finds a wrong font when more than a tenth of the pixels differ', () => {
  const empty = new Uint8Array(40_000)
  // Only alpha bytes, every fourth, are set.
  const covered = (pixels: number) => empty.map((_, index) => (index % 4 === 3 && index < pixels * 4 ? 9 : 0))
  expect(comparePixels(empty, covered(1000))).toEqual({
    diffCount: 1000,
    totalPixels: 10_000,
    hasMappingError: false,
  })
  expect(comparePixels(covered(1001), empty).hasMappingError).toBe(true)
})
