/*
 * Drives the workbench composable without a view: the host ref holds null, so a reload shows only
 * in `url`. Signing on is mocked, which lets each test decide when it finishes and whether it
 * succeeds. Creating the composable already starts a first load, and the tests count on that.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { fakeShell } from '#common/testing/fakeShell'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { buildSsoUrl } from '#http/ssoUrl'
import { useWorkbench } from './useWorkbench'

vi.mock(import('#http/ssoUrl'), async load => ({
  ...(await load()),
  buildSsoUrl: vi.fn<typeof buildSsoUrl>(),
}))

beforeEach(() => {
  setActivePinia(createPinia())
  const { korvane } = fakeShell({ 'clear-webview-cache': async () => {} })
  Object.assign(globalThis, { korvane })
  appConfig.dovHost = 'https://portal.example'
  deploymentSettings.ssoDomains = ['portal.example']
})

it('keeps the address of its newest load, which a view loads again after a lost link', async () => {
  let answer = (_address: string) => {}
  // The executor runs at once, so from here on `answer` resolves this promise.
  const slow = new Promise<string>(done => (answer = done))
  // The load begun by `useWorkbench` takes the slow promise; the one from `reload` gets `second`.
  vi.mocked(buildSsoUrl)
    .mockReturnValueOnce(slow)
    .mockImplementation(async ({ tenant_id }) => `https://portal.example/signed?${tenant_id}`)
  vuexBridge.connect({ ...emptyStore, userInfo: { member_id: '1', tenant_id: 'second' } })
  const { url, reload } = useWorkbench(ref(null))
  await reload()
  // The late first answer meets a filled `url`, which `||=` leaves alone.
  answer('https://portal.example/signed?first')
  await flushPromises()
  expect(url.value).toBe('https://portal.example/signed?second')
})

it('signs on when the user comes back, if it could not before', async () => {
  let isBusy = true
  // An address that comes back unchanged is how a failed sign-on is recognised.
  vi.mocked(buildSsoUrl).mockImplementation(async ({ url }) =>
    isBusy ? url : 'https://portal.example/signed',
  )
  const { url, comeBack } = useWorkbench(ref(null))
  await flushPromises()
  expect(url.value).not.toContain('signed')
  isBusy = false
  comeBack()
  await flushPromises()
  expect(url.value).toContain('signed')
  // A reload would call the mock synchronously, so the check needs no flush.
  vi.mocked(buildSsoUrl).mockClear()
  comeBack()
  expect(buildSsoUrl).not.toHaveBeenCalled()
})
