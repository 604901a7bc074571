// @vitest-environment happy-dom
import { expect, it, vi } from 'vitest'
import { Crossing } from '#runtime/inPage/crossing'

it('calls for the other side what it was given, and nothing else by any name', async () => {
  interface Page {
    add(one: number, other: number): number
    fail(): never
    later(): Promise<string>
  }
  let page = {} as Page
  let place = new EventTarget()
  addEventListener('runtime:meeting', event => (place = (event as MouseEvent).relatedTarget!), { once: true })
  Crossing.ofClient<Page>(met => (page = met))
  Crossing.ofPage({
    add: (one: number, other: number) => one + other,
    fail: () => {
      throw new Error('no')
    },
    later: async () => 'there',
  })
  expect(page.add(1, 2)).toBe(3)
  expect(() => page.fail()).toThrow('no')
  expect(await page.later()).toBe('there')

  const answers: unknown[] = []
  place.addEventListener('toPage', event => answers.push((event as CustomEvent).detail))
  const spy = vi.spyOn(Array.prototype, 'concat')
  const args = { list: [] }
  for (const id of ['concat', 'constructor', -1, 99])
    place.dispatchEvent(new CustomEvent('toClient', { detail: { type: 'call', id, args } }))
  expect([spy.mock.calls.length, answers]).toEqual([
    0,
    Array(4).fill(expect.objectContaining({ hasFailed: true })),
  ])
})
