import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { fakeShell } from '#common/testing/fakeShell'
import { connectService, startRecorder } from '#http/testing/recorder'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, useTenantStore } from '#web/base'
import { getFirstQzList, getQzList } from './spaces'

const service = await startRecorder()
afterAll(() => service.stop())

const list = { code: 0, data: [{ qzId: 7, qzName: '星河', ytenantId: 't7' }] }

let clock: ReturnType<typeof createTestCache>['clock']
beforeEach(() => {
  connectService(service.url)
  setActivePinia(createPinia())
  connectStore()
  clock = createTestCache().clock
  Object.assign(globalThis, fakeShell({ 'korvane.setContext': () => {} }))
})

it('hands on a list of spaces, and nothing that is none', async () => {
  const found = vi.fn()
  for (const data of [{ qzId: 7 }, 'busy', 7]) {
    service.answer = () => ({ body: { code: 0, data } })
    await getQzList(found)
  }
  expect(found).not.toHaveBeenCalled()
  service.answer = () => ({ body: list })
  await getQzList(found)
  expect(found.mock.calls).toMatchObject([[[{ id: '7', name: '星河', tenantId: 't7' }]]])
})

it('asks again when a session begins without an answer', async () => {
  const found = vi.fn()
  service.answer = () => ({ status: 502 })
  getFirstQzList(found)
  await vi.waitFor(() => {
    clock.advance(500)
    expect(service.requests.length).toBeGreaterThan(5)
  })
  service.answer = () => ({ body: list })
  await vi.waitFor(() => {
    clock.advance(500)
    expect(found).toHaveBeenCalledOnce()
  })
  expect(useTenantStore().getTenantId('7')).toBe('t7')
})
