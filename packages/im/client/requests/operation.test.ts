/*
 * Checks that an error thrown inside `success` reaches `error` as text: the null in the answer
 * makes reading `id` throw there.
 */
import { expect, test, vi } from 'vitest'
import { operation } from './operation'

test('who cannot take an answer in hears of it, as of a request that has failed', async () => {
  const read = operation<object, { id: string }[]>(() => Promise.resolve([null as never]))
  const error = vi.fn()
  read({ success: ([group]) => expect(group!.id).toBe('g1'), error })
  await vi.waitFor(() => expect(error.mock.calls).toEqual([[expect.stringContaining('null')]]))
})
