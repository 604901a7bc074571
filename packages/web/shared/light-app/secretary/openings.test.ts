import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import type { LaunchOptions } from '#common/actions/webApps'
import { appConfig } from '#common/appConfig'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import { ServiceError } from '#http'
import { openings } from './openings'

const { getServiceInfo } = vi.hoisted(() => ({ getServiceInfo: vi.fn() }))
vi.mock('#http/callbacks/applications', () => ({ getServiceInfo }))

const opened: [name: string, options: unknown][] = []
const note = (name: string) => async () => (options: unknown) => void opened.push([name, options])

beforeEach(() => {
  setActivePinia(createPinia())
  opened.length = 0
  getServiceInfo.mockReset()
  appConfig.dovHost = 'https://portal.example'
  for (const name of [
    'openLink',
    'launchApp',
    'openMeetingChooser',
    'openSchedulePage',
    'startVideoMeeting',
  ] as const) {
    pageActions[name].ownedBy(note(name))
  }
  const userInfo = { member_id: '1001', tenant_id: 'home', qz_id: '7', token: 't' }
  vuexBridge.connect({
    ...emptyStore,
    userInfo,
    navMenu: { tenantMenuList: [{ serviceCode: 'XTRICHENG000000000' }] } as never,
  })
})

const run = async (name: keyof typeof openings, data = {}) => {
  openings[name](data)
  await flushPromises()
  return opened
}

it.each([
  ['openApp', { service_code: 'XTSHIPINHY00000000' }, 'openMeetingChooser', { from: 'copilot' }],
  ['openApp', { service_code: 'XTTOUPING001' }, 'startVideoMeeting', { inviteType: 2 }],
  ['openApp', { url: '${domain.url}/a' }, 'openLink', { url: 'https://portal.example/a', use: undefined }],
  [
    'openApp',
    { url: 'https://a.example/?b=${domain.url}', pcOpenType: 2 },
    'openLink',
    { use: 'internalBrowser', url: 'https://a.example/?b=${domain.url}' },
  ],
  [
    'openApproval',
    {},
    'openLink',
    { partition: 'persist:home', url: expect.stringMatching(/^https:\/\/portal.example\/sorrel-ec-iform/) },
  ],
  ['openSchedule', { sid: 5 }, 'openSchedulePage', { type: 'detail', id: 5 }],
  [
    'openSchedule',
    { sid: 5, pcOpenType: 1 },
    'openLink',
    { url: expect.stringContaining('type=showScheduleDetail&id=5') },
  ],
] as const)('%s %j opens by %s', async (name, data, action, options) => {
  expect(await run(name, data)).toEqual([[action, expect.objectContaining(options)]])
  expect(getServiceInfo).not.toHaveBeenCalled()
})

it('opens beside the chat what asks for that, and says when an application is not there', async () => {
  const beside = vi.fn()
  $eventbus.$on('openRightWebview', beside)
  await run('openApp', { url: 'https://a.example/', pcOpenType: '3' })
  expect([beside.mock.calls, opened]).toEqual([[[{ url: 'https://a.example/' }]], []])
  getServiceInfo.mockResolvedValueOnce(new ServiceError({ code: 5, message: '' }))
  await run('openApp', { service_code: 'gone' })
  expect([opened, document.body.textContent]).toEqual([[], expect.stringContaining('暂不支持该功能')])
  getServiceInfo.mockResolvedValue({ id: 'x', pcUrl: 'https://a.example/app', pcOpenType: 1 })
  await run('openApp', { service_code: 'there' })
  expect(opened).toEqual([
    ['launchApp', expect.objectContaining({ url: 'https://a.example/app', appId: 'x', spaceId: '7' })],
  ])
  const { onSideBarOpen } = opened[0]![1] as LaunchOptions
  onSideBarOpen!('https://a.example/app')
  await flushPromises()
  expect(beside).toHaveBeenLastCalledWith({ url: 'https://a.example/app' })
})
