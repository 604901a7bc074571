/*
 * Drives a LookupQueue with a fake clock against a service that can be made to fail or to answer
 * slowly. `start` notes each request with its time in seconds, and `known` gathers the ids that
 * were answered. The tests change `service.failure` between calls of `pass` and then compare what
 * was asked and when.
 */
import { expect, it } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { ServiceError } from '#http/serviceError'
import { LookupQueue } from './lookupQueue'

const refusal = new ServiceError({ code: 403, message: 'no', response: { status: 403 } })
const busy = new ServiceError({ code: 503, message: 'busy', response: { status: 503 } })

/** Each answer takes `delay` ms. */
function start(delay = 0) {
  const clock = new FakeClock(0)
  const service = { failure: undefined as ServiceError | undefined }
  const requests: { at: number; ids: string[] }[] = []
  const known = new Set<string>()
  const queue = new LookupQueue<string>({
    clock,
    pause: 1000,
    limit: 5,
    async send(lookups) {
      requests.push({ at: clock.now() / 1000, ids: [...lookups.keys()] })
      // Read when the request arrives, so a slow one still fails after the service has recovered.
      const { failure } = service
      await new Promise<void>(done => void clock.after(delay, done))
      if (failure) throw failure
      for (const id of lookups.keys()) known.add(id)
    },
  })
  // After each half second the event loop gets a turn, so that promises settle and set their next
  // timers before the clock moves on.
  async function pass(seconds: number) {
    for (let time = 0; time < seconds; time += 0.5) {
      clock.advance(500)
      await new Promise(done => setImmediate(done))
    }
  }
  return { service, requests, known, queue, pass }
}

it.each([
  ['refuses', refusal, 0],
  ['is busy', busy, 0],
  ['is busy, and slow to say so', busy, 4000],
])('gets all who have come while the service %s, however many they were', async (_, failure, delay) => {
  const { service, requests, known, queue, pass } = start(delay)
  service.failure = failure
  for (let id = 0; id < 40; id++) {
    queue.add(String(id), '')
    // This is longer than the queue's pause of 1 s, so each new id is sent before the next one
    // comes.
    await pass(1.5)
  }
  service.failure = undefined
  queue.add('new', '')
  await pass(12)
  expect(known.size).toBe(41)
  expect(Math.max(...requests.map(({ ids }) => ids.length))).toBe(5)
  requests.length = 0
  // Ten quiet minutes show that nothing is left to repeat.
  await pass(600)
  expect(requests).toEqual([])
})

it('asks less and less often for what is refused, and ends after some minutes', async () => {
  const { service, requests, queue, pass } = start()
  service.failure = refusal
  queue.add('1', '')
  await pass(3600)
  expect(requests).toHaveLength(15)
  expect(requests.at(-1)!.at).toBeGreaterThan(400)
  // whoever needs it again may ask
  service.failure = undefined
  // The refused lookup was dropped in the end, so the same id is accepted anew.
  expect(queue.add('1', '')).toBe(true)
})
