import { beforeEach, expect, it, vi } from 'vitest'
import { rememberPlaces } from './whereThingsLay'

/** In ms. What it takes to look at one thing. */
let cost = 0

beforeEach(() => {
  cost = 0
  document.body.replaceChildren()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(() => {
    vi.advanceTimersByTime(cost)
    return new DOMRect(0, 0, 9, 9)
  })
  document.elementFromPoint = () => null
})

async function come() {
  const button = document.body.appendChild(document.createElement('button'))
  await new Promise(done => setImmediate(done))
  return button
}

it('knows what has lain there since the last change, though nobody could look at once', async () => {
  const places = rememberPlaces(400)
  vi.advanceTimersByTime(1000)
  await come()
  vi.advanceTimersByTime(10)
  const dialog = await come()
  const time = performance.now()
  vi.advanceTimersByTime(500)
  expect(places.at(time - 5)!.has(dialog)).toBe(false)
  expect(places.at(time + 50)!.has(dialog)).toBe(true)
})

it('knows what lay there until the page changed, though a busy computer looks seldom', async () => {
  const places = rememberPlaces(400)
  cost = 40
  vi.advanceTimersByTime(1000)
  const button = await come()
  vi.advanceTimersByTime(350)
  const time = performance.now()
  const newcomer = await come()
  vi.advanceTimersByTime(1500)
  const lying = places.at(time - 50)!
  expect([lying.has(button), lying.has(newcomer)]).toEqual([true, false])
})
