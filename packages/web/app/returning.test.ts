import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory } from 'vue-router'
import { clientSession } from '#common/clientSession'
import { deploymentSettings } from '#common/deployment'
import { RetryScheduler } from '#common/retryScheduler'
import { FakeClock } from '#common/testing/fakeClock'
import type { UserInfo } from '#common/userInfo'
import { isError, serviceApi } from '#http'
import { init } from '#http/hooks'
import { connectService } from '#http/testing/recorder'
import { type Service, startService } from '#service'
import { connectStore, useUserStore } from '#web/base'
import { acceptedReply, startLoginStage } from '#web/login/testing/loginStage'
import { signInAgain } from '#web/login/signIn/signInAgain'
import { restoreSession } from './restoreSession'
import { createPageRouter } from './router'
import { admission, createComeBack } from './session/comeBack'
import { useSessionStore } from '#web/base/store/session'

let service: Service
let saved: UserInfo
let link: string | undefined

beforeAll(async () => {
  service = await startService({ conversations: false })
  Object.assign(deploymentSettings, service.settings)
})
afterAll(() => service.stop())
beforeEach(() => {
  const { accessToken } = service.control.tokens(1001)
  saved = { member_id: '1001', name: '王小明', token: accessToken, isAutoLogin: true }
  link = undefined
  location.hash = ''
  service.control.forgetRequests()
})

const path = '/sorrel-ec-base/login/pc/login/autoLogin'

/** The client starts on a machine where this user signed in last. */
async function start(user: UserInfo) {
  const stage = startLoginStage({
    'store-get': () => link,
    'app-getPath': () => '/downloads',
    'win-logout': async () => {},
    'win-logout-compensate': async () => {},
    'get-client-info': () => ({ mac: 'aa', hostname: '', osversion: '', osname: '' }),
    'unseal-text': () => JSON.stringify(user),
  })
  connectService(service.url, {})
  connectStore()
  await clientSession.setLogonUser(user)
  await restoreSession({ ...stage.korvane.context, getUserInfo: async () => null } as never)
  const router = createPageRouter(createMemoryHistory())
  await router.push(location.hash.slice(1) || '/')
  const contexts = () => stage.asked('korvane.setContext') as { userInfo?: UserInfo }[]
  return {
    ...stage,
    router,
    place: () => router.currentRoute.value.path,
    /** Whom the shell was told of. */
    told: () => contexts().flatMap(({ userInfo }) => userInfo ?? []),
  }
}

it.each<[string, UserInfo, string?]>([
  ['who did not want to stay', { isAutoLogin: false }],
  ['who signed out', { token: '' }],
  ['when a link signs somebody in', {}, 'zeq://x/start/T1'],
])('shows the login page to a member %s', async (_, difference, startLink) => {
  link = startLink
  const { place } = await start({ ...saved, ...difference })
  expect([place(), useUserStore().userInfo]).toEqual(['/login', {}])
})

it('keeps the frame back for the stored conversations, but not for a database that takes long', async () => {
  await start(saved)
  const session = useSessionStore()
  expect(session.isAwaitingStored).toBe(true)
  await vi.waitFor(() => expect(session.isAwaitingStored).toBe(false), 5000)
})

/** The main view asks. `logins` counts how often the member was sent to the login page. */
function comeBackTo({ router }: Awaited<ReturnType<typeof start>>) {
  const clock = new FakeClock()
  const page = { online: true, logins: 0 }
  const comeBack = createComeBack({
    router,
    scheduler: new RetryScheduler(clock, () => true),
    openLogin: () => void page.logins++,
    setOnline: online => void (page.online = online),
  })
  return { clock, page, comeBack }
}

const asked = () => service.control.requests().filter(request => request.path === path).length

