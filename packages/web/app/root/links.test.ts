import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { fakeShell } from '#common/testing/fakeShell'
import { useCommonStore, useUserStore } from '#web/base'
import { useSessionStore } from '#web/base/store/session'
import { checkProtocolUrl, parseProtocolUrl } from './links'

const signIn = 'zeq://x/start/T1'
const chat = 'zeq://x/open?zeqType=chat&id=12&back=https://a.example/start/T2'

const onLoginByToken = vi.fn<(token: string) => void>()
beforeEach(() => {
  setActivePinia(createPinia())
  onLoginByToken.mockClear()
  $eventbus.$on('onLoginByToken', onLoginByToken)
})
afterEach(() => $eventbus.$off('onLoginByToken', onLoginByToken))

function setUp(link?: string) {
  const store = new Map<string, unknown>([['app-scheme-url', link]])
  const { korvane } = fakeShell({
    'store-get': ({ key }) => store.get(key),
    'store-set': ({ key, value }) => void store.set(key, value),
    'store-remove': ({ key }) => void store.delete(key),
  })
  return { ask: korvane.invoke, left: () => store.get('app-scheme-url') }
}

it('leaves a link that signs in to the login page, which may not be on show yet', async () => {
  const { ask, left } = setUp()
  await parseProtocolUrl(signIn, ask)
  expect(onLoginByToken.mock.calls).toEqual([['T1']])
  expect(left()).toBe(signIn)

  onLoginByToken.mockClear()
  await checkProtocolUrl(ask)
  expect(onLoginByToken).not.toHaveBeenCalled()
  expect(left()).toBe(signIn)
})

it('drops it when somebody is signed in', async () => {
  useUserStore().update_userinfo({ userInfo: { member_id: '7' } })
  const { ask, left } = setUp(signIn)
  await checkProtocolUrl(ask)
  expect([onLoginByToken.mock.calls, left(), useCommonStore().callParams]).toEqual([[], undefined, null])
})

it('keeps what any other link asks for', async () => {
  const { ask, left } = setUp(chat)
  await checkProtocolUrl(ask)
  expect(useCommonStore().callParams).toEqual({
    zeqType: 'chat',
    id: '12',
    back: 'https://a.example/start/T2',
    time: expect.any(Number),
  })
  expect([onLoginByToken.mock.calls, left()]).toEqual([[], undefined])
})

it('leaves it in its place until the service has let a returning member in, who may be sent to a new page', async () => {
  const session = useSessionStore()
  session.isReturning = true
  const { ask, left } = setUp()
  const parsed = parseProtocolUrl(chat, ask)
  await vi.waitFor(() => expect(left()).toBe(chat))
  expect(useCommonStore().callParams).toBeNull()
  session.isReturning = false
  await parsed
  expect([useCommonStore().callParams, left()]).toEqual([expect.objectContaining({ id: '12' }), undefined])
})
