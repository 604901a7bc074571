/*
 * Draws single message rows on a stage that is built anew before each test, then reads their text,
 * tools, menus and events. Most changes come as they do in the program: through the caches, a
 * rebuilt message or the event bus, with a wait for the row to redraw. Listeners put on the bus
 * are taken off by the test that added them, since the bus outlives it.
 */
import { enableAutoUnmount } from '@vue/test-utils'
import { ElTooltip } from 'element-plus'
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { serviceApi } from '#http'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { messageStage } from '../testing/messageStage'

// A row left mounted would go on reacting to the caches and bus events of later tests.
enableAutoUnmount(afterEach)

let stage: ReturnType<typeof messageStage>
beforeEach(() => {
  stage = messageStage()
})
afterEach(() => vi.restoreAllMocks())

const shown = (message: IMMessage) => stage.draw({ message }).get('.body').text()
/**
 * The content carries markup on purpose: the tests expect the tags to come out as plain text.
 */
const prompt = (customData: object) => ({
  content: '<b>欢迎</b>',
  extend: { extend_type: 'promptMessage', customData },
})

describe('draws', () => {
  // Each entry holds a name, the data that replaces parts of the message, and the exact text of
  // the body. Content type 256 appears twice: alone it is unknown, but together with a prompt's
  // extend data the prompt is still drawn.
  test.each([
    ['a text', { content: '你好' }, '你好'],
    [
      'no text of a newer client',
      { supply: { version: 3 } },
      '不支持查看此消息，试试升级最新版或使用移动端查看',
    ],
    [
      'no kind that it does not know',
      { contentType: 256 },
      '不支持查看此消息，试试升级最新版或使用移动端查看',
    ],
    ['no text that is a record', { content: { a: 1 } }, '不支持查看此消息，试试升级最新版或使用移动端查看'],
    ['who may read it', { visibles: ['1003'], supply: { visibleType: 1 } }, '该消息仅对王五可见'],
    [
      'a prompt',
      prompt({ prompt_type: 'AddIntelligentAssistant' }),
      '该群已升级为超级群，体验AI 超级群助理帮您高效工作',
    ],
    [
      'the words of another prompt as text, and whose they are',
      { ...prompt({}), contentType: 256 },
      '李四：<b>欢迎</b>',
    ],
    [
      'a prompt that names its writer as it is',
      { ...prompt({}), content: '李四修改了群名' },
      '李四修改了群名',
    ],
  ])('%s', (_, data, text) => expect(shown(stage.message('theirs', data))).toBe(text))

  it('whose the grey line of a group’s own robot is', () => {
    KWIMCache.getRosterManager().updateCache({ id: 'robot7', name: '小机' })
    // In a group the sender is given by two ids, the room and the member; here the member is the
    // robot.
    const from = { room: 'g1', roster: 'robot7' }
    expect(shown(stage.message('theirsInGroup', prompt({}), { from }))).toBe('小机：<b>欢迎</b>')
  })

  it('nothing at all of placeholders and hidden messages', () => {
    // Both ask for the time line as well, so the check also proves that no lone time is left
    // standing. The expected comment node is what Vue leaves for a v-if that is false.
    const placeholder = stage.message('theirs', { contentType: 19 }, { showInterval: true })
    const hidden = stage.message('theirs', { visibles: ['1003'] }, { showInterval: true })
    for (const message of [placeholder, hidden]) expect(stage.draw({ message }).html()).toBe('<!--v-if-->')
  })

  it('who took a message back, and offers to write it again', async () => {
    const revoked = (who: Parameters<typeof stage.message>[0], revoker: string) => {
      const message = stage.message(who)
      // The message is changed in place, as a real revocation would find it, before the row is
      // drawn.
      message.build({
        data: { contentType: 13, content: '' },
        revoker: KWIMCache.getRosterManager().get(revoker),
      })
      return shown(message)
    }
    // The wording depends on who revoked and whose message it was. The offer to write it again
    // goes with the user's own message, and a group message of somebody else that the user took
    // back names the group's owner.
    expect(revoked('theirs', '1002')).toBe('李四撤回了一条消息')
    expect(revoked('mine', '1001')).toBe('你撤回了一条消息 重新编辑')
    expect(revoked('theirsInGroup', '1001')).toBe('群主撤回了一条消息')
  })
})

