import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory } from 'vue-router'
import { clientSession } from '#common/clientSession'
import { deploymentSettings } from '#common/deployment'
import { type UserInfo } from '#common/userInfo'
import { connectService } from '#http/testing/recorder'
import { type Service, startService } from '#service'
import { connectStore, useUserStore } from '#web/base'
import { takeOpenAnswer } from '#web/login/signIn/signInAgain'
import { acceptedReply, startLoginStage } from '#web/login/testing/loginStage'
import { restoreSession } from './restoreSession'
import { createPageRouter } from './router'
import { letIn } from './session/letIn'
import { useSessionStore } from './session/sessionStore'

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
    told: () => contexts().flatMap(({ userInfo }) => userInfo?.member_id ?? []),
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

it('shows a returning member the main view before the service has let him in', async () => {
  const { router, place, asked, told } = await start(saved)
  expect([place(), useUserStore().userInfo.name, asked('win-logon').length]).toEqual([
    '/main/im/0/0/0',
    '王小明',
    1,
  ])
  expect([service.control.requests(), told()]).toEqual([[], []])

  expect(await letIn(router)).toBe(true)
  expect(useUserStore().userInfo).toMatchObject({ member_id: '1001', isAutoLogin: true })
  expect(told()).toEqual(['1001'])
})

it.each([
  ['cannot be reached', { status: 502 }],
  ['does not know the device', { body: { code: 0, data: { ...acceptedReply(), errorCode: 100020014 } } }],
])('leaves him to the login page when the service %s', async (_, answer) => {
  service.control.addRule({ path, ...answer })
  const { router, place, told } = await start(saved)
  expect(await letIn(router)).toBe(false)
  expect([place(), useUserStore().userInfo, told()]).toEqual(['/login', {}, []])
  expect(takeOpenAnswer()).toBeDefined()
})

it('lets nobody in who has signed out meanwhile', async () => {
  service.control.addRule({ path, delay: 50 })
  const { router, told } = await start(saved)
  const entering = letIn(router)
  await vi.waitFor(() => expect(service.control.requests()).toHaveLength(1))
  useSessionStore().isReturning = false
  expect([await entering, told()]).toEqual([false, []])
})
