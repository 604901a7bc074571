import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { serviceApi } from '#http'
import { eventHandlers } from '#im/cache/intake/events'
import type { Push } from '#im/client'
import { openDatabase } from '#im/database/testing/openDatabase'
import { useMainStore, useUserStore } from '#web/base'
import { getSchedulePopSetting } from '#web/notification/reminderCards/schedulePopSetting'
import { createTestPage } from './testing/testPage'

let file: ReturnType<typeof openDatabase>
let world: ReturnType<typeof createTestPage>
/** What other features were asked to do. */
const asked: [name: string, options: unknown][] = []

beforeEach(() => {
  file = openDatabase()
  world = createTestPage({ DBManager: file.DBManager })
  asked.length = 0
  for (const name of [
    'showStrongDialogs',
    'closeStrongDialogs',
    'closeSpecifiedType',
    'castByCommand',
    'stopScreenCast',
  ] as const) {
    pageActions[name].ownedBy(async () => (options: unknown) => void asked.push([name, options]))
  }
  pageActions.getSchedulePopSetting.ownedBy(async () => () => true)
})
afterEach(() => {
  vi.restoreAllMocks()
  file.close()
})

const shared = (type: string) => ({
  message: { content: JSON.stringify({ extend: JSON.stringify({ zeqdata: `{"type_detail":"${type}"}` }) }) },
})

it.each<[string, Push['attributes'], unknown[]]>([
  [
    'two-factor-auth',
    { action: 'CONFIRMED', reqId: 7, other: 1 },
    [['onTwoFactorAuthResult', { action: 'CONFIRMED', reqId: '7' }]],
  ],
  ['EC_LINK:POST_MESSAGE:RELOAD', {}, [['onLaterListChange', { type: 'reload', obj: undefined }]]],
  [
    'CommonDigitalListChange',
    { tenantId: 't' },
    [
      ['onCommandDigitalListChange', { tenantId: 't' }],
      ['onSecretaryMessages', { event: 'onCommandDigitalListChange', data: { tenantId: 't' } }],
    ],
  ],
  ['NOTIFY', shared('calendar_share'), [['reloadSchedule', shared('calendar_share')]]],
  ['NOTIFY', shared('other'), []],
  ['NOTIFY', { message: { content: '{' } }, []],
  ['TODO_DELETE', { detailData: { id: '5' } }, [['todoCountChange', { id: '5' }, 'TODO_DELETE']]],
])('turns the push %s into what the screens listen to', async (category, attributes, expected) => {
  await world.push(category, attributes)
  expect(world.heard().filter(([name]) => name !== 'unreadNumChanged')).toEqual(expected)
})

it('tells the screens of a message in order, and that one comes again', async () => {
  await world.arrive()
  expect(world.heard()).toMatchObject([['setUnReadNumBtm', '1002', true, undefined]])
  world.page.isFocused = true
  await world.arrive({ sessionVersion: 2, repeated: true })
  const [first, ...others] = world.heard()
  expect([first, others.at(-1)]).toEqual([
    ['messageCurrentUpdated', { type: 'onMessage' }],
    ['setUnReadNumBtm', '1002', true, true],
  ])
})

it.each([
  ['chat', '1002', [['goToMessage', {}]]],
  ['groupchat', { room: 'g1', roster: '1002' }, []],
] as const)(
  'shows what is left of a %s after messages were deleted elsewhere',
  async (type, from, closed) => {
    const id = type === 'chat' ? '1002' : 'g1'
    world.page.open = { id, type }
    for (const sessionVersion of [1, 2]) {
      const content = JSON.stringify({ content: `第${sessionVersion}条`, contentType: 2 })
      const row = { id: `m${sessionVersion}`, type, oppositeId: id, content, contentType: 2, matchText: '' }
      await file.DBManager.message.insertMessage({
        ...row,
        sender: '1002',
        sessionVersion,
        ts: sessionVersion,
      })
      await world.arrive({ type, from, sessionVersion, data: { content: `第${sessionVersion}条` } })
    }
    const remove = (packetId: string) =>
      world.push('removeMessage', { chatId: id, packetIds: [packetId] }, '1001')
    const row = () => world.cache.getDigestManager().get(id)
    await remove('m2')
    await vi.waitFor(() => expect(row()?.digest).toContain('第1条'))
    world.heard()
    await remove('m1')
    await vi.waitFor(() => expect(row()).toBeUndefined())
    await vi.waitFor(() => expect(world.heard()).toEqual(closed))
  },
)

