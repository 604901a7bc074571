import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { createTestCache } from '#im/cache/testing/testCache'
import { recordChanged } from '../../recordSignals'
import { useCommonStore } from '../../store/common'
import { connectStore } from '../../store/index'
import FsAgentLabel from './FsAgentLabel.vue'
import FsDigestLabel from './FsDigestLabel.vue'
import FsRobotLabel from './FsRobotLabel.vue'
import QorGroupName from './QorGroupName.vue'

enableAutoUnmount(afterEach)

let world: ReturnType<typeof createTestCache>
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  world = createTestCache({ surroundings: { page: { changed: recordChanged, changedList: recordChanged } } })
  useCommonStore().update_language({
    机器人: 'Robot',
    智能体: '自动化助手',
    内部: 'Internal',
    小智: 'Zhi',
    重点客户: 'Key account',
  })
})

it.each([
  [{ type: 'group' }, 'Internal'],
  [{ type: 'isp' }, 'ISP'],
  [{ type: 'constructor' }, ''],
  [{ type: 'digitalAiAssistant', labelName: '小智' }, 'Zhi'],
  [{ type: 'group', groupLabelId: 7 }, 'Key account'],
  [{ type: 'group', groupLabelId: '8' }, ''],
])('labels %j', (props, text) => {
  const label = { id: '7', categoryCode: 'key', labelName: '重点客户' }
  world.cache.getDigestManager().groupLabels = { key: label }
  expect(mount(FsDigestLabel, { props }).text()).toBe(text)
})

it('cuts long labels of machines, and says nothing of ordinary groups', () => {
  expect(mount(FsRobotLabel, { props: { type: '' } }).text()).toBe('Robot')
  expect(mount(FsAgentLabel).text()).toBe('自动化...')
  expect(mount(FsAgentLabel, { props: { type: 'text' } }).text()).toBe('AI智能体')
  expect(
    mount(FsDigestLabel, { props: { type: 'dgroup' } })
      .find('span')
      .exists(),
  ).toBe(false)
})

it('calls a group without a name after five of its members', async () => {
  const { cache, pass } = world
  const members = ['1001', '2', '3', '4', '5', '6', '7'].map((id, joinDate) => ({
    id,
    name: `成员${id}`,
    joinDate,
  }))
  cache.getGroupManager().updateCache({ id: 'g1', name: '群聊', loadedInfo: true, members })
  const name = mount(QorGroupName, { props: { id: 'g1' } })
  expect(name.text()).toBe('群聊')
  await flushPromises()
  expect(name.text()).toBe('成员2,成员3,成员4,成员5,成员6')
  cache.getGroupManager().get('g1')!.removeMember('2')
  await pass(20)
  expect(name.text()).toBe('成员3,成员4,成员5,成员6,成员7')
})
