/*
 * Tests the robot manager as a user meets it: mounted into the document, worked by its buttons and
 * judged by the page's text and the events it sends. The service calls for listing and adding
 * robots are faked, while the group cache and the event bus are real, so a change in the cache can
 * trigger a reload. Most attention goes to answers that fail, come late or get lost. Two short
 * tests at the end cover the form for custom robots and the avatar check.
 */
import { type VueWrapper, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { ServiceError } from '#http'
import * as robots from '#http/callbacks/groupRobots'
import * as tools from '#http/callbacks/groupTools'
import { KWIMCache } from '#im/cache'
import { messageStage } from '#web/message/testing/messageStage'
import CustomRobot from './CustomRobot.vue'
import RobotManager from './RobotManager.vue'
import { refusalOf } from './avatar'

// Spreading the original keeps the module's other exports real; only the list request is faked.
vi.mock(import('#http/callbacks/groupTools'), async original => ({
  ...(await original()),
  getGroupDigital: vi.fn(),
}))
vi.mock(import('#http/callbacks/groupRobots'), async original => ({
  ...(await original()),
  addGroupRobot: vi.fn(),
  addCustomRobot: vi.fn(),
}))

vi.mock(import('./avatar'), async original => ({
  ...(await original()),
  // Spares the tests decoding and uploading a picture. `refusalOf` stays real, as the last test
  // needs it.
  uploadAvatar: async () => 'robot.png',
}))

const groupId = 'group_7_71'
/**
 * The name serves as every id too, so two robots of one name are the same robot unless a test
 * overrides `id`.
 */
const robot = (name: string, robotType = 3) => ({
  id: name,
  robotId: name,
  robotUserId: name,
  name,
  robotType,
})
/**
 * Holds for all list requests until it is set again; calling it in the middle of a test stands for
 * a change on the service's side.
 */
const answer = (added: object[], pool: object[] = []) =>
  vi.mocked(tools.getGroupDigital).mockResolvedValue({
    robotInfoVO: { addedRobotInfoList: added as never, canAddedRobotInfoList: pool as never },
  })
/**
 * Tests resolve with this instead of rejecting, because the code under test checks replies with
 * `isError`.
 */
const failure = new ServiceError({ code: 5, message: '忙' })

let manager: VueWrapper
const reported = vi.fn()
beforeEach(() => {
  messageStage()
  KWIMCache.getGroupManager().updateCache({ id: groupId, name: '项目' })
  $eventbus.$on('onRobotListChange', reported)
})
afterEach(() => {
  manager?.unmount()
  // The bus outlives each test, so the listener has to go, and the reset drops the calls it
  // counted.
  $eventbus.$off('onRobotListChange', reported)
  reported.mockReset()
})

async function open(aiFlag = false) {
  manager = mount(RobotManager, { attachTo: document.body, props: { groupId, aiFlag } })
  await flushPromises()
}
const press = async (text: string) => {
  // Searches the whole document, not just the wrapper. An `aria-label` goes before the button's
  // text and the first match wins; when none matches nothing is clicked, so the expectations that
  // follow have to notice.
  const buttons = [...document.querySelectorAll('button')]
  buttons
    .find(button => (button.getAttribute('aria-label') ?? button.textContent ?? '').includes(text))
    ?.click()
  await flushPromises()
}
const shown = () => document.body.textContent

it('reports the group’s robots when it closes, but nothing that it could not load', async () => {
  vi.mocked(tools.getGroupDigital).mockResolvedValue(failure)
  await open()
  await press('关闭')
  expect(reported).not.toHaveBeenCalled()

  answer([robot('小星')])
  await press('重新加载')
  vi.mocked(tools.getGroupDigital).mockResolvedValue(failure)
  // `useRobotLists` watches the group's robot count and loads again when it changes. That request
  // meets the failure, yet the list loaded before is still what gets reported.
  KWIMCache.getGroupManager().updateCache({ id: groupId, robotNum: 2, strong: true })
  await flushPromises()
  await press('关闭')
  expect(reported.mock.calls).toMatchObject([[{ groupId, list: [{ name: '小星' }] }]])
})

it('adds a robot that is found by its name, and knows of it at once', async () => {
  answer([], [robot('Meeting notes'), robot('播报', 1)])
  await open()
  await press('添加机器人')
  const field = document.querySelector<HTMLInputElement>('input')!
  // Upper case against "Meeting notes" shows that the search ignores case. Setting the value fires
  // no event by itself, hence the dispatch after it.
  field.value = 'NOTES'
  field.dispatchEvent(new Event('input'))
  await flushPromises()
  expect(shown()).not.toContain('播报')
  await press('Meeting notes')
  vi.mocked(robots.addGroupRobot).mockImplementation(async ({ success }) => {
    // The list changes before `success` is called, so a reload started by it already finds the new
    // robot.
    answer([robot('Meeting notes')])
    const groupDetail = { id: '1', name: 'Meeting notes', accessToken: 'https://hook' }
    success?.(groupDetail)
    return { groupDetail }
  })
  await press('添加机器人')
  expect(shown()).toContain('https://hook')
  await press('关闭')
  expect(reported.mock.calls).toMatchObject([[{ list: [{ name: 'Meeting notes' }] }]])
})

it('reports no list that is older than the robot just added', async () => {
  answer([], [robot('Meeting notes')])
  await open()
  await press('添加机器人')
  await press('Meeting notes')
  vi.mocked(robots.addGroupRobot).mockImplementation(async ({ success }) => {
    // The reload after adding never ends, so at closing the manager holds only a list from before
    // the robot.
    vi.mocked(tools.getGroupDigital).mockReturnValue(new Promise(() => {}))
    const groupDetail = { id: '1', name: 'Meeting notes' }
    success?.(groupDetail)
    return { groupDetail }
  })
  await press('添加机器人')
  const asked = vi.fn()
  // With no current list to report, closing asks listeners to fetch the group's list themselves.
  const stop = $eventbus.hear({ assistantListUpdate: asked })
  await press('关闭')
  stop()
  expect(reported).not.toHaveBeenCalled()
  expect(asked).toHaveBeenCalledWith({ groupId })
})

it('finds a robot that was added although the answer was lost, and no older one of its name', async () => {
  const notes = robot('Meeting notes')
  // A robot of the same name is in the group from the start, so the name alone cannot prove that
  // adding worked.
  answer([notes], [notes])
  await open()
  await press('添加机器人')
  await press('Meeting notes')
  vi.mocked(robots.addGroupRobot).mockImplementation(async ({ error }) => {
    error?.('网络异常')
    return failure
  })
  await press('添加机器人')
  expect(shown()).toContain('网络异常')
  expect(shown()).not.toContain('添加成功')
  // Now a second robot of that name, with another id, is in the group: the lost answer had hidden
  // a success.
  answer([notes, { ...notes, id: '2' }], [notes])
  const ask = vi.mocked(tools.getGroupDigital)
  // Takes the answer set just above, so both fakes below can return it; the empty `gid` has no
  // effect on a fake.
  const list = await ask({ gid: '' })
  // Every request but the first takes 5 ms. The first, faked below, changes the robot count while
  // it runs, so a second begins before it ends and makes its answer outdated. Success shows only
  // if the manager waits for the newer lists.
  ask.mockImplementation(() => new Promise(done => setTimeout(done, 5, list)))
  // the group tells of it as well, and the lists are asked for again
  ask.mockImplementationOnce(async () => {
    KWIMCache.getGroupManager().updateCache({ id: groupId, robotNum: 2, strong: true })
    KWIMCache.tellChanges()
    await flushPromises()
    return list
  })
  await press('添加机器人')
  // Polls, because `flushPromises` does not wait out the 5 ms timers.
  await vi.waitFor(() => expect(shown()).toContain('添加成功'))
})

it('has room for ten robots, whichever kind is shown', async () => {
  // The ten robots are all of type 1 and the only one left to add is of type 3, so the limit must
  // count both kinds together.
  answer(
    Array.from({ length: 10 }, (_, index) => robot(`${index}`, 1)),
    [robot('小星')],
  )
  await open(true)
  await press('添加 AI 机器人')
  expect(shown()).toContain('群内机器人数上限为10个，已达到上限')
  expect(shown()).not.toContain('全部 AI 机器人')
})

it('makes no robot without a name', async () => {
  const add = vi.mocked(robots.addCustomRobot).mockResolvedValue(undefined as never)
  const page = mount(CustomRobot, { props: { groupId, settle: vi.fn() } })
  await flushPromises()
  await page.get('textarea').setValue('每天提醒')
  // The blank name must send nothing and the padded one must arrive trimmed; the single recorded
  // call proves both.
  for (const name of ['  ', ' 小助手 ']) {
    await page.get('input.field').setValue(name)
    await page.get('footer button').trigger('click')
  }
  expect(add.mock.calls).toMatchObject([[{ name: '小助手', robotExplain: '每天提醒' }]])
  page.unmount()
})

test('an avatar is a small photo', () => {
  // `refusalOf` reads just these two fields, so the cast saves building files of half a megabyte.
  const file = (type: string, size: number) => ({ type, size }) as File
  expect(refusalOf(file('image/png', 512_000))).toBe('')
  expect(refusalOf(file('image/png', 512_001))).toBe('图片大小不超过500k')
  expect(refusalOf(file('image/svg+xml', 9))).toBe('格式仅支持png和jpg')
})
