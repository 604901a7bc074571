import { mount } from '@vue/test-utils'
import { expect, it, test } from 'vitest'
import FsImage from './FsImage.vue'
import { placePicture } from './placePicture'
import { computePictureSize, loadedSize } from './size'

test.each([
  [400, 200, 40, 1, { width: 80, height: 40, left: -20, top: 0 }],
  [100, 50, 320, 16 / 9, { width: 100, height: 50, left: 110, top: 0 }],
  [200, 400, 320, 16 / 9, { width: 320, height: 640, left: 0, top: -230 }],
])('lays a picture of %i × %i into a frame of %i px', (width, height, frame, scale, placement) => {
  expect(placePicture({ width, height }, frame, scale)).toEqual(placement)
})

const shown = (src: string, content: object = {}) =>
  mount(FsImage, { props: { src, message: { data: { content } } }, slots: { default: '…' } })

it('asks for the smaller form of a cover, and for the picture itself where there is none', async () => {
  const addresses = ['a.gif', 'a.jpg.thumb.jpg', 'a.jpg'].map(src => shown(src).get('img').attributes('src'))
  expect(addresses).toEqual(['a.gif', 'a.jpg.thumb.jpg', 'a.jpg.middle.jpg'])
  expect(shown('a.jpg', { isSticker: true }).get('img').attributes('src')).toBe('a.jpg')

  const cover = shown('a.jpg')
  await cover.get('img').trigger('error')
  expect([cover.get('img').attributes('src'), cover.text()]).toEqual(['a.jpg', '…'])
  await cover.get('img').trigger('load')
  expect(cover.text()).toBe('')
})

const pane = { maxWidth: 270, maxHeight: 220, strip: 54 }
const record = { maxWidth: 148, maxHeight: 120, strip: 40 }
const sides = ({ width, height }: { width?: string; height?: string }) =>
  [width, height].map(side => Math.round(Number.parseFloat(side ?? '0') * 10) / 10)

test.each([
  [1000, 100, pane, [270, 54], [270, 54]],
  [1000, 100, record, [148, 29.6], [148, 40]],
  [100, 1000, pane, [44, 220], [54, 270]],
  [1000, 200, pane, [270, 54], [270, 54]],
  [800, 600, pane, [270, 202.5], [270, 202.5]],
  [600, 800, pane, [165, 220], [165, 220]],
  [30, 20, pane, [60, 40], [30, 20]],
  [20, 30, pane, [40, 60], [20, 30]],
  [100, 100, pane, [100, 100], [100, 100]],
])('gives a picture of %i × %i its place and its size', (width, height, limits, place, size) => {
  expect(sides(computePictureSize({ width, height, ...limits }))).toEqual(place)
  const loaded = loadedSize(width, height, limits)
  expect([loaded.width, loaded.height]).toEqual(size)
})

test('makes a wide sticker smaller as a whole', () => {
  expect(loadedSize(600, 100, { maxWidth: 120, maxHeight: 120 })).toEqual({ width: 120, height: 20 })
})
