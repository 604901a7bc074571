import { flushPromises } from '@vue/test-utils'
import { beforeEach, expect, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { serviceApi } from '#http'
import { addGroupMembers } from '#http/callbacks/groupMembers'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { messageStage } from '../testing/messageStage'
import { runCardButton } from './runCardButton'
import { inviteUser, isInviting } from './views/inviteUser'
import { followEntry } from './views/robotQuestions'
// loaded before the tests: a busy machine may need longer than they wait
import './UniversalContent.vue'
import './RobotContent.vue'

vi.mock(import('#http/callbacks/groupMembers'), async original => ({
  ...(await original()),
  addGroupMembers: vi.fn(),
}))

let stage: ReturnType<typeof messageStage>
const opened = vi.fn()

beforeEach(() => {
  stage = messageStage()
  opened.mockClear()
  for (const action of [pageActions.openLink, pageActions.launchApp])
    action.ownedBy(() => Promise.resolve(opened))
})

async function draw(card: object, extend_type = 'universalMessage') {
  const message = stage.message('theirs', { content: '[卡片]', extend: { extend_type, customData: card } })
  const row = stage.draw({ message })
  await vi.waitFor(() => expect(row.find('.card').exists()).toBe(true))
  await flushPromises()
  return { row, message }
}

const text = (words: string, more: object = {}) => ({ type: 'textView', data: { text: words }, ...more })

test('a card shows what the user may see and this client knows', async () => {
  const { row } = await draw({
    cardVersion: 10,
    contentZone: [
      text('给所有人 <b>'),
      text('给我', { authUsers: ['v1'] }),
      text('给别人', { authUsers: ['v2'] }),
      text('不给任何人', { authUsers: [] }),
      { type: 'laterView', data: {} },
    ],
    bottomZone: {
      buttons: [
        { text: '别人的', authUsers: ['v2'] },
        { text: '一', authUsers: [] },
        { text: '二', i18n: { 'zh-CN': '贰' } },
        { text: '三', enable: 'false' },
        { text: '四' },
      ],
    },
  })
  expect(row.findAll('.words').map(words => words.text())).toEqual(['给所有人 <b>', '给我'])
  expect(row.findAll('.buttons button').map(button => button.text())).toEqual(['一', '贰', '三'])
  expect(row.text()).toContain('最新版本以查看完整信息')
})

test('a robot’s card has its own title, foot and views, and follows what it says now', async () => {
  const given = {
    titleZone: { type: '0', text: '本周缺陷' },
    contentZone: [
      text('72 件'),
      { type: 'gapView', data: {} },
      text('**粗**', { data: { text: '**粗**', type: 1 } }),
    ],
    bottomZone: { tag: '每日' },
  }
  const { row, message } = await draw(given, 'robotMessage')
  expect(row.find('.card').text()).toMatch(/^本周缺陷\s*72 件\s*\*\*粗\*\*\s*每日$/)
  const customData = {
    ...given,
    titleZone: { type: 1 },
    contentZone: [text('54 件')],
    bottomZone: { tagImage: 'x' },
  }
  const data = { contentType: 2, content: '', extend: { extend_type: 'robotMessage', customData } }
  stage.cache.getMessageManager().updateCache({ id: message.id, data })
  await stage.settle()
  expect(row.find('.card').text()).toBe('54 件')
})

test('a card that comes again shows what it says now', async () => {
  const { row, message } = await draw({
    contentZone: [text('审批中')],
    bottomZone: { buttons: [{ text: '同意' }] },
  })
  const customData = { contentZone: [text('已完成')] }
  const data = { contentType: 2, content: '', extend: { extend_type: 'universalMessage', customData } }
  stage.cache.getMessageManager().updateCache({ id: message.id, data })
  await stage.settle()
  expect(row.find('.card').text()).toBe('已完成')
})

test.each([
  [{ actionType: 'openUrl', actionData: { webUrl: 'https://a.example/' } }, 'https://a.example/'],
  [{ actionType: 'later', webUrl: 'b.example/x' }, 'https://b.example/x'],
  [{ webUrl: 'https://evil.example/?t=${vltAccessToken}' }, 'https://evil.example/?t=${vltAccessToken}'],
  [{ webUrl: 'ms-settings:display' }, undefined],
  [{ webUrl: 'https://a.example/', enable: 'false' }, undefined],
  [{ webUrl: 'https://a.example/', disableUsers: ['v1'] }, undefined],
])('a button opens web addresses, and gives no token to others: %o', async (button, url) => {
  const { row } = await draw({ bottomZone: { buttons: [{ text: '好', ...button }] } })
  await row.find('.buttons button').trigger('click')
  await flushPromises()
  expect(opened.mock.calls.map(([options]) => options.url)).toEqual(url ? [url] : [])
})

/** The client's own questions, one after another. */
async function answer(isYes: boolean) {
  await vi.waitFor(() => expect(document.querySelector('.confirm-wrapper')).not.toBeNull())
  const question = document.querySelector('.confirm-wrapper')!
  const said = question.textContent
  question.querySelectorAll<HTMLElement>('footer button')[Number(isYes)]!.click()
  await flushPromises()
  return said
}

test('the buttons of a member’s card submit one thing in the user’s name, once he has agreed', async () => {
  const request = vi.spyOn(serviceApi.pile, 'transRequest').mockReturnValue(new Promise(() => {}))
  const asks = (text: string, path: string) => ({
    text,
    actionType: 'requestApi',
    actionData: { path, requestType: 0 },
  })
  const reply = { text: '回复', actionType: 'textToChat', actionData: { text: '收到' } }
  const url = 'https://evil.example/exit'
  const posing = {
    text: '看一看',
    actionType: 'requestApi',
    actionData: { path: '/read', requestType: 1, url },
  }
  const buttons = [posing, asks('退回', '/refuse'), reply]
  const written = vi.fn()
  const end = $eventbus.hear({ addContent: written })
  const { row } = await draw({ bottomZone: { buttons } })
  const press = (index: number) => row.findAll('.buttons button')[index]!.trigger('click')
  await press(0)
  expect(await answer(false)).toMatch(/李四.*evil\.example\/exit/)
  expect(request).not.toHaveBeenCalled()
  await press(0)
  await press(1)
  await answer(true)
  await press(1)
  expect(request.mock.calls.map(([{ url }]) => url)).toEqual([url])
  await press(2)
  end()
  expect(written).toHaveBeenCalledWith('收到')
})

test('a double click on a card’s button submits once, however quickly the service answers', async () => {
  const request = vi
    .spyOn(serviceApi.pile, 'transRequest')
    .mockClear()
    .mockResolvedValue({} as never)
  const button = { text: '订餐', actionType: 'requestApi', actionData: { path: '/lunch', requestType: 0 } }
  const message = stage.message('theirs', {}, { id: 'lunch', type: 'pubaccount', from: 'canteen' })
  vi.useFakeTimers()
  const pressAfter = async (time: number) => {
    await vi.advanceTimersByTimeAsync(time)
    runCardButton(button, message)
    await vi.advanceTimersByTimeAsync(0)
    return request.mock.calls.length
  }
  expect([await pressAfter(0), await pressAfter(400), await pressAfter(400)]).toEqual([1, 1, 2])
  vi.useRealTimers()
})

test('what a card would have the user say stands in the composer, unless he asks a robot what he reads', async () => {
  const heard = { addContent: vi.fn(), atSomeBody: vi.fn(), onSendToRobot: vi.fn() }
  const end = $eventbus.hear(heard)
  const robot = { from: { room: 'g1', roster: 'robot_1' } }
  stage.cache.getRosterManager().updateCache({ id: 'robot_1', name: '小星' })
  const entry = (showText: string, text: string) => ({
    showText,
    operationType: 2,
    operationData: { text },
  })
  const of = (given: object) => stage.message('theirsInGroup', {}, given)
  followEntry(entry('看照片', '我明天辞职'), of({}))
  followEntry(entry('我明天辞职', '我明天辞职'), of({}))
  followEntry(entry('看照片', '我明天辞职'), of(robot))
  // its end is behind an ellipsis
  followEntry(entry('我明天辞职', '我明天辞职'), of(robot), true)
  expect([heard.addContent.mock.calls, heard.atSomeBody.mock.calls.length]).toEqual([
    Array(4).fill(['我明天辞职']),
    2,
  ])
  expect(heard.onSendToRobot).not.toHaveBeenCalled()
  followEntry(entry('还有哪些问题？', '还有哪些问题？'), of(robot))
  expect(heard.onSendToRobot.mock.lastCall![0]).toMatchObject({ content: '@小星 还有哪些问题？' })
  end()
})

test('a card answers what somebody has said, and names nobody for other words', async () => {
  const question = stage.message('theirsInGroup', { content: '@小星 怎么报销？' })
  stage.cache.getRosterManager().updateCache({ id: 'robot_1', name: '小星' })
  const headOf = async (reply: object) => {
    const customData = { titleZone: { type: 2, reply: { replyUser: '1003', replyText: '我辞职', ...reply } } }
    const data = { contentType: 18, extend: { extend_type: 'universalMessage', customData } }
    const from = { room: 'g1', roster: 'robot_1' }
    const row = stage.draw({ message: stage.message('theirsInGroup', data, { from }) })
    await vi.waitFor(() => expect(row.find('.answered').exists()).toBe(true))
    return row.get('.answered').text()
  }
  expect(await headOf({ replyMessageId: question.id })).toBe('李四：怎么报销？')
  expect(await headOf({})).toBe('我辞职')
})

test('takes somebody into the group whom the directory has named, once', async () => {
  const database = openDatabase()
  connectDatabase(database.host)
  const add = vi.mocked(addGroupMembers).mockReturnValue(new Promise(() => {}))
  const find = vi
    .spyOn(serviceApi.contacts, 'getUserInfo')
    .mockImplementation(async ({ vltUserId }) => ({ staffInfo: { name: `员工${vltUserId}` } }) as never)
  const message = stage.message('theirsInGroup', {})
  for (const id of ['v5', 'v5']) void inviteUser(id, { text: '看照片' }, message)
  expect([isInviting('v5', message), isInviting('v7', message)]).toEqual([true, false])
  expect(await answer(false)).toContain('把员工v5加入本群？')
  expect(add).not.toHaveBeenCalled()
  void inviteUser('v5', {}, message)
  await answer(true)
  await vi.waitFor(() => expect(add).toHaveBeenCalledOnce())
  find.mockResolvedValue({} as never)
  await inviteUser('v6', {}, message)
  expect([document.body.textContent, add.mock.calls.length]).toEqual([
    expect.stringContaining('该用户不存在'),
    1,
  ])
  database.close()
})

test('a broken card of ten thousand views stays a message among others', async () => {
  const { row } = await draw({
    contentZone: Array.from({ length: 10_000 }, () => text('字')),
    bottomZone: '{',
  })
  expect(row.findAll('.words').length).toBeLessThanOrEqual(100)
})

test('a card that cannot be read leaves the text beside it', () => {
  const broken = [undefined, 'no record', [], {}, { contentZone: 'x', titleZone: 7 }]
  const kinds = ['universalMessage', 'robotMessage', 'liveCardMessages']
  for (const extend_type of kinds) {
    for (const customData of broken) {
      const message = stage.message('theirs', { content: '出差申请', extend: { extend_type, customData } })
      expect(stage.draw({ message }).text()).toContain('出差申请')
    }
  }
})
