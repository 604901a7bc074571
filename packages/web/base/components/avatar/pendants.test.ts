// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { expect, it } from 'vitest'
import { storage } from '#common/storage'
import { connectService, startRecorder } from '#http/testing/recorder'
import { connectStore, useMainStore } from '../../store/index'
import { hasPendant, refreshPendantsIfStale } from './pendants'

it('asks for the ornaments again after six hours, or after a failure', async () => {
  setActivePinia(createPinia())
  const service = await startRecorder(() => ({ status: 500 }))
  connectService(service.url)
  connectStore()
  const refresh = () => refreshPendantsIfStale({ vltAccessToken: 'token', qzId: 12 })

  await refreshPendantsIfStale({ qzId: 12 })
  expect(service.requests).toHaveLength(0)
  await refresh()
  expect([hasPendant(7), service.requests.length]).toEqual([false, 1])

  const imgpathMap = { star: 'star.png', lost: '' }
  service.answer = () => ({ body: { code: 0, data: { memberMap: { 7: 'star', 8: 'lost' }, imgpathMap } } })
  await refresh()
  await refresh()
  expect(service.requests).toHaveLength(2)
  expect([7, '8', 9, undefined].map(hasPendant)).toEqual([true, false, false, false])

  storage.set('PORTRAIT_PENDANT_UPDATE_TIME', Date.now() - 21_600_000)
  useMainStore().update_pendant_info({})
  await refresh()
  expect(hasPendant('7')).toBe(true)
  await service.stop()
})
