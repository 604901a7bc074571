import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServiceError } from '#http'
import { loadSurely } from './loadSurely'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['has no such thing', 404, false],
  ['is busy', 503, true],
])('asks a service that %s (%s) for ever: %s', async (_, status, isAskedForEver) => {
  const failure = new ServiceError({ code: status, message: '', response: { status } })
  const load = vi.fn<() => Promise<unknown>>().mockResolvedValue(failure)
  const scope = effectScope()
  scope.run(() => loadSurely(load))
  await vi.advanceTimersByTimeAsync(1_200_000)
  expect(load.mock.calls.length).toBeGreaterThan(10)
  load.mockClear().mockResolvedValue(true)
  await vi.advanceTimersByTimeAsync(1_200_000)
  expect(load).toHaveBeenCalledTimes(Number(isAskedForEver))
  // whoever signs in now needs it
  for (const _key of '13') dispatchEvent(new Event('keydown'))
  expect(load).toHaveBeenCalledTimes(1)
  scope.stop()
})