it('tells who is taken out of the group that he has open, unless he has left it himself', async () => {
  world.answers.chat.exitChatGroup = ({ to, error }) => void (to === 'open' && error?.())
  const groups = world.cache.getGroupManager()
  const remove = (from: string) => eventHandlers.onKickedOutGroup({ id: 'x', from, to: '1001' })
  for (const id of ['other', 'left', 'open']) groups.updateCache({ id, name: `<${id}>` })
  world.page.open = { id: 'left', type: 'groupchat' }
  remove('other')
  groups.exitChatGroup({ to: 'left' })
  remove('left')
  world.page.open = { id: 'open', type: 'groupchat' }
  groups.exitChatGroup({ to: 'open' })
  remove('open')
  const toasts = () => [...document.querySelectorAll('.toast')].map(({ textContent }) => textContent)
  await vi.waitFor(() => expect(toasts()).toEqual(['您已不在群聊“<open>”中']))
})

it('keeps the draft for a group that is muted', async () => {
  const drafts = { g1: { content: '草稿' } }
  useMainStore().update_drafts(drafts as never)
  eventHandlers.onGroupUpdate({ id: 'g1', creater: '1002', type: 'modify', banned: true })
  await world.pass()
  expect(useMainStore().getDrafts).toEqual(drafts)
})

const zone = (businessId: string) => ({ businessType: 'schedule', businessId, title: {} })
const dialogs = [{ dialogId: 7, contentZones: [zone('a'), zone('b')], clients: ['pc'] }]

it('shows a card for each thing to remind of, and takes cards away', async () => {
  await world.push('KorvaneNotice', { noticeType: 'show_pop_card', dialogs, version: 2 })
  const cards = [
    { dialogId: '7_0', businessId: 'a', contentZone: zone('a') },
    { dialogId: '7_1', businessId: 'b' },
  ]
  expect(asked.splice(0)).toMatchObject([['showStrongDialogs', { dialogVersion: 2, dialogs: cards }]])

  await world.push('KorvaneNotice', {
    noticeType: 'cancel_pop_card',
    dialogs: [{ ...dialogs[0], dialogId: 9 }],
  })
  expect(asked.splice(0)).toMatchObject([
    ['closeStrongDialogs', [{ dialogId: '9' }, { dialogId: '9_0' }, { dialogId: '9_1' }]],
  ])

  const popWin = { noticeType: 'schedule', stateChangeKey: 'popWin', stateValue: false, dialogs }
  await world.push('KorvaneNotice', popWin)
  expect(asked).toEqual([['closeSpecifiedType', 'schedule']])
  expect(useUserStore().userSetting.isScheduleDialog).toBe(false)
})

it('goes by what the calendar has said since, while the setting is on its way', async () => {
  pageActions.getSchedulePopSetting.ownedBy(async () => getSchedulePopSetting)
  const ask = vi.spyOn(serviceApi.notifyCenter, 'getScheduleSetting')
  const tell = (noticeType: string, businessId: string) =>
    world.push('KorvaneNotice', {
      noticeType,
      dialogs: [{ dialogId: businessId, contentZones: [zone(businessId)] }],
    })
  const during = async (memberId: string, happen: () => Promise<void>) => {
    useUserStore().update_userinfo({ userInfo: { member_id: memberId } })
    let answer = (_reply: { userSetting: object }) => {}
    ask.mockReturnValueOnce(new Promise(done => (answer = done)))
    await happen()
    answer({ userSetting: { popWin: true } })
    await world.pass()
    return asked.splice(0).flatMap(([name, options]) => (name === 'showStrongDialogs' ? options : []))
  }
  const shown = await during('1001', async () => {
    for (const id of ['a', 'b']) await tell('ZEQ_SCHEDULE_INVITE_NOTICE', id)
    await tell('ZEQ_SCHEDULE_INVITE_NOTICE_DONE', 'a')
  })
  expect(shown).toMatchObject([{ dialogs: [{ businessId: 'b' }] }])

  const silenced = await during('1002', async () => {
    await tell('ZEQ_SCHEDULE_INVITE_NOTICE', 'c')
    await world.push('KorvaneNotice', { noticeType: 'schedule', stateChangeKey: 'popWin', stateValue: false })
  })
  expect([silenced, useUserStore().userSetting.isScheduleDialog]).toEqual([[], false])
})

