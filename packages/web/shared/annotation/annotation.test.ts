/*
 * Checks the geometry, the mean colour, the text trimming and the reading of kept settings by
 * plain numbers, on one picture of 300 by 200 at scale 1, so that no canvas or page is needed.
 */
import { expect, it } from 'vitest'
import { averageColour, blockAt } from './mosaic'
import { keepInside, placeText, withoutLastSign } from './texts'
import { readToolSettings } from './toolSettings'

const picture = { width: 300, height: 200 }

it('lays mosaic blocks under the pointer and within the picture, the last row at its lower edge', () => {
  expect(blockAt({ x: 295, y: 50 }, 20, picture, 1)).toMatchObject({ x: 280, y: 40 })
  // The pointer's block would begin at 171, which is within 10 of the lowest possible top, 180, so
  // it drops to that.
  expect(blockAt({ x: 5, y: 181 }, 20, picture, 1)).toMatchObject({ x: 0, y: 180 })
  expect(blockAt({ x: 10, y: 201 }, 20, picture, 1)).toBeUndefined()
  expect(averageColour(new Uint8ClampedArray([0, 10, 255, 255, 100, 20, 255, 255]))).toBe('rgb(50,15,255)')
})

it('finds room for a text at the edges', () => {
  expect(placeText({ x: 100, y: 100 }, 14, picture)).toEqual({ x: 100, y: 94 })
  expect(placeText({ x: 299, y: 199 }, 42, picture)).toEqual({ x: 280, y: 200 - 1.4 * 42 - 12 })
  expect(keepInside({ x: 290, y: -5 }, { width: 50, height: 30 }, picture)).toEqual({ x: 250, y: 0 })
  expect(withoutLastSign('好👨‍👩‍👧')).toBe('好')
})

it('takes only settings that make sense', () => {
  // With three sizes and six colours, 2 and 5 are the last valid indexes; 3 and -1 lie just
  // outside.
  const kept = { rect: { sizeIndex: 2, colorIndex: 5 }, text: { sizeIndex: 3, colorIndex: -1 }, arrow: 'big' }
  const { rect, text, arrow, mosaic } = readToolSettings(kept, 6)
  const first = { sizeIndex: 0, colorIndex: 0 }
  expect([rect, text, arrow, mosaic]).toEqual([kept.rect, first, first, first])
  expect(readToolSettings('{', 6).rect).toEqual(first)
})
