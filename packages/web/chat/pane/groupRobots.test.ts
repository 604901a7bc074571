import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { shallowRef } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { fieldsOf } from '#common/json'
import * as callbacks from '#http/callbacks/groupTools'
import { createTestCache } from '#im/cache/testing/testCache'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, recordChanged, useUserStore } from '#web/base'
import { useGroupRobots } from './groupRobots'
import type { OpenChat } from './openChat'

vi.mock(import('#http/callbacks/groupTools'), async original => ({
  ...(await original()),
  getGroupDigital: vi.fn(),
}))

type Options = Parameters<typeof callbacks.getGroupDigital>[0]
/** Answers the newest question for a group. */
const answer = async (gid: string, names: string[]) => {
  const asked = vi.mocked(callbacks.getGroupDigital).mock.calls.map(([options]) => options as Options)
  const kinds = { 小星: { robotType: 3, replyFlag: 1 }, 纪要: { robotType: 3 }, 播报: { replyFlag: 1 } }
  const addedRobotInfoList = names.map(name => ({
    id: gid + name,
    name,
    robotUserId: `a-robot-${name}`,
    ...fieldsOf(fieldsOf(kinds)[name]),
  }))
  const reply = { digitalUserInfoList: null, robotInfoVO: { addedRobotInfoList } }
  asked.findLast(options => options.gid === gid)?.success?.(reply)
  await flushPromises()
}

let local: ReturnType<typeof openDatabase>
let robots: ReturnType<typeof useGroupRobots>
const chat = shallowRef<OpenChat>()
let stop: () => void

beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001' } })
  useUserStore().userSetting.aiEnhance = true
  vi.stubGlobal('requestIdleCallback', (run: () => void) => setTimeout(run))
  vi.stubGlobal('cancelIdleCallback', clearTimeout)
  local = openDatabase()
  const { cache } = createTestCache({
    DBManager: local.DBManager,
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  const members = [{ id: '1001', affiliation: 'admin' }]
  for (const id of ['group_7_51', 'group_7_52']) cache.getGroupManager().updateCache({ id, members })
  const pane = mount({ setup: () => ((robots = useGroupRobots(() => chat.value)), () => null) })
  stop = () => pane.unmount()
})
afterEach(() => {
  stop()
  chat.value = undefined
  local.close()
  vi.unstubAllGlobals()
})

async function open(id: string) {
  const { KWIMCache } = await import('#im/cache')
  chat.value = { id, type: 'groupchat', entity: KWIMCache.getGroupManager().get(id) } as OpenChat
  await vi.waitFor(() =>
    expect(callbacks.getGroupDigital).toHaveBeenCalledWith(expect.objectContaining({ gid: id.slice(-2) })),
  )
}
const names = ({ value }: { value: { name: string }[] }) => value.map(({ name }) => name)
const stored = () => local.rows('SELECT id FROM groupRobot ORDER BY id').map(row => fieldsOf(row).id)

it('offers robots for commands and for mentions, and to administrators the way to more', async () => {
  await open('group_7_51')
  await answer('51', ['小星', '纪要', '播报'])
  expect(names(robots.aiRobotList)).toEqual(['小星', '纪要', '添加 AI 机器人'])
  expect(names(robots.replyRobotList)).toEqual(['小星', '播报'])
  useUserStore().userSetting.aiEnhance = false
  expect(names(robots.aiRobotList)).toEqual([])
  expect(names(robots.replyRobotList)).toEqual(['小星', '播报'])
})

it('keeps each group its own robots, whenever the answers come, and shows the stored ones first', async () => {
  await open('group_7_51')
  await open('group_7_52')
  await answer('51', ['小星'])
  expect(names(robots.replyRobotList)).toEqual([])
  await answer('52', ['播报'])
  await vi.waitFor(() => expect(stored()).toEqual(['51小星', '52播报']))

  vi.mocked(callbacks.getGroupDigital).mockClear()
  await open('group_7_51')
  expect(names(robots.replyRobotList)).toEqual(['小星'])

  $eventbus.$emit('onRobotChange', 'group_7_52', 'a-robot-播报', false)
  await vi.waitFor(() => expect(stored()).toEqual(['51小星']))
  expect(names(robots.replyRobotList)).toEqual(['小星'])
  $eventbus.$emit('onRobotListChange', { groupId: 'group_7_51', list: [] })
  expect(names(robots.replyRobotList)).toEqual([])
  // asked for before that change
  await answer('51', ['小星'])
  expect(names(robots.replyRobotList)).toEqual([])

  const change = { groupId: 'group_7_51', list: [{ robotUserId: 'a-1', name: '早报', replyFlag: 1 }] }
  $eventbus.$emit('onRobotListChange', change)
  $eventbus.$emit('assistantListUpdate', { groupId: 'group_7_51' })
  const [older] = vi.mocked(callbacks.getGroupDigital).mock.lastCall!
  $eventbus.$emit('onRobotChange', 'group_7_51', 'a-1', false)
  older?.success?.({ digitalUserInfoList: null, robotInfoVO: { addedRobotInfoList: change.list } } as never)
  expect(names(robots.replyRobotList)).toEqual([])
})
