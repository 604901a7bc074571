import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, ref } from 'vue'
import { clientSession } from '#common/clientSession'
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { signInTokenOf } from '#common/signInLink'
import { connectService, startRecorder } from '#http/testing/recorder'
import { type Service, startService } from '#service'
import { acceptedReply, box, press, startLoginStage } from '../testing/loginStage'
import { useAutomaticSignIn } from './useAutomaticSignIn'
import type { LoginPage } from './useSignIn'
import { useSingleSignOn } from './useSingleSignOn'

enableAutoUnmount(afterEach)

let service: Service
let recorder: Awaited<ReturnType<typeof startRecorder>>
beforeAll(async () => {
  service = await startService({ conversations: false })
  Object.assign(deploymentSettings, service.settings)
  recorder = await startRecorder()
})
afterAll(() => Promise.all([service.stop(), recorder.stop()]))
beforeEach(() => void (recorder.requests.length = 0))

async function open({ link, token = '', ...member }: { link?: string; token?: string; member_id?: string }) {
  const stage = startLoginStage({
    'store-get': () => link,
    'get-client-info': () => ({ mac: 'aa', hostname: '', osversion: '', osname: '' }),
  })
  connectService(recorder.url, {})
  await clientSession.setLogonUser({ isAutoLogin: true, token, mobile: '138', ...member })
  const settle = vi.fn(async () => {})
  let automatic!: ReturnType<typeof useAutomaticSignIn>
  const currentPage = ref<LoginPage>('account')
  mount(
    defineComponent(() => ((automatic = useAutomaticSignIn({ currentPage, settle }, () => {})), () => null)),
  )
  await flushPromises()
  return {
    ...stage,
    settle,
    state: automatic.state,
    paths: () => recorder.requests.map(({ path }) => path.split('/').at(-1)),
  }
}

it.each([
  ['zeq://x/start/abc/more', 'abc'],
  ['zeq://sso:abc', 'abc'],
  ['zeq://x/open?url=https://a.example/start/abc', undefined],
  ['zeq://x/start/', undefined],
  [undefined, undefined],
])('finds in %s the token %s', (link, token) => expect(signInTokenOf(link)).toBe(token))

it('signs in with a link before the saved token, and once for one link', async () => {
  recorder.answer = () => ({ delay: 50, body: { code: 0, data: { accessTokenDto: {} } } })
  const { settle, paths, asked, state } = await open({ link: 'zeq://x/start/abc', token: 'T' })
  $eventbus.$emit('onLoginByToken', 'abc')
  await vi.waitFor(() => expect(settle).toHaveBeenCalledTimes(1))
  await flushPromises()
  expect([paths(), asked('store-remove').at(-1), state.value]).toEqual([
    ['shortTokenLogin'],
    { key: 'app-scheme-url' },
    '',
  ])
})

it.each([
  ['of himself', '1001', '', ['shortTokenLogin'], 1001],
  ['of somebody else, if he agrees', '2002', '切换', ['shortTokenLogin'], 1001],
  ['of nobody else, if he does not', '2002', '取消', ['shortTokenLogin', 'autoLogin'], 2002],
])('signs a member who would return in with a link %s', async (_, member_id, answer, asked, signedIn) => {
  const reply = (memberId: number) => ({ ...acceptedReply(), baseUserInfo: { memberId, userName: '李雷' } })
  recorder.answer = ({ path }) => ({
    body: { code: 0, data: reply(path.endsWith('autoLogin') ? Number(member_id) : 1001) },
  })
  const { settle, paths } = await open({ link: 'zeq://x/start/abc', token: 'T', member_id })
  if (answer) {
    await vi.waitFor(() => expect(box()?.textContent).toContain('李雷'))
    // the same link, opened again, leaves the question to him
    $eventbus.$emit('onLoginByToken', 'abc')
    await flushPromises()
    expect(settle).not.toHaveBeenCalled()
    press(answer)
  }
  await vi.waitFor(() => expect(settle).toHaveBeenCalledTimes(1))
  const baseUserInfo = expect.objectContaining({ memberId: signedIn })
  expect(settle).toHaveBeenCalledWith(expect.objectContaining({ baseUserInfo }), expect.anything())
  expect(paths()).toEqual(asked)
})

it('leaves the forms to the user when nothing is saved', async () => {
  const { paths, asked, state } = await open({})
  expect([paths(), asked('closeLoading').length, state.value]).toEqual([[], 1, ''])
})

it('drops the answer for the saved token when a link came meanwhile', async () => {
  recorder.answer = ({ path }) => ({
    delay: path.endsWith('autoLogin') ? 80 : 10,
    body: { code: 3, message: '过期' },
  })
  const { settle, paths } = await open({ token: 'T' })
  await vi.waitFor(() => expect(paths()).toEqual(['autoLogin']))
  $eventbus.$emit('onLoginByToken', 'abc')
  await vi.waitFor(() => expect(box()?.textContent).toContain('过期错误码：3'))
  await new Promise(done => setTimeout(done, 100))
  expect(settle).not.toHaveBeenCalled()
})

it('offers to try again when the service could not be reached', async () => {
  recorder.answer = () => ({ status: 502 })
  const refused = await open({ token: 'T' })
  await vi.waitFor(() => expect(refused.settle).toHaveBeenCalled())
  await flushPromises()
  expect(refused.state.value).toBe('failed')
})

it('leaves a refusal that asks for a second factor to the common way in, from a link as from a web page', async () => {
  const extendErrorMsg = { doubleLoginList: [{ loginDoubleType: 'TFA_WAY_MFA' }], doubleToken: 'D' }
  recorder.answer = () => ({ body: { code: 1031010599999, message: '双因子', data: { extendErrorMsg } } })
  const { settle, state } = await open({ link: 'zeq://x/start/abc' })
  await vi.waitFor(() => expect(settle).toHaveBeenCalledTimes(1))
  await flushPromises()
  expect([state.value, box()]).toEqual(['', undefined])

  const web = useSingleSignOn({ currentPage: ref<LoginPage>('account'), settle })
  await web.handleSSOLogin({ type: 'SSO_LOGIN', params: { shortVltAccessToken: 'abc' } })
  expect(settle).toHaveBeenCalledTimes(2)
})