it('follows the message: sent, failed, read, taken back', async () => {
  const message = stage.message('mine', {}, { sendState: 'sendStart', sessionVersion: 0, temped: true })
  // The same row is kept to the end, so each later check proves that it redraws by itself.
  const row = stage.draw({ message })
  expect(row.find('[role=status]').exists()).toBe(true)

  KWIMCache.getMessageManager().updateCache({ id: message.id, sendState: 'sendError' })
  await stage.settle()
  // After sendError the retry goes through operateMessage and not through an upload. The mock
  // keeps the message from really being sent.
  const again = vi.spyOn(KWIMCache.getMessageManager(), 'operateMessage').mockReturnValue()
  await row.get('[aria-label=重新发送]').trigger('click')
  expect(again.mock.calls).toEqual([[message.id]])

  for (const [sendState, text] of [
    ['unreaded', '未读'],
    ['readed', '已读'],
  ] as const) {
    KWIMCache.getMessageManager().updateCache({ id: message.id, sendState })
    await stage.settle()
    expect(row.text()).toContain(text)
  }
  message.build({ revoker: KWIMCache.getRosterManager().get('1001'), data: { contentType: 13, content: '' } })
  await stage.settle()
  expect(row.text()).toContain('你撤回了一条消息')
})

it('uploads a failed picture again, with the spinner at once, and goes with it when it has left', async () => {
  const retry = vi.fn()
  // The handler is supplied by an async function, so it is reached a little after the click. The
  // state is checked first, since it has to be uploadStart without that wait.
  pageActions.retryImageUpload.ownedBy(async () => retry)
  const message = stage.message(
    'mine',
    { contentType: 8, content: { path: 'data:image/png;base64,' } },
    { sessionVersion: 0, temped: true, sendState: 'uploadError', errorMessage: '太大' },
  )
  const row = stage.draw({ message })
  expect(row.getComponent(ElTooltip).props('content')).toBe('太大')
  await row.get('[aria-label=重新发送]').trigger('click')
  expect(message.sendState).toBe('uploadStart')
  await vi.waitFor(() => expect(retry).toHaveBeenCalledWith(message.id))

  const latest = vi.fn()
  $eventbus.$on('goToLatestMessage', latest)
  const { id, dateline } = message
  // This failure leaves the dateline as it was, so the row stays where it is and no jump follows.
  // It also uses up the first retry's watcher, which fires once; the second click sets a new one.
  KWIMCache.getMessageManager().updateCache({ id, sendState: 'uploadError' })
  await stage.settle()
  await row.get('[aria-label=重新发送]').trigger('click')
  expect(latest).not.toHaveBeenCalled()
  // Now the dateline has moved, which means the message went to the end of its chat, and the user
  // is taken along.
  KWIMCache.getMessageManager().updateCache({ id, sendState: 'sendStart', dateline: dateline + 1 })
  await stage.settle()
  expect(latest.mock.calls).toEqual([[message.opposite?.id]])
  $eventbus.$off('goToLatestMessage', latest)
})

it('counts who has not read a mention', async () => {
  Object.assign(stage.group, { numberOfMembers: 10, robotNum: 1 })
  const records = vi.fn()
  $eventbus.$on('showRecordHandler', records)
  const state = (readStatus: object) => {
    const row = stage.draw({ message: stage.message('mineInGroup', {}, { readStatus }) })
    return row.find('.state')
  }
  // the service counts the sender, too
  const open = state({ statRead: 1, readCount: 4 })
  expect(open.text()).toBe('5人未读')
  await open.trigger('click')
  expect(records.mock.calls[0]?.[1]).toBe('atMsg')
  // Three mentioned and three read leaves 0, which reads as everybody. One mentioned and three
  // read would give -2, and a count below zero shows nothing.
  expect(state({ statRead: 2, occupantCount: 3, readCount: 3 }).text()).toBe('全部已读')
  expect(state({ statRead: 2, occupantCount: 1, readCount: 3 }).exists()).toBe(false)
  // Without the size of the group there is no count to work out, so the state is left away and not
  // shown as read.
  Object.assign(stage.group, { numberOfMembers: 0 })
  expect(state({ statRead: 1, readCount: 4 }).exists()).toBe(false)
  $eventbus.$off('showRecordHandler', records)
})

