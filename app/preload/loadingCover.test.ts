// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { LoadingMode } from '#constant/browserKinds'
import { coverWhileLoading } from '#preload/loadingCover'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const covers = () => document.querySelectorAll('html > div').length

it.each([
  ['when the page asks', LoadingMode.Manual, (close: () => void) => close()],
  ['when the page has loaded', LoadingMode.Automatic, () => dispatchEvent(new Event('load'))],
  ['after five seconds at the latest', LoadingMode.Manual, () => vi.advanceTimersByTime(5000)],
])('goes %s', (_when, mode, end) => {
  let close = () => {}
  coverWhileLoading(
    { id: 7, on: (channel, listener) => (close = channel.includes('(7)') ? listener : close) },
    mode,
  )
  if (mode === LoadingMode.Manual) dispatchEvent(new Event('load'))
  vi.advanceTimersByTime(1000)
  expect(covers()).toBe(1)
  end(close)
  vi.advanceTimersByTime(1000)
  expect(covers()).toBe(0)
})
