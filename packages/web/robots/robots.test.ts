/*
 * Tests the detail view of a group robot against faked service calls: loading and retrying, what
 * managers and others see, a new address, and removal. Several cases have the service refuse
 * although the change was made, which the view must find out by asking again.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ServiceError } from '#http'
import { KWIMCache } from '#im/cache'
import { messageStage } from '#web/message/testing/messageStage'
import RobotDetail from './RobotDetail.vue'

/**
 * Vitest moves `vi.mock` above the imports, so the fakes have to be hoisted too or they would not
 * exist yet when the factory runs.
 */
const service = vi.hoisted(() => ({
  detailGroupRobot: vi.fn(),
  removeGroupRobot: vi.fn(),
  resetGroupRobot: vi.fn(),
}))
vi.mock('#http/callbacks/groupRobots', () => service)
const getGroupDigital = vi.hoisted(() => vi.fn())
// Unlike the module above, which the three fakes replace whole, this one keeps its other exports.
vi.mock(import('#http/callbacks/groupTools'), async original => ({ ...(await original()), getGroupDigital }))

enableAutoUnmount(afterEach)
// `void` keeps the hook from returning anything; Vitest would call a returned function as cleanup.
beforeEach(() => void messageStage())

const refusal = new ServiceError({ code: 'x', message: '繁忙' })
const robot = {
  id: '3',
  name: '质检',
  robotExplain: '报数字',
  accessToken: 'https://a.com/hook',
  enableFlag: 0,
}

async function open(mayManage: boolean) {
  // Replaces the method on the cached group itself, which is the object the view asks; the group
  // "g1" must therefore be in the cache by now.
  vi.spyOn(KWIMCache.getGroupManager().get('g1')!, 'mayManageRobots').mockReturnValue(mayManage)
  const view = mount(RobotDetail, { props: { groupId: 'g1', iD: '3' } })
  await flushPromises()
  const press = async (label: string) => {
    await view
      .findAll('button')
      .find(button => button.text() === label)!
      .trigger('click')
    // The confirmation is looked for in the whole document. For buttons that ask nothing there is
    // none, and this click is skipped.
    const answers = [...document.querySelectorAll('button')]
    answers.find(({ textContent }) => textContent?.trim() === '确定')?.click()
    await flushPromises()
  }
  return { view, press }
}

it('says so when a robot cannot be loaded, and tries again', async () => {
  // Only the first request fails, so the retry gets the robot.
  service.detailGroupRobot.mockResolvedValueOnce(refusal).mockResolvedValue(robot)
  const { view, press } = await open(false)
  expect(view.text()).toContain('加载失败')
  await press('重新加载')
  expect(view.text()).toContain('报数字')
  // who posts through the address posts as the robot
  expect(view.text()).not.toMatch(/https:|移除/)
  // Comes from `enableFlag: 0` in the robot above.
  expect(view.text()).toContain('无法使用')
})

it('gives a robot a new address, and takes it out of the group', async () => {
  service.detailGroupRobot.mockResolvedValue(robot)
  // The first reset is refused and the details still give the old address, so it counts as failed
  // and the address stays.
  service.resetGroupRobot.mockResolvedValueOnce(refusal).mockResolvedValue('https://a.com/new')
  service.removeGroupRobot.mockResolvedValue({})
  const { view, press } = await open(true)
  await press('重置')
  expect(view.get('.address').text()).toBe('https://a.com/hook')
  await press('重置')
  expect(view.get('.address').text()).toBe('https://a.com/new')
  // Refused again, but this time the details hold another address: the reset did work, and the
  // view has to take the new one over.
  service.resetGroupRobot.mockResolvedValueOnce(refusal)
  service.detailGroupRobot.mockResolvedValueOnce({ ...robot, accessToken: 'https://a.com/newest' })
  await press('重置')
  expect(view.get('.address').text()).toBe('https://a.com/newest')
  // Going back reports the resets as a single change, however many there were.
  await view.get('[aria-label="返回"]').trigger('click')
  await press('移除机器人')
  expect(view.emitted('changeView')?.map(([change]) => (change as { changed: unknown }).changed)).toEqual([
    'reset',
    'delete',
  ])
})

it('asks whether a robot is gone when the answer to its removal was lost', async () => {
  service.detailGroupRobot.mockResolvedValue(robot)
  service.removeGroupRobot.mockResolvedValue(refusal)
  // These ids are numbers while the robot's own is the string "3", so the view has to compare them
  // as text.
  const robots = (...ids: number[]) => ({ robotInfoVO: { addedRobotInfoList: ids.map(id => ({ id })) } })
  // The first removal cannot read the list and the second still finds robot 3 in it; neither may
  // count as removed.
  getGroupDigital.mockResolvedValueOnce(refusal).mockResolvedValueOnce(robots(3, 4))
  const { view, press } = await open(true)
  await press('移除机器人')
  await press('移除机器人')
  expect(view.emitted('changeView')).toBeUndefined()
  // Only a list that could be read and lacks robot 3 proves the removal.
  getGroupDigital.mockResolvedValue(robots(4))
  await press('移除机器人')
  expect(view.emitted('changeView')).toMatchObject([[{ changed: 'delete' }]])
})
