import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { enterEnvironment, jxEnv } from '../environment'
import { openContactsCard, openPage } from '../facade/host'
import { refreshLocation } from '../facade/location'
import DigestPage from '../screens/DigestPage.vue'
import RobotPage from '../screens/RobotPage.vue'
import { useMsgList } from '../store/messages'
import { useInput } from '../store/input'
import { useRobots } from '../store/robots'
import { cardSurroundings } from '../testing/fakeVpa'
import { fakeMobileClient, leaveMobileClient } from '../testing/fakeMobileClient'
import { mobileClient } from './client'
import { followMobileClient } from './events'
import { startInMobileClient } from './start'

enableAutoUnmount(afterEach)
afterEach(leaveMobileClient)
beforeEach(() => void vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => {})))

it('learns from the mobile client who asks, where and for what', async () => {
  const hosts = { multidata: { multidataUrl: { t1: 'https://east.firm.example' } } }
  fakeMobileClient(
    { hosts },
    {
      domain: 'https://firm.example/ombra-aip-vpa/apiregister',
      vltAccessToken: 'T',
      tenantid: 't1',
      userid: '1001',
      bizArgs: 'scene=robot_ai&groupId=g1&isAdmin=1&host=http://elsewhere.example&vltAccessToken=X',
    },
  )
  cardSurroundings()
  const begin = vi.fn()
  await startInMobileClient(begin)
  const [record, { platform }] = begin.mock.calls[0]!
  expect(platform).toBe('JX_APP')
  expect(record).toMatchObject({
    host: 'https://firm.example',
    vltAccessToken: 'T',
    settings: { userId: '1001', tenantId: 't1', serviceHosts: ['https://east.firm.example'] },
    scene: 'robot_ai',
    groupId: 'g1',
    isAdmin: 1,
  })
})

it('has the same text to correct in all its windows', () => {
  fakeMobileClient()
  cardSurroundings()
  const { api } = mobileClient()!
  const told = vi.fn((event: { name: string; extra?: unknown }) =>
    hear.get(event.name)?.({ value: event.extra }),
  )
  const hear = new Map<string, (event: object) => void>()
  Object.assign(api, {
    sendEvent: told,
    addEventListener: ({ name }: { name: string }, run: (event: object) => void) => hear.set(name, run),
  })
  followMobileClient(mobileClient()!)
  useInput().setState({ value: '请假两天', mode: 'keyboard' })
  expect(told.mock.calls).toEqual([
    [{ name: 'setInputValue', extra: { value: '请假两天', mode: 'keyboard' } }],
  ])
  hear.get('setInputValue')!({ value: { value: '请假三天' } })
  expect([useInput().value, told.mock.calls.length]).toEqual(['请假三天', 1])
})

it('lets one choose among the robots of a group that may be used, and manage them', async () => {
  const robot = (aiRobotId: string, enableFlag = 1) => ({ aiRobotId, name: aiRobotId, enableFlag })
  const lists = [[robot('写作'), robot('翻译'), robot('旧的', 0)], [robot('翻译')], undefined]
  const reply = (list: number) => ({ data: { robotList: lists[list] } })
  const answers: Record<string, unknown> = { 'robot_ai/robot-list': reply(0) }
  const { asked } = fakeMobileClient(answers)
  enterEnvironment({ scene: 'robot_ai', groupId: 'g1', isAdmin: 1, language: 'zh_CN' }, 'JX_APP')
  const page = mount(RobotPage, { global: cardSurroundings().global, attachTo: document.body })
  await flushPromises()
  expect(asked.mock.calls[0]![0]).toEqual({ action: 'robot_ai/robot-list', data: { groupId: 'g1' } })

  const choose = async (text: string) => {
    await page.get('header .title').trigger('click')
    await page
      .findAll('.row')
      .find(row => row.text().includes(text))!
      .trigger('click')
    await flushPromises()
    expect(page.find('.row').exists()).toBe(false)
    return useRobots().curRobot.name
  }
  expect([await choose('翻译'), await choose('旧的')]).toEqual(['翻译', '翻译'])
  expect(document.body.textContent).toContain('该机器人已从群机器人管理节点关闭，无法使用')

  await choose('写作')
  answers['robot_ai/manage-robot'] = reply(1)
  expect(await choose('管理AI机器人')).toBe('翻译')
  answers['robot_ai/manage-robot'] = reply(2)
  await choose('管理AI机器人')
  expect(page.text()).toContain('您尚未在当前群添加机器人')
})

it('sums up what the mobile client hands over, and keeps it for the day when it is closed', async () => {
  const scene = 'tolva_app_digest_ai_batch'
  const data = { rosters: {}, groupMessages: {}, msgGroupInfo: { id: '2', name: '单聊', chatList: [] } }
  const { asked } = fakeMobileClient({ [`${scene}/unread`]: { type: `${scene}/unread`, data } })
  const open = async () => {
    enterEnvironment({ scene, id: '2', vltAccessToken: 'T', language: 'zh_CN' }, 'JX_APP')
    const page = mount(DigestPage, { global: cardSurroundings().global })
    await vi.waitFor(() => expect(page.text()).toContain('您当前没有未读消息哦'))
    return page
  }
  const page = await open()
  expect(page.text()).toContain('单聊分组下未读会话消息生成摘要')
  const { length } = useMsgList().list
  await page.get('[aria-label=close]').trigger('click')
  await vi.waitFor(() => expect(asked.mock.lastCall![0].action).toBe('close_vqwebmodule'))
  // nothing changes in sight
  expect(jxEnv).toEqual({ scene, language: 'zh_CN', platform: 'JX_APP' })
  page.unmount()

  await open()
  await flushPromises()
  expect(useMsgList().list).toHaveLength(length)
})

it('says so when the mobile client has nothing to sum up', async () => {
  fakeMobileClient()
  enterEnvironment({ scene: 'tolva_app_digest_ai', id: '2', language: 'zh_CN' }, 'JX_APP')
  const page = mount(DigestPage, { global: cardSurroundings().global })
  await vi.waitFor(() => expect(page.text()).toContain('请求出错'))
})

it('shows people by the id that the mobile client knows them by', () => {
  const { asked, bridge } = fakeMobileClient({ convertMemberIDs: ['2001'] })
  openContactsCard({ vltUserId: 'u2001' })
  expect(bridge.mock.calls[0]!.slice(0, 2)).toEqual(['convertMemberIDs', { type: '1', idArray: ['u2001'] }])
  expect(asked.mock.calls[0]![0]).toEqual({ action: 'robot_contacts_card', data: { memberId: '2001' } })
})

it('has the mobile client open pages, and nothing that would run there', () => {
  const { bridge } = fakeMobileClient()
  enterEnvironment({ scene: 'robot_ai' }, 'JX_APP')
  const links = ['javascript:alert(1)', 'file:///etc/passwd', 'drumlet://x', 'https://a.example/x']
  for (const url of links) openPage({ url })
  expect(bridge.mock.calls.map(([, data]) => data)).toEqual([{ url: links[3], hideNavBar: false }])
})

it('asks once for the place of a user who refuses to tell it', async () => {
  vi.useFakeTimers()
  fakeMobileClient()
  const requestPermission = vi.fn((_asked: object, tell: () => void) => tell())
  Object.assign(mobileClient()!.api, { requestPermission })
  await expect(refreshLocation()).rejects.toThrow('location')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(requestPermission).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
