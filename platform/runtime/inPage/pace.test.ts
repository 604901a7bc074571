import { beforeEach, expect, it, vi } from 'vitest'
import { createPace } from '#runtime/inPage/pace'

beforeEach(() => {
  vi.useFakeTimers()
  return () => vi.useRealTimers()
})

it('lets a page say at once what pages have to say, and a flood of messages go by degrees, in its order', () => {
  const pace = createPace()
  const gone: number[] = []
  const say = (count: number, length: number) => {
    for (let number = 0; number < count; number++) pace(length, () => gone.push(number))
  }
  say(300, 200)
  say(1, 20_000_000)
  // a picture leaves nobody deaf to what follows
  say(300, 200)
  expect(gone.splice(0)).toHaveLength(601)
  vi.advanceTimersByTime(10_000)

  const perSecond: number[] = []
  for (let time = 0; time < 5000; time += 20) {
    say(100, 20_000)
    vi.advanceTimersByTime(20)
    if (time % 1000 === 980) perSecond.push(gone.splice(0).length)
  }
  expect(Math.max(...perSecond)).toBeLessThan(400)
  // what will never go is refused
  expect([70_000_000, 60_000_000, 200].map(length => pace(length, () => {}))).toEqual([false, true, false])
  // its end comes, and then the page is heard as before
  vi.advanceTimersByTime(60_000)
  gone.length = 0
  say(3, 200)
  expect(gone).toEqual([0, 1, 2])
})