it('takes a card away before it shows the next one of its id, though that is slow at first', async () => {
  let load = () => {}
  const loaded = new Promise<void>(done => (load = done))
  pageActions.closeStrongDialogs.ownedBy(async () => {
    await loaded
    return () => void asked.push(['closeStrongDialogs', undefined])
  })
  const change = { dialogs: [{ dialogId: 7, contentZones: [zone('a')] }] }
  await world.push('KorvaneNotice', { noticeType: 'ZEQ_SCHEDULE_INVITE_NOTICE_DONE', ...change })
  await world.push('KorvaneNotice', { noticeType: 'ZEQ_SCHEDULE_UPDATE_NOTICE', ...change })
  load()
  await world.pass()
  expect(asked.map(([name]) => name)).toEqual(['closeStrongDialogs', 'showStrongDialogs'])
})

it('lets a message urge the user, unless it is on the screen', async () => {
  const card = { dialogId: 'urgent', titleZone: {}, contentZone: {} }
  pageActions.urgentMsgHandle.ownedBy(async () => change => change.callback([card]))
  const urge = async (packetId: string) => {
    const chatId = '1002.zeq.drumlet@im.example'
    const row = { id: packetId, oppositeId: '1002', sender: '1002', type: 'chat', contentType: 2 }
    await file.DBManager.message.insertMessage(row)
    await world.push('bedingMsg', { packetId, chatId, sender: chatId }, '1002')
    await vi.waitFor(() => expect(world.heard().flat()).toContain('onUrgentChange'))
  }
  await world.arrive()
  world.growls.length = 0
  await urge('u1')
  await vi.waitFor(() => expect(asked.splice(0).map(([name]) => name)).toHaveLength(2))
  await vi.waitFor(() => expect(world.growls).toMatchObject([{ title: '李四', message: '[加急] 你好' }]))

  world.page.isFocused = true
  world.cache.getDigestManager().currentId = '1002'
  await urge('u2')
  await vi.waitFor(() => expect(asked.splice(0).map(([name]) => name)).toHaveLength(2))
  world.page.open = { id: '1002', type: 'chat' }
  await urge('u3')
  await world.pass()
  expect([asked, world.growls.length]).toEqual([[], 1])
})

it('gives nothing of this computer away because another member asks for it', async () => {
  const uploads = () => world.shellCalls.filter(({ name }) => name.includes('upload'))
  const command = { code: 'c', vltUserID: '9' }
  await world.push('uploadKorvanePcLog', { type: 1 }, '1003')
  await world.push('EC_SECRETARY_SCREEN_CASTING', command, '1003')
  expect([uploads(), asked]).toEqual([[], []])

  await world.push('uploadKorvanePcLog', { type: 1 })
  expect(uploads().map(({ name }) => name)).toEqual(['browser.uploadLogs', 'tencent-uploadLogs'])
  await world.push('EC_SECRETARY_SCREEN_CASTING', command)
  await world.push('EC_SECRETARY_SCREEN_CASTING', { ...command, action: 'close' }, 'ipa_9')
  world.page.open = { id: 'ipa_9', type: 'chat' }
  await world.push('EC_SECRETARY_SCREEN_CASTING', command)
  expect(asked).toEqual([
    ['castByCommand', { ...command, isTip: 1, isAuto: 1 }],
    ['stopScreenCast', undefined],
  ])
})
