/*
 * Mounts the message pane over a test cache and a test database, drives it mostly through bus
 * events and clicks, and compares the rows it draws. `chatWith` stores messages and the matching
 * digest, `open` switches the conversation, `arrives` plays in one later message, and `settle` has
 * to follow whatever starts loading. The texts carry their session version, so the first and last
 * row tell which page of 20 is open. World, database and pane are built anew for each test.
 */
import { type VueWrapper, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { defineComponent, nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { clientSession } from '#common/clientSession'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { fakeShell } from '#common/testing/fakeShell'
import { ServiceError, serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase } from '#im/database'
import { conversation } from '#im/database/testing/messages'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, recordChanged, useMainStore, useUserStore } from '#web/base'
import FsMessageBar from './FsMessageBar.vue'

let world: ReturnType<typeof createTestCache>
let local: ReturnType<typeof openDatabase>
let pane: VueWrapper
const composer = vi.fn()
/**
 * The shell stub reads this at each call, so a test moves the focus by assigning to it, even after
 * the pane is mounted.
 */
const page = { isFocused: true }

const stubs = {
  ElTooltip: { template: '<span><slot /></span>' },
  FsMessageItem: { props: ['message'], template: '<p :data-id="message.id">{{ message.data.content }}</p>' },
  FsEditer: defineComponent({
    props: ['id', 'type', 'entity', 'entityType', 'canSendMsg', 'isMoreOpr', 'selectedMsgIds'],
    // Draws nothing, but notes the props of each render. A render in which the id and the entity
    // belong to different conversations would therefore leave a trace in `composer`.
    render() {
      return void composer(this.id, this.type, this.entity.id)
    },
  }),
}

/** Like the main page, which keeps the pane while the user is in another section. */
const Page = {
  components: { FsMessageBar },
  // Switching this on deactivates the pane without unmounting it, so its state and its bus
  // listeners can outlive the absence.
  data: () => ({ isElsewhere: false }),
  template: '<KeepAlive><FsMessageBar v-if="!isElsewhere" /></KeepAlive>',
}

// The order matters: a pinia has to be active before a store is used, and the shell, the database
// and the cache have to stand before the pane is mounted. The signed-in user is 1001 of tenant
// `t1`.
beforeEach(() => {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', tenant_id: 't1' } })
  vi.stubGlobal('korvane', fakeShell({ 'win-isFocused': () => page.isFocused }).korvane)
  vi.stubGlobal('requestIdleCallback', (run: () => void) => setTimeout(run))
  vi.stubGlobal('cancelIdleCallback', clearTimeout)
  vi.spyOn(serviceApi.pile, 'getTenantRevokeInterval').mockReset().mockResolvedValue({ msgRecallTime: 120 })
  local = openDatabase()
  connectDatabase(local.host)
  world = createTestCache({
    DBManager: local.DBManager,
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  const names: Record<string, string> = { 1001: '张三', 1002: '李四', 1003: '王五' }
  for (const [id, name] of Object.entries(names)) world.cache.getRosterManager().updateCache({ id, name })
  // `page` outlives the single test, so a test that took the focus away would otherwise pass that
  // on to the next.
  Object.assign(page, { isFocused: true })
  composer.mockClear()
  pane = mount(Page, { attachTo: document.body, global: { stubs } })
})
afterEach(() => {
  pane.unmount()
  local.close()
  vi.unstubAllGlobals()
})

/** Messages of a single chat, the newest of them unread. */
async function chatWith(id: string, count: number, unread = 0) {
  await local.DBManager.message.insertMessage(
    conversation(id, count, { type: 'chat', sender: id, oppositeId: id }),
  )
  // With 160 messages of which 150 are unread, the user has read up to version 10.
  const readedVersion = count - unread
  world.cache.getDigestManager().updateCache({ id, type: 'chat', sessionVersion: count, readedVersion })
}

async function open(id: string, type = 'chat', query = {}) {
  $eventbus.$emit('switchMsgWin', { id, type, query })
  await settle()
}
/**
 * One answer may start the next request, so time and promises take turns for several rounds
 * instead of being flushed once.
 */
async function settle() {
  for (let turn = 0; turn < 5; turn++) {
    await world.pass(20)
    await flushPromises()
  }
}

const texts = () => pane.findAll('li').map(row => row.text())

/** The next message of a chat, as the main view tells of it. */
async function arrives(chat: string, sessionVersion: number, from = chat) {
  // Builds the chat up to this version but stores only its last row, since the earlier ones are in
  // the database already. The cache then gets the same id and time, so both hold one and the same
  // message. With `from` set to 1001 it is the user's own.
  const rows = conversation(chat, sessionVersion, { type: 'chat', sender: from, oppositeId: chat })
  const { id, ts: dateline } = rows.at(-1)!
  await local.DBManager.message.insertMessage(rows.slice(-1))
  const message = world.cache.getMessageManager().updateCache({
    id,
    type: 'chat',
    from,
    to: from === chat ? '1001' : chat,
    dateline,
    sessionVersion,
    data: {
      contentType: 2,
      content: `${chat} 第${sessionVersion}条`,
      receipt: { id, to: chat, type: 'chat', sessionVersion },
    },
  })!
  $eventbus.$emit('setUnReadNumBtm', chat, message.received, false)
  await settle()
}

// The first switch is not awaited, so 1003 overtakes 1002 while that is still opening. Only the
// rows of 1003 may show afterwards.
it('hands a conversation to the composer in one step, and leaves the last one behind', async () => {
  await chatWith('1002', 3)
  await chatWith('1003', 2)
  $eventbus.$emit('switchMsgWin', { id: '1002', type: 'chat' })
  await open('1003')
  expect(texts()).toEqual(['1003 第1条', '1003 第2条'])
  expect(pane.get('h2').text()).toBe('王五')
  await open('1002')
  // Covers each render since the mount, including those between the two switches, and not just the
  // final state.
  expect(composer.mock.calls.every(([id, , entity]) => id === entity)).toBe(true)
  expect(composer.mock.lastCall).toEqual(['1002', 'chat', '1002'])
  // The list of a conversation that was left is emptied in the cache, not merely hidden.
  expect(world.cache.getMessageManager().getMessageList('1003')).toEqual([])
  await open('')
  expect([pane.find('h2').exists(), world.cache.getMessageManager().getMessageList('1002')]).toEqual([
    false,
    [],
  ])
})

// Being seen takes two things: the window has the focus and the pane is active. The test takes
// them away one after the other and expects the unread count to stand until they return.
it('reports as read only what the user sees, and the rest when he comes back', async () => {
  await chatWith('1002', 3)
  await open('1002')
  const unread = () => world.cache.getDigestManager().get('1002')!.unreadNum
  await arrives('1002', 4)
  $eventbus.$emit('messageCurrentUpdated', { type: 'onMessage' })
  await settle()
  expect(unread()).toBe(0)

  // Without the focus, message 5 is drawn all the same but stays unread, and a connection that
  // comes back does not change that.
  page.isFocused = false
  await arrives('1002', 5)
  $eventbus.$emit('toggleBreakLine', false)
  await settle()
  expect([unread(), texts().at(-1)]).toEqual([1, '1002 第5条'])
  // The flag has to be set before the event, because the pane may ask the shell for the focus as
  // soon as it hears of it.
  page.isFocused = true
  $eventbus.$emit('messageCurrentUpdated', { type: 'focus' })
  await settle()
  expect(unread()).toBe(0)

  const urged = vi.spyOn(world.cache.getMessageManager(), 'markUrgentMessageRead')
  // The window has the focus here, yet the hidden pane may report neither message 6 nor the urgent
  // one. Both are made up for on return, the urgent one exactly once.
  await pane.setData({ isElsewhere: true })
  await arrives('1002', 6)
  $eventbus.$emit('messageCurrentUpdated', { type: 'onMessage' })
  $eventbus.$emit('onBedingMsg', { oppositeId: '1002' })
  await settle()
  expect([unread(), urged.mock.calls]).toEqual([1, []])
  await pane.setData({ isElsewhere: false })
  await settle()
  expect([unread(), urged.mock.calls]).toEqual([0, [[{ type: 'chat', chatId: '1002' }]]])
})

// The unsent message puts something into the cached list before the conversation is opened. A pane
// that took a filled list for a loaded one would show that message alone and leave out the two in
// the database.
it('opens at its last page also a conversation in which a message waits to be sent', async () => {
  await chatWith('1002', 2, 1)
  const data = { contentType: 2, content: '没发出去' }
  const unsent = { id: 'unsent', type: 'chat', from: '1001', to: '1002', dateline: Date.now(), data } as const
  world.cache.getMessageManager().updateCache({ ...unsent, temped: true, sendState: 'sendError' })
  await open('1002')
  expect(texts()).toEqual(['1002 第1条', '1002 第2条', '没发出去'])
})

// Without the focus nothing is reported as read, so the intervals must not depend on that step.
// Only the first of the three messages carries a time.
it('knows where the times stand before it draws a page, whether that is read or not', async () => {
  page.isFocused = false
  await chatWith('1002', 3)
  await open('1002')
  const messages = world.cache.getMessageManager().getMessageList('1002')
  expect(messages.map(({ showInterval }) => showInterval)).toEqual([true, false, false])
})

// Nine unread messages fit on the last page, 41 to 60, so no button is needed. Of the 160 in the
// other chat 150 are unread, which is shown as 99+.
it('offers the way to what was unread, once there is much of it', async () => {
  await chatWith('1002', 60, 9)
  await chatWith('1003', 160, 150)
  await open('1002')
  expect(pane.find('.unread-above').exists()).toBe(false)
  await open('1003')
  expect(pane.get('.unread-above').text()).toBe('99+条新消息')
  // Leads to the last message that was read, 160 − 150 = 10, and the page then runs from 10 to 29.
  await pane.get('.unread-above').trigger('click')
  await settle()
  expect([pane.find('.unread-above').exists(), texts()[0], texts().length]).toEqual([
    false,
    '1003 第10条',
    20,
  ])

  // Even the user's own new message does not pull the list down while an older page is open. The
  // row at the end stays 29, and only the button leads to 161.
  await arrives('1003', 161, '1001')
  expect(texts().at(-1)).toBe('1003 第29条')
  expect(pane.get('.message-refresh-bottom').text()).toBe('跳转至最底部')
  await pane.get('.message-refresh-bottom button').trigger('click')
  await settle()
  expect([texts().at(-1), pane.find('.message-refresh-bottom').exists()]).toEqual(['1003 第161条', false])
})

it('leads from a quote to the quoted message and back, and tells what has come meanwhile', async () => {
  await chatWith('1002', 100)
  await open('1002')
  // Where the way back leads: the message that holds the quote, not the quoted one, which is
  // version 10.
  const place = { goBack: true, messageId: '1002-99' }
  $eventbus.$emit('jump', undefined, true, { sessionVersion: 10 } as never, place)
  await settle()
  expect([texts()[0], pane.get('.selected').text()]).toEqual(['1002 第10条', '1002 第10条'])
  const button = () => pane.get('.message-refresh-bottom button')
  expect(button().text()).toBe('回到原文位置')
  // New messages take the button over from the way back, but the page of 20 that is being read
  // stays as it is.
  await arrives('1002', 101)
  expect([button().text(), texts().length]).toEqual(['1条新消息', 20])
  // two more, while there was no connection
  world.cache.getDigestManager().updateCache({ id: '1002', sessionVersion: 103 })
  // The digest now stands at 103 while the last page ended at 100, so three messages are new,
  // although the database does not hold the last two yet.
  $eventbus.$emit('getOfflineMessage')
  await settle()
  expect(button().text()).toBe('3条新消息')
  // Index 101 is version 102, so this adds 102 and 103; 101 was stored when it arrived.
  await local.DBManager.message.insertMessage(conversation('1002', 103, { type: 'chat' }).slice(101))
  // The way back was only covered by the count, and the switch brings it out again.
  await pane.get('.message-refresh-bottom [aria-label=切换]').trigger('click')
  expect(button().text()).toBe('回到原文位置')
  await button().trigger('click')
  await settle()
  expect(texts()).toContain('1002 第99条')
})

// The request for version 10 fails twice before it succeeds. After the first failure the pane
// falls back to the last page, 81 to 100, so the conversation is not left empty.
it('says when a message that was looked for could not be had, and goes there once it can', async () => {
  await chatWith('1002', 100)
  const ask = vi.spyOn(world.cache.getMessageManager(), 'getHistoryMessage')
  ask.mockImplementationOnce(async ({ error }) => error?.())
  await open('1002', 'chat', { sessionVersion: 10, messageId: '1002-10' })
  expect(texts().at(-1)).toBe('1002 第100条')
  const again = () => pane.find('.message-refresh-bottom [role=alert] button')
  ask.mockImplementationOnce(async ({ error }) => error?.())
  // The first retry meets the second prepared failure and stays at 81, with the offer still
  // standing; the second retry gets through to 10.
  for (const first of ['1002 第81条', '1002 第10条']) {
    expect(again().text()).toContain('点击重试')
    await again().trigger('click')
    await settle()
    expect(texts()[0]).toBe(first)
  }
  expect([again().exists(), pane.get('.selected').text()]).toEqual([false, '1002 第10条'])
})

it('stays where the user has gone since, when the part comes late to which he had jumped', async () => {
  await chatWith('1002', 100)
  const messages = world.cache.getMessageManager()
  // Taken before the spy is set. Read from `messages` later it would be the spy itself, and each
  // request would wait for another one.
  const { getHistoryMessage } = messages
  const arrivals: (() => void)[] = []
  vi.spyOn(messages, 'getHistoryMessage').mockImplementation(async request => {
    // Holds the request back until the test calls the stored function, so the test decides in
    // which order the answers come.
    await new Promise<void>(done => arrivals.push(done))
    return getHistoryMessage(request)
  })
  const jumpTo = (version: number) =>
    open('1002', 'chat', { sessionVersion: version, messageId: `1002-${version}` })
  const toEnd = async () => $eventbus.$emit('goToLatestMessage', '1002')
  // Each round jumps to 10 and goes elsewhere before that part has come. Version 95 lies on the
  // last page, so all three ways end at 81 to 100.
  for (const goElsewhere of [toEnd, () => jumpTo(95), toEnd]) {
    await jumpTo(10)
    await goElsewhere()
    // Answers the latest request first, so the outdated part for 10 comes last, when it could do
    // the most harm. `splice(0)` empties the list for the next round.
    for (const arrive of arrivals.splice(0).toReversed()) {
      arrive()
      await settle()
    }
    expect([texts()[0], texts().at(-1)]).toEqual(['1002 第81条', '1002 第100条'])
  }
})

it('offers a way once more that has failed, to what was unread and back from a quote', async () => {
  await chatWith('1003', 160, 150)
  await open('1003')
  const ask = vi.spyOn(world.cache.getMessageManager(), 'getHistoryMessage')
  // Lets the way fail once, checks that the rows have not moved, then takes the retry from the
  // alert. Returns the first row, which tells where the way led.
  async function goAtSecondTry(button: string) {
    ask.mockImplementationOnce(async ({ error }) => error?.())
    const before = texts()
    await pane.get(button).trigger('click')
    await settle()
    expect(texts()).toEqual(before)
    await pane.get('[role=alert] button').trigger('click')
    await settle()
    expect(pane.find('[role=alert]').exists()).toBe(false)
    return texts()[0]
  }
  expect(await goAtSecondTry('.unread-above')).toBe('1003 第10条')
  const place = { goBack: true, messageId: '1003-100' }
  $eventbus.$emit('jump', undefined, true, { sessionVersion: 30 } as never, place)
  await settle()
  expect(await goAtSecondTry('.message-refresh-bottom button')).toBe('1003 第100条')
})

// The page holds 10 to 29. The first turn of the wheel meets the failure and leaves 29 at the end;
// the second asks again and adds 20 rows, up to 49.
it('asks again for a page that failed when the user scrolls on at the end of the last one', async () => {
  await chatWith('1002', 100)
  await open('1002', 'chat', { sessionVersion: 10 })
  const ask = vi.spyOn(world.cache.getMessageManager(), 'getHistoryMessage')
  ask.mockImplementationOnce(async ({ error }) => error?.())
  for (const last of [29, 49]) {
    await pane.get('.message-scroll').trigger('wheel', { deltaY: 9 })
    await vi.waitFor(async () => {
      await settle()
      expect(texts().at(-1)).toBe(`1002 第${last}条`)
    })
  }
})

// Messages 41 to 100 all say the same and are drawn as one row. A single page would end within
// them and count too few, so loading has to go on past their beginning: 20 rows for 21 to 40 and
// one for the 60.
it('loads the whole of what people repeat at the top of the list', async () => {
  const repeated = { content: '{"content":"收到"}', type: 'chat', sender: '1002', oppositeId: '1002' }
  await local.DBManager.message.insertMessage(conversation('1002', 100, repeated).slice(40))
  await chatWith('1002', 40)
  // `chatWith` set the digest to 40, the number it stored itself, so it is raised to cover the
  // repeated ones too.
  world.cache.getDigestManager().updateCache({ id: '1002', type: 'chat', sessionVersion: 100 })
  await open('1002')
  expect(texts()).toHaveLength(21)
  expect(texts()[0]).toBe('1002 第21条')
  expect(texts()[20]).toContain('x60')
})

it('shows to what the next message replies, until that is sent or taken back', async () => {
  await chatWith('1002', 3)
  await open('1002')
  const bar = () => pane.find('.reply-bar')
  $eventbus.$emit('replyMessageContent', { id: '1002-2' })
  await nextTick()
  expect(bar().text()).toBe('李四：1002 第2条')
  // The event names a conversation, not a message, so one for 1003 must leave the bar of 1002
  // standing.
  $eventbus.$emit('cancelReplyMessageContent', '1003')
  await nextTick()
  expect(bar().exists()).toBe(true)
  $eventbus.$emit('cancelReplyMessageContent', '1002')
  await nextTick()
  expect(bar().exists()).toBe(false)

  const reply = world.cache.getMessageManager().get('1002-3')!
  await open('1003')
  // Written while 1003 is open, so the bar can only come from the draft when 1002 is opened again.
  useMainStore().update_drafts({ 1002: { reply } })
  await open('1002')
  expect(bar().text()).toContain('第3条')
  // The change reaches the bar through the cached message alone; no event cancels the reply.
  world.cache.getMessageManager().updateCache({ id: '1002-3', data: { contentType: 13, content: '' } })
  await settle()
  expect(bar().exists()).toBe(false)
})

it('tells strangers apart', async () => {
  const stranger = world.cache.getRosterManager().get('1003')!
  const checked = vi.fn()
  $eventbus.$on('checkUserHasCommonTenant', checked)
  await open('1003')
  // Opening the chat asks whether there is a common tenant. Until the answer is there no banner
  // shows, so an unknown state does not count as a no.
  expect([checked.mock.calls, pane.find('.banner').exists()]).toEqual([[['1003']], false])
  world.cache.getRosterManager().updateCommonTenant({ id: '1003', hasCommonTenant: false })
  await settle()
  expect(pane.get('.banner').text()).toContain('禁止给此用户发消息')
  // A subscription on both sides lifts the ban although there is still no common tenant.
  stranger.build({ subscription: 'both', strong: true })
  await settle()
  expect(pane.find('.banner').exists()).toBe(false)

  // One list is an array and the other a string with commas, and both have to be understood. The
  // click must end in the notice and not open the dialog.
  clientSession.executiveInfo(JSON.stringify({ sendMsgMemberIds: ['1002'], addFriendMemberIds: '9,1002' }))
  const ask = vi.spyOn(pageActions, 'openFriendAskDialog')
  await open('1002')
  await pane.get('.banner button').trigger('click')
  expect([document.body.textContent, ask.mock.calls]).toEqual([expect.stringContaining('禁止添加好友'), []])
  clientSession.executiveInfo('')
  $eventbus.$off('checkUserHasCommonTenant', checked)
})

it.each([
  [['1002', '1003', 'robot1', '1001'], '李四、王五'],
  [['robot1', '1001'], '群聊'],
])('calls a group without a name after its members %j', async (ids, title) => {
  // The position serves as the join date. Only the robot brings a name along; the people's names
  // come from the roster. The robot and the user himself are left out of the title, and when
  // nobody else remains a general word stands in.
  const members = ids.map((id, joinDate) => ({ id, joinDate, name: id === 'robot1' ? '机器人' : undefined }))
  world.cache.getGroupManager().updateCache({ id: 'g1', members, numberOfMembers: ids.length })
  await open('g1', 'groupchat')
  expect(pane.get('.name').text()).toBe(title)
})

it('counts everybody in a group also when the service has only told of some', async () => {
  const groups = world.cache.getGroupManager()
  const members = ['1002', '1001'].map((id, joinDate) => ({ id, joinDate }))
  const group = groups.updateCache({ id: 'g1', name: '全员群', members, numberOfMembers: 24 })!
  // The answer still lists two members, so 24 can only come from `numberOfMembers` and not from
  // the length of the list.
  const load = vi.spyOn(groups, 'getGroupMembers').mockImplementation(async ({ success }) => success?.(group))
  await open('g1', 'groupchat')
  await vi.waitFor(() => expect(load).toHaveBeenCalled())
  await settle()
  expect(pane.get('.count').text()).toBe('(24)')
})

it('shows what is pinned in any group, also in one that belongs to no company', async () => {
  const announcement = { content: '今晚八点发布', creator: '1002', ts: 9, showTop: true }
  world.cache.getGroupManager().updateCache({ id: 'g1', name: '羽毛球', announcement })
  await open('g1', 'groupchat')
  await vi.waitFor(() => expect(pane.find('.stick-cards').exists()).toBe(true))
})

// The failure arrives as a resolved `ServiceError`, not as a rejection, and must not be kept as an
// answer. The first visit fails, the second asks again and the third needs no request, which makes
// two calls. The service's 120 becomes 120,000 in the cache.
it('learns once for each tenant how long messages can be taken back', async () => {
  const { INTERVAL } = world.cache.getConfig().REVOKE
  const ask = vi.mocked(serviceApi.pile.getTenantRevokeInterval)
  ask.mockResolvedValueOnce(new ServiceError({ code: 'ERR_NETWORK', message: '网络异常' }))
  for (const id of ['1002', '1003', '1002']) await open(id)
  expect([INTERVAL, ask.mock.calls.length]).toEqual([{ t1: 120_000 }, 2])
})

it.each([
  ['user', () => $eventbus.$emit('win-focus')],
  ['connection', () => $eventbus.$emit('toggleBreakLine', false)],
])('offers meetings that were out of reach as soon as the %s comes back', async (_, comeBack) => {
  // Says no once and yes from then on, so the button can only appear if the pane asks again on the
  // event.
  const ask = vi.fn(async () => true).mockResolvedValueOnce(false)
  pageActions.hasMeetingAuth.ownedBy(async () => ask)
  await open('1002')
  expect(pane.find('[aria-label=视频会议]').exists()).toBe(false)
  comeBack()
  await settle()
  expect(pane.find('[aria-label=视频会议]').exists()).toBe(true)
})

it('takes dropped files only where the user may write', async () => {
  const over = async () => {
    const event = new Event('dragover', { bubbles: true, cancelable: true }) as DragEvent
    // The effect starts as `copy`, so reading `none` afterwards proves that the pane refused the
    // files and did not simply ignore them.
    const dataTransfer = { types: ['Files'], dropEffect: 'copy' }
    Object.assign(event, { dataTransfer })
    pane.element.dispatchEvent(event)
    await nextTick()
    return [pane.find('.drop-overlay').exists(), dataTransfer.dropEffect]
  }
  await open('news', 'pubaccount')
  expect(await over()).toEqual([false, 'none'])
  await open('1002')
  // they may be meant for the agent beside
  $eventbus.$emit('openLightApp', { openType: 'slide', sourceId: 'secretary', id: 'ipa_7', param: {} })
  expect(await over()).toEqual([false, 'none'])
  // Escape closes what was opened beside the chat, and the same drag is then accepted.
  $eventbus.$emit('onkeydown', new KeyboardEvent('keydown', { key: 'Escape' }))
  expect(await over()).toEqual([true, 'copy'])
  expect(pane.get('.drop-overlay').text()).toBe('拖拽到此发送给李四')
})
