import { expect, it, vi } from 'vitest'
import { rememberPlaces } from './whereThingsLay'

it('knows what has lain there since the last change, though nobody could look at once', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 9, 9))
  document.elementFromPoint = () => null
  const places = rememberPlaces(400)
  const come = async () => {
    const button = document.body.appendChild(document.createElement('button'))
    await new Promise(done => setImmediate(done))
    return button
  }
  vi.advanceTimersByTime(1000)
  await come()
  vi.advanceTimersByTime(10)
  const dialog = await come()
  const time = performance.now()
  vi.advanceTimersByTime(500)
  expect(places.at(time - 5)!.has(dialog)).toBe(false)
  expect(places.at(time + 50)!.has(dialog)).toBe(true)
})
