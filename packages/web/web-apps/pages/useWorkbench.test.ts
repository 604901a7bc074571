import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { appConfig } from '#common/appConfig'
import { fakeShell } from '#common/testing/fakeShell'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { buildSsoUrl } from '#http/ssoUrl'
import { useWorkbench } from './useWorkbench'

vi.mock(import('#http/ssoUrl'), async load => ({
  ...(await load()),
  buildSsoUrl: vi.fn<typeof buildSsoUrl>(),
}))

it('keeps the address of its newest load, which a view loads again after a lost link', async () => {
  setActivePinia(createPinia())
  const { korvane } = fakeShell({ 'clear-webview-cache': async () => {} })
  Object.assign(globalThis, { korvane })
  appConfig.dovHost = 'https://portal.example'
  let answer = (_address: string) => {}
  const slow = new Promise<string>(done => (answer = done))
  vi.mocked(buildSsoUrl)
    .mockReturnValueOnce(slow)
    .mockImplementation(async ({ tenant_id }) => `https://portal.example/signed?${tenant_id}`)
  vuexBridge.connect({ ...emptyStore, userInfo: { member_id: '1', tenant_id: 'second' } })
  const { url, reload } = useWorkbench(ref(null))
  await reload()
  answer('https://portal.example/signed?first')
  await flushPromises()
  expect(url.value).toBe('https://portal.example/signed?second')
})