it('names whom the user has urged', () => {
  const mark = (unreadList: string[], readList: string[]) => {
    const urgentInfo = { dingType: 'ding', unreadList, readList }
    return stage
      .draw({ message: stage.message('mine', {}, { urgentInfo }) })
      .get('.urged')
      .text()
  }
  KWIMCache.getRosterManager().updateCache({ id: '9', name: '<b>阿九</b>', strong: true })
  // Two people are listed by name, here the one who has read it first.
  expect(mark(['1002'], ['9'])).toBe('加急给 <b>阿九</b>、李四')
  // Three people are given as a number: one unread and two read make 3, with the 1 named
  // separately.
  expect(mark(['1002'], ['2', '3'])).toBe('加急给3人，1人未读')
  expect(mark([], ['1', '2', '3'])).toBe('加急给3人，全部已读')
})

describe('in a group', () => {
  it('says who wrote it, and how that member is', () => {
    const sender = KWIMCache.getRosterManager().get('1002')!
    Object.assign(sender, { isFollow: true, workStatus: { description: '开会中' } })
    const message = stage.message('theirsInGroup')
    expect(stage.draw({ message }).get('.sender').text()).toMatch(/^李四 ?特别关注 ?开会中$/)
    // With a nickname the work status gives way, though the sender still has one. In a history
    // record the follow mark goes, too.
    expect(stage.draw({ message, nickName: '小李' }).get('.sender').text()).toMatch(/^李四_小李 ?特别关注$/)
    expect(stage.draw({ message, type: 'historyRecord' }).get('.sender').text()).toBe('李四')
    expect(
      stage
        .draw({ message: stage.message('theirs') })
        .find('.sender')
        .exists(),
    ).toBe(false)
  })

  it('names who wrote it also when the name comes later', async () => {
    const from = { room: 'g1', roster: '1009' }
    // The roster does not know 1009 yet when the row is drawn; the name has to arrive through the
    // cache alone.
    const row = stage.draw({ message: stage.message('theirsInGroup', {}, { from }) })
    KWIMCache.getRosterManager().updateCache({ id: '1009', name: '周九' })
    await stage.settle()
    expect(row.get('.sender').text()).toBe('周九')
  })

  it('offers to mention the sender, unless the user may not speak', async () => {
    const mentioned = vi.fn()
    $eventbus.$on('atSomeBody', mentioned)
    const face = stage.draw({ message: stage.message('theirsInGroup'), nickName: '小李' }).get('.face')
    await face.trigger('contextmenu')
    // The menu waits for the shell's answer about the window's focus, so it cannot be there right
    // after the event.
    await vi.waitFor(() => expect(stage.menu()).toEqual(['@李四_小李']))
    document.querySelector<HTMLElement>('#contextMenuId button')?.click()
    expect(mentioned.mock.calls[0]).toMatchObject([{ id: '1002' }, '小李'])

    // The ban is set on the group, not on the sender, and stops the menu before the shell is
    // asked.
    stage.group.isBanned = true
    await face.trigger('contextmenu')
    await stage.settle()
    expect(stage.menu()).toEqual([])
    $eventbus.$off('atSomeBody', mentioned)
  })

  it('offers to join a relay while it is open', () => {
    const relay = (effectiveTime: number) => {
      // The start comes from the cache's own clock. A time of 1000 ends the relay after now, and
      // -1000 puts its end in the past.
      const createTs = KWIMCache.clock.now()
      const customData = JSON.stringify({ isSolitaire: true, createTs, effectiveTime })
      return shown(stage.message('theirsInGroup', { extend: { customData } }))
    }
    expect([relay(1000).includes('参与接龙'), relay(-1000).includes('参与接龙')]).toEqual([true, false])
  })
})

it('recommends somebody under the name that the directory knows', async () => {
  // The card itself says 李总, while 1003 is 王五 in the directory, so the two sources can be told
  // apart.
  const extend = { extend_type: 'cardMessage', from_id: '1003', content: '李总', title: '李总' }
  const row = stage.draw({ message: stage.message('theirs', { extend }) })
  await vi.waitFor(() => expect(row.find('strong').text()).toBe('王五'))
})

it('tells the time above it from today, also when the day has changed', async () => {
  // Only Date is faked; the real timers go on, so waiting for a redraw still works. Months count
  // from zero, which makes this 14 May.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 14, 23) })
  const message = stage.message('theirs', {}, { showInterval: true, dateline: Date.now() })
  const row = stage.draw({ message })
  expect(row.get('time').text()).toBe('23:00')
  vi.setSystemTime(new Date(2026, 4, 15, 9))
  // Moving the clock changes nothing that Vue tracks, so the row has to be told to work out its
  // time again.
  $eventbus.$emit('onUpdateFormateTime')
  await stage.settle()
  expect(row.get('time').text()).toBe('昨天 23:00')
  vi.useRealTimers()
})

