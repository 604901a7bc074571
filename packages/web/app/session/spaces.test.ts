import { createPinia, setActivePinia } from 'pinia'
import { afterAll, expect, it, vi } from 'vitest'
import { fakeShell } from '#common/testing/fakeShell'
import { connectService, startRecorder } from '#http/testing/recorder'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore } from '#web/base'
import { getQzList } from './spaces'

const service = await startRecorder()
afterAll(() => service.stop())

it('hands on a list of spaces, and nothing that is none', async () => {
  connectService(service.url)
  setActivePinia(createPinia())
  connectStore()
  createTestCache()
  Object.assign(globalThis, fakeShell({ 'korvane.setContext': () => {} }))
  const found = vi.fn()
  for (const data of [{ qzId: 7 }, 'busy', 7]) {
    service.answer = () => ({ body: { code: 0, data } })
    await getQzList(found)
  }
  expect(found).not.toHaveBeenCalled()
  service.answer = () => ({ body: { code: 0, data: [{ qzId: 7, qzName: '星河', ytenantId: 't7' }] } })
  await getQzList(found)
  expect(found.mock.calls).toMatchObject([[[{ id: '7', name: '星河', tenantId: 't7' }]]])
})
