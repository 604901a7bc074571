import { afterEach, expect, it, vi } from 'vitest'
import { clientSession } from '#common/clientSession'
import { contacts } from './contacts'
import { fetchExecutiveInfo, fetchExecutiveInfoIfStale } from './executiveInfo'
import { ServiceError } from './serviceError'

vi.useFakeTimers()
afterEach(() => vi.useRealTimers())

it('asks for the rules until they come, and then once an hour', async () => {
  const rules = { sendMsgMemberIds: ['1002'] }
  const keep = vi.spyOn(clientSession, 'executiveInfo').mockReturnValue('')
  const busy = new ServiceError({ code: 503, message: '', response: { status: 503 } })
  const ask = vi.spyOn(contacts, 'allConf').mockResolvedValue(busy)
  fetchExecutiveInfo()
  await vi.advanceTimersByTimeAsync(400)
  expect(ask).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(1200)
  expect([ask.mock.calls.length, keep.mock.calls]).toEqual([3, []])
  ask.mockResolvedValue(rules as never)
  await vi.advanceTimersByTimeAsync(5000)
  fetchExecutiveInfoIfStale()
  expect([ask.mock.calls.length, keep.mock.calls]).toEqual([4, [[JSON.stringify(rules)]]])
  await vi.advanceTimersByTimeAsync(3_600_000)
  fetchExecutiveInfoIfStale()
  expect(ask).toHaveBeenCalledTimes(5)
})
