import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { ServiceError, serviceApi } from '#http'
import { useMainStore, useUserStore } from '#web/base'
import { mountComposer } from '../testing/mountComposer'

const part = (name: string, pcLink: string, more = {}) => ({
  commandInstruction: JSON.stringify({ zh_CN: name }),
  pcAppType: 0,
  pcLink,
  isSingleChat: 1,
  isShow: 1,
  ...more,
})
const commands = [
  {
    name: '{"zh_CN":"会话"}',
    instruction: [
      part('添加成员', 'drumlet://join'),
      part('搜索消息', 'drumlet://search'),
      part('群公告', 'drumlet://groupNotice', { isSingleChat: 0 }),
      part('旧指令', 'drumlet://join', { isShow: 0 }),
    ],
  },
  { name: '{"zh_CN":"新建任务"}', instruction: [part('建任务', 'drumlet://createTask')] },
  { name: '{"zh_CN":"只在群里"}', instruction: [part('公告', 'drumlet://groupNotice', { isSingleChat: 0 })] },
]
const robot = { id: '1', robotId: '1', robotUserId: 'a-robot-1', robotName: '小星', name: '小星' }

let composer: Awaited<ReturnType<typeof mountComposer>>
beforeEach(async () => {
  vi.spyOn(serviceApi.pile, 'getShortcut').mockResolvedValue(commands)
  composer = await mountComposer({ aiRobotList: [robot, { ...robot, id: '2', name: '值班', enableFlag: 0 }] })
  await flushPromises()
})
afterEach(() => {
  composer.view.unmount()
  vi.useRealTimers()
})

const shown = () => composer.view.findAll('.shortcut-box li .name').map(row => row.text())
const [backspace, enter, escape, left, right, down] = [8, 13, 27, 37, 39, 40] as const

it('offers what a conversation has, by a slash, a word or a command, and lets all else be typed', async () => {
  await composer.type('/')
  expect(shown()).toEqual(['会话', '新建任务'])
  await composer.press(right)
  expect(shown()).toEqual(['小星', '值班'])
  await composer.press(left)
  await composer.press(enter)
  expect(shown()).toEqual(['添加成员', '搜索消息'])
  await composer.press(left)
  expect(shown()).toEqual(['会话', '新建任务'])
  await composer.type('成员')
  expect(shown()).toEqual(['操作指令', '添加成员'])
  expect(await composer.press(backspace)).toBe(false)
  await composer.type('/usr/bin')
  expect(shown()).toEqual([])
  await composer.press(enter)
  expect(await composer.sent()).toMatchObject([{ content: '/成员/usr/bin' }])
})

it.each([
  ['user', () => $eventbus.$emit('win-focus')],
  ['connection', () => $eventbus.$emit('toggleBreakLine', false)],
])('offers commands that were out of reach as soon as the %s comes back', async (who, comeBack) => {
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: `of the ${who}` } })
  const busy = new ServiceError({ code: 'ERR_NETWORK', message: '网络异常' })
  vi.mocked(serviceApi.pile.getShortcut).mockResolvedValueOnce(busy)
  await composer.view.setProps({ aiRobotList: [] })
  await composer.open('1003')
  await flushPromises()
  const button = () => composer.view.find('[aria-label="快捷指令"]').exists()
  expect(button()).toBe(false)
  comeBack()
  await flushPromises()
  expect(button()).toBe(true)
})

it('runs the chosen command in its conversation, a little later, and leaves the text', async () => {
  const task = vi.fn()
  pageActions.messageToTask.ownedBy(async () => task)
  await composer.type('/')
  await composer.press(down)
  await composer.press(enter)
  expect([shown(), composer.text(), task.mock.calls.length]).toEqual([[], '/', 0])
  await vi.waitFor(() =>
    expect(task.mock.calls).toMatchObject([[{ messages: [], taskData: { fromType: 0 } }]]),
  )

  await composer.type('会话')
  await composer.type('/')
  await composer.press(enter)
  await vi.waitFor(() => expect(composer.view.emitted('openPanel')).toEqual([['showSettings']]))
  expect(useMainStore().shortcutCommand).toBe('drumlet://join')
})

it('asks robots that are on, also by their names', async () => {
  const opened = vi.fn()
  $eventbus.$on('openRobot', opened)
  await composer.type('/值')
  await composer.press(enter)
  expect(document.body.textContent).toContain('该机器人已从群机器人管理节点关闭，无法使用')
  expect(opened).not.toHaveBeenCalled()
  await composer.press(backspace)
  await composer.view.setProps({ aiRobotList: [robot] })
  await composer.press(escape)
  await composer.view.get('[aria-label="快捷指令"]').trigger('click')
  await composer.press(right)
  await composer.press(enter)
  expect(opened.mock.calls).toMatchObject([[{ robot: { name: '小星' }, sceneOfVpa: 'robot_ai' }]])
  $eventbus.$off('openRobot', opened)
})
