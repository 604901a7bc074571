import { expect, it } from 'vitest'
import { middleSquare } from './squarePicture'

it.each([
  [1000, 600, { left: 200, top: 0, side: 600 }],
  [600, 1000, { left: 0, top: 200, side: 600 }],
  [512, 512, { left: 0, top: 0, side: 512 }],
])('takes the middle of a picture of %i × %i', (width, height, square) => {
  expect(middleSquare({ width, height })).toEqual(square)
})
