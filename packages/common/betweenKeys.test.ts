/*
 * Drives betweenKeys with a fake clock and hand-resolved frames, so that one test covers work run
 * at once, after a frame and after the pause.
 */
import { expect, test, vi } from 'vitest'
import { betweenKeys } from './betweenKeys'
import { FakeClock } from './testing/fakeClock'

test('lets work wait for the frame of the next key, but only while the user types', async () => {
  const [keys, clock, work] = [new EventTarget(), new FakeClock(), vi.fn()]
  const frames: ((value?: unknown) => void)[] = []
  const lull = betweenKeys({ keys, clock, nextFrame: () => new Promise(done => frames.push(done)) })
  const press = () => keys.dispatchEvent(new Event('keydown'))

  lull(work)
  expect(work).toHaveBeenCalledTimes(1)

  press()
  lull(work)
  clock.advance(200)
  press()
  await Promise.resolve()
  expect(work).toHaveBeenCalledTimes(1)
  await frames.pop()!()
  expect(work).toHaveBeenCalledTimes(2)

  // that was the last key
  lull(work)
  clock.advance(249)
  expect(work).toHaveBeenCalledTimes(2)
  clock.advance(1)
  lull(work)
  // Two more: the waiting call is released 250 ms after the second key, the last one runs
  // directly.
  expect(work).toHaveBeenCalledTimes(4)
})
