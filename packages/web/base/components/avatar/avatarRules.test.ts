// @vitest-environment node
import { describe, expect, it } from 'vitest'
import {
  getAvatarColors,
  getAvatarRadius,
  getAvatarTextSize,
  initials,
  knownName,
  photoAddress,
  thumbnailAddress,
} from './avatarRules'

it.each([
  ['陈晓明', 2, '晓明'],
  ['张Tom', 2, 'om'],
  ['Anna Keller', 2, 'An'],
  ['A 王', 2, '王'],
  ['王浩', 1, '浩'],
  ['a😀', 2, 'a'],
  ['', 2, ''],
  [null, 2, ''],
])('cuts %j to %i characters', (name, length, cut) => {
  expect(initials(name, length)).toBe(cut)
})

it('measures corners and initials by the width', () => {
  expect([0, 24, 30, 36, 40, 48].map(getAvatarRadius)).toEqual([0, 4, 5, 5, 6, 7])
  const sizes = [24, 25, 36, 40, 87, 88, undefined].map(width => Number(getAvatarTextSize(width).toFixed(3)))
  expect(sizes).toEqual([8, 8.125, 11.7, 13, 28.275, 12, 12])
})

it('colours a name by its first character, or all names as the theme', () => {
  const fills = ['张', '王', 'a', '', undefined, 7].map(name => getAvatarColors(name).backgroundColor)
  expect(fills).toEqual(['#F8EACD', '#D6D4E8', '#C7D4E8', '#F2D0B6', '#F2D0B6', '#F2D0B6'])
  expect(getAvatarColors('张', 1)).toEqual({
    backgroundColor: 'var(--plet-color-primary)',
    nameColor: '#fff',
  })
})

describe('photo addresses', () => {
  it.each([
    ['a.jpg', 'a.jpg', 'a.jpg', 'a.jpg.thumb.jpg', 'a.jpg'],
    ['a.jpg.thumb.jpg', 'a.jpg.thumb.jpg', 'a.jpg', 'a.jpg.thumb.jpg', 'a.jpg'],
    ['a.middle.jpg', 'a.middle.jpg', 'a.middle.jpg', 'a.middle.jpg', 'a.middle.jpg'],
    ['x/default_avatar_2.png', '', '', '', ''],
    [null, '', '', '', ''],
  ])('of %j', (address, photo, original, thumbnail, originalOfList) => {
    const full = { original: true }
    expect([photoAddress(address), photoAddress(address, full)]).toEqual([photo, original])
    expect([thumbnailAddress(address), thumbnailAddress(address, full)]).toEqual([thumbnail, originalOfList])
  })
})

it('takes no initials from the id of somebody whose name is not here yet', () => {
  expect(initials(knownName('2001', '2001'))).toBe('')
  expect(initials(knownName('李四', '2001'))).toBe('李四')
})