it('shows a returning member the main view and opens his database before the service is asked', async () => {
  const stage = await start(saved)
  expect([stage.place(), useUserStore().userInfo.name, stage.asked('win-logon').length]).toEqual([
    '/main/im/0/0/0',
    '王小明',
    1,
  ])
  expect([service.control.requests(), stage.told()]).toEqual([[], [{ member_id: '1001', name: '王小明' }]])

  const { comeBack, page } = comeBackTo(stage)
  await comeBack()
  expect([useSessionStore().isReturning, page]).toEqual([false, { online: true, logins: 0 }])
  expect(useUserStore().userInfo).toMatchObject({ member_id: '1001', isAutoLogin: true })
  expect(stage.told()[1]).toMatchObject({ member_id: '1001', token: expect.any(String) })
})

it('lets him go on offline while the service cannot be reached, and asks again', async () => {
  service.control.addRule({ path, status: 502, times: 2 })
  const { comeBack, page, clock } = comeBackTo(await start(saved))
  await comeBack()
  expect([useSessionStore().isReturning, page]).toEqual([true, { online: false, logins: 0 }])
  for (const times of [2, 3]) {
    clock.advance(1000)
    await vi.waitFor(() => expect(asked()).toBe(times))
  }
  await vi.waitFor(() => expect(useSessionStore().isReturning).toBe(false))
  clock.advance(60_000)
  expect([asked(), page.logins]).toEqual([3, 0])
})

it('lets what he asks for meanwhile wait for the answer, and go out with his tokens of now', async () => {
  const stage = await start(saved)
  init({ onTokenExpired: () => {}, toast: () => {}, admission })
  service.control.addRule({ path, status: 502, times: 1 })
  const { comeBack } = comeBackTo(stage)
  const ask = () => serviceApi.common.imToken({ accessToken: saved.token })

  const [early] = await Promise.all([ask(), comeBack()])
  expect(isError(early) && early.response.message).toBe('网络异常，请检查网络')
  // whoever wants something now asks for the answer, too
  expect(await ask()).toHaveProperty('token')
  const tokens = service.control.requests().flatMap(({ query }) => query.accessToken ?? [])
  expect([useSessionStore().isReturning, tokens.at(-1)]).toEqual([false, useUserStore().userInfo.token])
  expect(useUserStore().userInfo.token).not.toBe(saved.token)
})

it('leaves him to the login page when the service does not know the device', async () => {
  service.control.addRule({ path, body: { code: 0, data: { ...acceptedReply(), errorCode: 100020014 } } })
  const stage = await start(saved)
  const { comeBack, page } = comeBackTo(stage)
  await comeBack()
  expect([page.logins, stage.told().length]).toEqual([1, 1])

  // which then asks by itself
  location.hash = '#/login'
  expect((await start(saved)).place()).toBe('/login')
})

it.each<[string, object, string]>([
  ['the account is locked', { code: 1031010500004, message: '账号已被锁定' }, '/login'],
  ['the token is none any more', { code: 100010003, message: '登录已过期' }, '/login'],
  ['it cannot read the request', { code: 1031010500002, message: '签名校验失败' }, '/main/im/0/0/0'],
  ['it is out of order', { code: 1, message: 'null' }, '/main/im/0/0/0'],
  ['it says nothing', {}, '/main/im/0/0/0'],
])('opens at the next start, when the service has said that %s: %j, %s', async (_, body, place) => {
  const nextStart = async () => {
    location.hash = ''
    return (await start(clientSession.getUnLoginUser()!)).place()
  }
  service.control.addRule({ path, body, times: 1 })
  const { comeBack, page } = comeBackTo(await start(saved))
  await comeBack()
  expect([page.logins, await nextStart()]).toEqual([1, place])
  expect(await signInAgain(saved.token!, () => true)).toBe('admitted')
  expect(await nextStart()).toBe('/main/im/0/0/0')
})

it('lets nobody in who has signed out meanwhile', async () => {
  service.control.addRule({ path, delay: 50 })
  const stage = await start(saved)
  const { comeBack, page } = comeBackTo(stage)
  const entering = comeBack()
  await vi.waitFor(() => expect(asked()).toBe(1))
  useSessionStore().isLeaving = true
  await entering
  expect([stage.told().length, page.logins]).toEqual([1, 0])
})
