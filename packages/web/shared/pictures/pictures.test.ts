import { mount } from '@vue/test-utils'
import { expect, it, test } from 'vitest'
import FsImage from './FsImage.vue'
import { placePicture } from './placePicture'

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
