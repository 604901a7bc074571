import { enableAutoUnmount, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { connectService, startRecorder } from '#http/testing/recorder'
import { connectStore } from '../../store/index'
import FunctionIntroduction from './FunctionIntroduction.vue'

enableAutoUnmount(afterEach)

it('comes after a request that failed, too', async () => {
  setActivePinia(createPinia())
  connectStore()
  const service = await startRecorder(() => ({ status: 500 }))
  connectService(service.url)
  mount(FunctionIntroduction, { props: { title: '功能介绍', width: '600px', height: '400px' } })
  await vi.waitFor(() => expect(service.requests).toHaveLength(1))
  const version = { vercode: '2', created: new Date(2024, 4, 1).getTime(), zhDesc: '更快' }
  service.answer = () => ({ body: { code: 0, data: [version] } })
  await vi.waitFor(() => expect(document.body.textContent).toContain('更快'), 5000)
  await service.stop()
})
