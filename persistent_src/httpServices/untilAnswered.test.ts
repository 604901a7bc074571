import { expect, it, vi } from 'vitest'
import { overtaking } from '#common/overtaking'
import { FakeClock } from '#common/testing/fakeClock'
import { ServiceError } from './serviceError'
import { untilAnswered, untilDone } from './untilAnswered'

it('asks until there is an answer, one question at a time, and ever less often', () => {
  const clock = new FakeClock(0)
  const asked: { at: number; success: (answer: string) => void; error: (reason: string) => void }[] = []
  const [success, error] = [vi.fn(), vi.fn()]
  let isWanted = true
  const ask = (options: Omit<(typeof asked)[number], 'at'>) =>
    void asked.push({ at: clock.now(), ...options })
  const begin = () => untilAnswered(ask, { success, error }, { event: 'x', clock, isWanted: () => isWanted })
  begin()
  clock.advance(4000)
  expect(asked).toHaveLength(1)
  while (asked.length < 12) {
    asked.at(-1)!.error('503')
    while (asked.length === error.mock.calls.length) clock.advance(500)
  }
  const pauses = asked.slice(1).map(({ at }, n) => (at - asked[n]!.at) / 1000)
  expect(pauses).toEqual([4.5, 1, 2, 4, 8, 16, 32, 60, 60, 60, 60])
  asked.at(-1)!.success('yes')
  clock.advance(100_000)
  expect([asked.length, success.mock.calls, error.mock.calls.length]).toEqual([12, [['yes']], 11])

  begin()
  asked.at(-1)!.error('503')
  isWanted = false
  clock.advance(100_000)
  expect(asked).toHaveLength(13)
})

it('asks again for an answer that cannot be taken in, and not for ever', () => {
  const clock = new FakeClock(0)
  const error = vi.fn()
  const success = vi.fn(() => {
    throw new Error('no list')
  })
  function ask(options: { success: () => void; error: (reason: unknown) => void }) {
    try {
      options.success()
    } catch (reason) {
      options.error(reason)
    }
  }
  untilAnswered(ask, { success, error }, { event: 'x', clock })
  clock.advance(3000)
  expect(success).toHaveBeenCalledTimes(3)
  clock.advance(1_000_000)
  expect([success, error].map(({ mock }) => mock.calls.length)).toEqual([5, 5])
})

it('asks less and less often while every answer is out of date when it comes', () => {
  const clock = new FakeClock(0)
  const [success, error, changes] = [vi.fn(), vi.fn(), overtaking()]
  let asked = 0
  function ask({ success: answer }: { success: (count: number) => void }) {
    clock.after(100, () => answer(++asked))
  }
  untilAnswered(ask, { success, error }, { event: 'x', clock, watch: changes.watch('group') })
  for (let at = 0; at < 20_000; at += 50) {
    changes.note('group')
    clock.advance(50)
  }
  expect([asked, success.mock.calls]).toEqual([6, []])
  changes.note('another')
  clock.advance(20_000)
  expect([success.mock.calls, error.mock.calls]).toEqual([[[7]], []])
})

it('takes the service at its word when it says no again and again, and goes on asking one that is busy', async () => {
  const asked = async (...statuses: number[]) => {
    const clock = new FakeClock(0)
    const ask = vi.fn(async () => {
      const status = statuses[ask.mock.calls.length - 1] ?? statuses.at(-1)!
      return status === 200 || new ServiceError({ code: status, message: '', response: { status } })
    })
    untilDone(ask, { event: 'x', clock })
    for (let second = 0; second < 600; second++) {
      await Promise.resolve().then(() => {})
      clock.advance(1000)
    }
    return ask.mock.calls.length
  }
  const renewed = [...Array<number>(12).fill(404), 200]
  expect([await asked(403), await asked(...renewed), await asked(429)]).toEqual([15, 13, 16])
})