it('is ticked with a click anywhere, if it can be sent on', async () => {
  const text = stage.message('theirs')
  const record = stage.message('theirs', { contentType: 15, content: '张三:你好' })
  for (const [message, toggled] of [
    [text, [[text.id]]],
    [record, undefined],
  ] as const) {
    const row = stage.draw({ message, isMoreOpr: true, selectedMsgIds: [text.id] })
    expect(row.attributes('data-drag-selectable')).toBe(String(Boolean(toggled)))
    expect(row.get<HTMLInputElement>('input').element.checked).toBe(message === text)
    await row.get('.more-opr-mask').trigger('click')
    expect(row.emitted('toggleMsgSelect')).toEqual(toggled)
  }
})

it('shows what is done most beside the bubble, and the rest in a menu', async () => {
  const row = stage.draw({ message: stage.message('theirs') })
  const body = row.get('.row')
  const tools = () => row.findAll('.tool').map(tool => tool.attributes('aria-label'))
  // it may only be scrolling by
  await body.trigger('mouseenter')
  expect(tools()).toEqual([])
  await vi.waitFor(() => expect(tools()).toEqual(['回复', '转发', '更多']))
  await row.get('[aria-label=更多]').trigger('click')
  await vi.waitFor(() => expect(stage.menu()[0]).toBe('收藏'))
  // What stands in the bar is left out of the menu, so 回复 is not offered twice.
  expect(stage.menu()).not.toContain('回复')
  // While the menu is open the tools stay, although the pointer has left; they go when closeMenu
  // arrives.
  await body.trigger('mouseleave')
  expect(tools()).toHaveLength(3)
  $eventbus.$emit('closeMenu')
  await stage.settle()
  expect(tools()).toEqual([])

  const own = stage.draw({ message: stage.message('theirs'), narrow: true })
  await own.get('.row').trigger('mousemove')
  expect(own.findAll('.tool')).toHaveLength(0)
})

it('offers to answer a message as soon as it has been sent, and with the keyboard, too', async () => {
  const message = stage.message('mine', {}, { sendState: 'sendStart', sessionVersion: 0, temped: true })
  const row = stage.draw({ message }).get('.row')
  const hasTools = () => row.find('.tool').exists()
  await row.trigger('mousemove')
  // An unsent message offers no tools, but the row remembers the pointer: once sent, they appear
  // without another move.
  expect(hasTools()).toBe(false)
  KWIMCache.getMessageManager().updateCache({ id: message.id, sendState: 'unreaded', sessionVersion: 9 })
  await stage.settle()
  expect(hasTools()).toBe(true)
  await row.trigger('mouseleave')
  expect(hasTools()).toBe(false)

  const element = row.element as HTMLElement
  // The row's own selector check is made to succeed, whatever it asks, so that the focus counts
  // here as one that shows the tools.
  vi.spyOn(element, 'matches').mockReturnValue(true)
  await row.trigger('focusin')
  expect(hasTools()).toBe(true)
  // The focus goes to an element outside the row, which is what hides the tools again.
  await row.trigger('focusout', { relatedTarget: document.body })
  expect(hasTools()).toBe(false)
})

it('opens the chat with the assistant that answers for the user, if there may be one', async () => {
  const goTo = vi.fn()
  $eventbus.$on('goToMessage', goTo)
  const ask = vi.spyOn(serviceApi.pile, 'secretaryIsAllowed')
  const data = prompt({ prompt_type: 'openDigitalAvatar' })
  const offer = stage.draw({ message: stage.message('theirs', data) }).get('button')

  ask.mockResolvedValueOnce({ allowed: false, reason: '未开通' })
  // Both clicks come without a wait between them, so the second finds the first still asking and
  // returns. That leaves one request for two clicks.
  for (let click = 0; click < 2; click++) offer.element.click()
  await vi.waitFor(() => expect(document.body.textContent).toContain('未开通'))
  expect([ask.mock.calls.length, goTo.mock.calls]).toEqual([1, []])

  // The refusal has cleared the asking flag, so a further click asks again and this time leads to
  // the chat.
  ask.mockResolvedValueOnce({ allowed: true, staffId: '7' })
  await offer.trigger('click')
  await vi.waitFor(() => expect(goTo.mock.calls[0]?.[0]).toMatchObject({ id: 'ipa_7', type: 'pubaccount' }))
  $eventbus.$off('goToMessage', goTo)
})
