import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory } from 'vue-router'
import { $eventbus } from '#common/eventbus'
import type { MenuEntry } from '#common/actions/frame'
import type { LaunchOptions } from '#common/actions/webApps'
import { pageActions } from '#common/pageActions'
import { serviceApi } from '#http'
import { ServiceError } from '#http/serviceError'
import { useCommonStore, useUserStore } from '#web/base'
import { AppCache } from '#web/shared/applications/appCache'
import { createPageRouter } from '../router'
import { awaitedOutline } from './awaitedPage'
import { openNavMenu } from './openNavMenu'

const launchApp = vi.fn(async (_options: LaunchOptions) => {})
pageActions.launchApp.ownedBy(async () => launchApp)
pageActions.startBjCast.ownedBy(async () => async () => {})

beforeEach(() => {
  setActivePinia(createPinia())
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', qz_id: 'q1', tenant_id: 't1' } })
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function openFrom(path: string, entry: Partial<MenuEntry>) {
  const router = createPageRouter(createMemoryHistory())
  await router.push(path)
  await openNavMenu({ name: '', serviceCode: '', ...entry }, router)
  // pages are loaded when they are first shown
  await vi.dynamicImportSettled()
  await flushPromises()
  return router.currentRoute.value.fullPath
}

it.each([
  ['the conversations', '/main/schedule', { serviceCode: '-2' }, '/main/im/0/0/0?serviceCode=-2'],
  ['a page', '/main/im/0/0/0', { serviceCode: '-1' }, '/main/application?serviceCode=-1'],
  ['an assistant', '/main/im/0/0/0', { serviceCode: 'ipa_3' }, '/main/aiAgent/ipa_3?serviceCode=ipa_3'],
  [
    'the assistants, with the one of the chat',
    '/main/im/ipa_7/pubaccount/0',
    { serviceCode: '-9', link: 'x' },
    '/main/aiAgent/ipa_7?serviceCode=-9&link=x',
  ],
  [
    'the cast window, over the same page',
    '/main/schedule',
    { serviceCode: 'XTTOUPING001' },
    '/main/schedule',
  ],
])('opens %s', async (_, from, entry, to) => {
  expect(await openFrom(from, entry)).toBe(to)
})

it.each([
  ['scrolls the conversations on', '/main/im/12/chat/0', '-2', 'digestScroll'],
  ['leads the library back to its beginning', '/main/library', 'xt_xwk_pc', 'entryPressedAgain'],
] as const)('%s when they are shown already', async (_, path, serviceCode, event) => {
  const heard = vi.fn()
  $eventbus.$on(event, heard)
  expect(await openFrom(path, { serviceCode })).toContain(path)
  expect(heard).toHaveBeenCalledOnce()
  $eventbus.$off(event, heard)
})

it('shows an application beside the navigation, at the address that the launcher finds', async () => {
  launchApp.mockImplementationOnce(async ({ onBeforeOpen }) => onBeforeOpen?.('http://a/?token', 'http://a/'))
  const path = await openFrom('/main/im/0/0/0', { serviceCode: 'a/b' })
  expect(path).toBe(
    '/main/commonNav/a%2Fb?url=http://a/?token&serviceCode=a/b&tenantId=t1&originUrl=http://a/',
  )
  expect(launchApp.mock.calls[0]?.[0]).toMatchObject({ moduleType: 4, spaceId: 'q1', tenantId: 't1' })
})

it('starts a program of its own, over the same page', async () => {
  AppCache.updateCache({ id: 'launcher', tqeId: '1301' })
  launchApp.mockClear()
  expect(await openFrom('/main/schedule', { serviceCode: 'launcher' })).toBe('/main/schedule')
  const notice = () => document.querySelector('.toast')?.textContent
  await vi.waitFor(() => expect(notice()).toBe('该应用暂时不支持RQ账号使用'))
  expect(launchApp).not.toHaveBeenCalled()
})

it('stays where the user has gone while the service looked for an application', async () => {
  const answers: Record<string, () => void> = {}
  launchApp.mockImplementation(
    ({ serviceCode = '', onBeforeOpen }) =>
      new Promise(done => {
        answers[serviceCode] = () => {
          onBeforeOpen?.(`http://${serviceCode}/`)
          done()
        }
      }),
  )
  const router = createPageRouter(createMemoryHistory())
  await router.push('/main/im/0/0/0')
  const click = (serviceCode: string) => openNavMenu({ name: '', serviceCode }, router)
  const opened = [click('slow'), click('quick')]
  await vi.waitFor(() => expect(Object.keys(answers)).toHaveLength(2))
  for (const code of ['slow', 'quick']) answers[code]!()
  await Promise.all(opened)
  expect(router.currentRoute.value.path).toBe('/main/commonNav/quick')

  const late = click('slow')
  await click('-1')
  answers.slow!()
  await late
  expect(router.currentRoute.value.path).toBe('/main/application')
  launchApp.mockImplementation(async () => {})
})

it('asks once where the tasks are, and again after a failure or in another space', async () => {
  const ask = vi.spyOn(serviceApi.task, 'getTaskUrl').mockResolvedValue('')
  const task = { serviceCode: 'XTRENWU00000000000' }
  expect(await openFrom('/main/schedule', task)).toBe('/main/schedule')
  ask.mockResolvedValue('http://tasks/')
  const opened = await Promise.all([openFrom('/main/schedule', task), openFrom('/main/im/0/0/0', task)])
  expect(opened).toEqual(Array(2).fill('/main/custom?serviceCode=XTRENWU00000000000&url=http://tasks/'))
  expect(ask).toHaveBeenCalledTimes(2)
  await openFrom('/main/schedule', task)
  expect(ask).toHaveBeenCalledTimes(2)
  useCommonStore().update_task_url('')
  await openFrom('/main/schedule', task)
  expect(ask).toHaveBeenCalledTimes(3)
})

it('shows the outline of the tasks while their address is looked for, and tells when there is none', async () => {
  const failure = new ServiceError({ code: 500, message: '服务异常', response: { status: 500 } })
  const ask = vi.spyOn(serviceApi.task, 'getTaskUrl').mockResolvedValue(failure)
  const router = createPageRouter(createMemoryHistory())
  await router.push('/main/im/0/0/0')
  vi.useFakeTimers()
  const click = (serviceCode: string) => openNavMenu({ name: '', serviceCode }, router)
  const tasks = 'XTRENWU00000000000'

  const failed = click(tasks)
  expect(awaitedOutline(router)).toBeTruthy()
  await vi.advanceTimersByTimeAsync(4000)
  await failed
  expect(awaitedOutline(router)).toBeUndefined()
  expect(document.body.textContent).toContain('服务异常')

  const left = click(tasks)
  await click('-2')
  expect(awaitedOutline(router)).toBeUndefined()
  ask.mockResolvedValue('http://tasks/')
  await vi.advanceTimersByTimeAsync(4000)
  await left
  expect(router.currentRoute.value.path).toBe('/main/im/0/0/0')
  await click(tasks)
  expect(router.currentRoute.value.path).toBe('/main/custom')
})
