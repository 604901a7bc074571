import { expect, it, vi } from 'vitest'
import { ServiceError, serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { refreshWorkStatus } from './refreshWorkStatus'

it('asks about people or, without any, about the first of the list, and keeps what they are doing', async () => {
  const { cache, pass, callsOf } = createTestCache()
  const status = { memberId: 7, description: '休假', endTime: 9 }
  const ask = vi.spyOn(serviceApi.workStatus, 'getActualWorkStatus').mockResolvedValue([status])
  const asked = () => ask.mock.lastCall?.[0]

  await refreshWorkStatus()
  expect(asked()).toEqual([])
  for (let id = 1; id <= 205; id++) {
    cache.getDigestManager().updateCache({ id: `${id}`, type: id === 3 ? 'groupchat' : 'chat' })
  }
  await pass(1000)
  await refreshWorkStatus([])
  expect([asked()?.length, asked()?.includes('3')]).toEqual([200, false])

  await refreshWorkStatus(['7'])
  expect(asked()).toEqual(['7'])
  expect(cache.getRosterManager().get('7')?.workStatus).toEqual(status)
  expect(callsOf('roster.updateWorkStatus').at(-1)).toEqual({ id: '7', workStatus: status })

  ask.mockResolvedValue(new ServiceError({ code: 'ERR_NETWORK', message: '' }))
  await refreshWorkStatus(['7'])
  expect(cache.getRosterManager().get('7')?.workStatus).toEqual(status)
})
