import { expect, test, vi } from 'vitest'
import { pickerPlace } from './pickerPlace'

test.each([
  [400, 10, { bottom: '194px' }],
  // the composer reaches up to the header
  [130, 10, { top: '34px' }],
  [130, 400, { bottom: '-196px' }],
])('with the composer at %i and its line at %i a picker opens within the window', (top, line, place) => {
  vi.stubGlobal('innerHeight', 630)
  const box = document.createElement('div')
  box.getBoundingClientRect = () => new DOMRect(0, top, 500, 200)
  const style = pickerPlace(box, { top: line, height: 20 })
  expect(style).toMatchObject(place)
  expect(parseInt(style['--room'])).toBeGreaterThan(300)
})
