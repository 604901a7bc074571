/*
 * Tests the name card as a user meets it: cards are opened through showNameCard, buttons are
 * pressed by their text, and the visible text is compared. The service is mocked, either with
 * ready replies or with questions held open, so that a test can answer late or out of order. Many
 * cases check that an action stays with the person for whom it was clicked, although the card has
 * moved on or closed. The last test calls linesOf directly, without a page.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { NameCardOptions } from '#common/actions/contacts'
import { clientSession } from '#common/clientSession'
import type { WebDialogOptions } from '#common/hostedPages'
import { pageActions } from '#common/pageActions'
import { fakeShell } from '#common/testing/fakeShell'
import { ServiceError, serviceApi } from '#http'
import type { MemberInfo, MemberQuery } from '#http/contactRecords'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, recordChanged, useUserStore } from '#web/base'
import { setLaunchApp } from '#web/base/launch'
import { stubEndInSight } from '#web/shared/paging/testing/endInSight'
import { linesOf } from './informationLines'
import { showNameCard } from './showNameCard'

/**
 * The user is at home in the first tenant; the second serves for switching.
 */
const [home, partner] = [
  { qzId: 1, tenantName: '星河', ytenantId: 'home' },
  { qzId: 2, tenantName: '蓝海', ytenantId: 'partner' },
]
/**
 * A failure without a response, unlike the one for a missing user further down.
 */
const busy = new ServiceError({ code: 503, message: '服务繁忙' })

/** Answers each question once the test says so. */
function held<Query, Reply>() {
  // Questions stay in the order asked, so a test picks one by index and may answer the third
  // before the second.
  const waiting: { query: Query; answer: (reply: Reply | ServiceError) => Promise<void> }[] = []
  const ask = (query: Query) =>
    new Promise<never>(done => {
      const answer = async (reply: Reply | ServiceError) => {
        // Errors are resolved too, not rejected, because the service calls return a ServiceError
        // as a value.
        done(reply as never)
        await flushPromises()
      }
      waiting.push({ query, answer })
    })
  return { waiting, ask }
}

/**
 * A visible person who is no agent, unless told otherwise: `changes` goes beside staffInfo,
 * `staff` into it.
 */
const infoOf = (id: string, changes: Partial<MemberInfo> = {}, staff: object = {}): MemberInfo => ({
  staffInfo: { memberId: id, userName: `名${id}`, visible: true, isDigitalStaff: 0, ...staff },
  ...changes,
})

let world: ReturnType<typeof createTestCache>
const router = createRouter({
  history: createMemoryHistory(),
  routes: [{ path: '/:all(.*)', component: {} }],
})
const contacts = serviceApi.contacts
/**
 * The options of opened dialogs are kept, so that a test can call onClose or onConfirm itself.
 */
const dialogs: WebDialogOptions[] = []
pageActions.openWebDialog.ownedBy(async () => options => (dialogs.push(options), { close() {} }))
pageActions.refreshWorkStatus.ownedBy(async () => () => {})

beforeEach(() => {
  document.body.innerHTML = '<div class="KW-container"></div>'
  dialogs.length = 0
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({
    userInfo: { member_id: '1001', name: '张三', qz_id: '1', tenant_id: 'home' },
  })
  setLaunchApp(createApp({}).use(router))
  // Changes in the cache are passed on to the page's store, which lets an open card follow a
  // contact.
  world = createTestCache({
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  // Replies that suit most tests; a test that needs a failure puts its own in front.
  vi.spyOn(contacts, 'getConfig').mockResolvedValue([{ qzId: 1, ytenantId: 'home', name: '星河' }])
  vi.spyOn(contacts, 'getTenantList').mockResolvedValue([home, partner])
  vi.spyOn(contacts, 'getUserPower').mockResolvedValue({ editInfo: true })
})
afterEach(() => vi.restoreAllMocks())

/**
 * The reply depends on the id asked for, with vltUserId used when there is no memberId.
 */
const answerWith = (reply: (id: string) => MemberInfo) =>
  vi
    .spyOn(contacts, 'getUserInfo')
    .mockImplementation(async ({ memberId = '', vltUserId = '' }) => reply(memberId || vltUserId))

async function open(options: NameCardOptions) {
  const card = showNameCard(options)
  await flushPromises()
  return card
}
const cards = () => [...document.querySelectorAll<HTMLElement>('.card')]
/** Without the day on the calendar. */
const buttons = (part: string) =>
  [...document.querySelectorAll<HTMLElement>(`${part} button`)].map(({ innerText }) =>
    innerText.replace(/^\d+/, '').trim(),
  )
async function press(text: string) {
  // Part of the text is enough, so '特别关注' finds the button whether it sets or cancels the follow.
  const found = [...document.querySelectorAll<HTMLElement>('button')].filter(({ innerText }) =>
    innerText.includes(text),
  )
  // The wanted text is part of the comparison, so a failure names the button that was not found.
  expect([text, found.length]).not.toEqual([text, 0])
  // The last match is taken, since a newer card or dialog may repeat the text of an older one.
  found.at(-1)!.click()
  await flushPromises()
}
/**
 * The text of the card opened last, or an empty string when none is open.
 */
const text = () => cards().at(-1)?.innerText ?? ''

/**
 * An agent that the user has not yet added to the common ones.
 */
const agent = (changes: object = {}) => ({
  digitalStaffInfo: { staffId: '8001', digitalCode: 'c1', name: '助理', isCommonDigital: 0, ...changes },
})
const isAgent = { isDigitalStaff: 1 }

// Each row gives the options, the reply of the service and the buttons expected at the head and
// the foot. Compare neighbouring rows to see what one condition takes away: being hidden removes
// the whole head and the chat button, while lacking authority leaves sharing and following in
// place.
it.each<[who: string, options: NameCardOptions, reply: MemberInfo, head: string[], foot: string[]]>([
  [
    'a colleague',
    { id: '2001' },
    infoOf('2001', { showSchedule: true, isEspecialFollow: true }),
    ['查看日程', '分享名片', '取消特别关注'],
    ['加好友', '发消息'],
  ],
  ['the user', { id: '1001' }, infoOf('1001'), ['分享名片'], ['编辑']],
  ['somebody hidden', { id: '2001' }, infoOf('2001', {}, { visible: false }), [], ['加好友']],
  [
    'somebody out of reach',
    { id: '2001' },
    infoOf('2001', { haveContactsAuthority: false }),
    ['分享名片', '设为特别关注'],
    ['加好友'],
  ],
  ['a member of a private group', { id: '2001', isPrivate: true }, infoOf('2001'), [], []],
  ['an agent', { vltUserId: '8001' }, infoOf('8001', agent(), isAgent), [], ['添加为常用智能体', '发消息']],
  ['the first agent', { vltUserId: '8001' }, infoOf('8001', agent({ isFirst: 1 }), isAgent), [], ['发消息']],
  [
    'an agent that is not for the user',
    { vltUserId: '8001', unauthorized: 1 },
    infoOf('8001', agent(), isAgent),
    [],
    [],
  ],
  ['an agent of another tenant', { vltUserId: '8001', qzId: '2' }, infoOf('8001', agent(), isAgent), [], []],
  ['an assistant', { vltUserId: '8001' }, infoOf('8001', agent(), { isDigitalStaff: 2 }), [], []],
])('offers for %s what can be done', async (_, options, reply, head, foot) => {
  answerWith(() => reply)
  await open(options)
  expect([buttons('.actions'), buttons('.foot')]).toEqual([head, foot])
})

it('shows the newest choice, and gives what was clicked to the person it was clicked for', async () => {
  const info = held<MemberQuery, MemberInfo>()
  vi.spyOn(contacts, 'getUserInfo').mockImplementation(info.ask)
  // A function, so that each reply has its own row: viewFullMobile writes the whole number into
  // the row, and a shared one would reveal it on the next card.
  const mobile = () => ({ name: 'work_mobile', title: '手机', value: '138****2001' })
  const superior = { name: 'superior_info', title: '上级', value: { id: 'u3', memberId: 3, name: '老板' } }
  // Makes this contact a friend, so that the card offers to end the friendship.
  world.cache.getRosterManager().updateCache({ id: '2001', subscription: 'both' })
  await open({ id: '2001' })
  await info.waiting[0]!.answer(infoOf('2001', {}, { maskMobileFlag: 1, information: [mobile(), superior] }))

  // Two quick switches leave three questions open: home, partner and home again.
  await press('蓝海')
  await press('星河')
  await info.waiting[2]!.answer(infoOf('2001', {}, { maskMobileFlag: 1, information: [mobile(), superior] }))
  // The answer for the partner comes last but is outdated, so its name must not replace the
  // current one.
  await info.waiting[1]!.answer(infoOf('2001', {}, { userName: '旧答案' }))
  expect(info.waiting.map(({ query }) => query.tenantId)).toEqual(['home', 'partner', 'home'])
  expect(text()).toContain('名2001')

  const number = held<MemberQuery, { fullMobile: string }>()
  vi.spyOn(contacts, 'viewFullMobilePermission').mockResolvedValue({ alertFlag: '0' })
  const full = vi.spyOn(contacts, 'viewFullMobile').mockImplementation(number.ask)
  // With alertFlag '0' the number is asked for at once, without a question to the user.
  await press('显示')
  await press('取消好友')
  // The card moves on to the superior while the number and the confirmation for 2001 are both
  // still pending.
  await press('老板')
  await info.waiting[3]!.answer(infoOf('3', {}, { maskMobileFlag: 1, information: [mobile()] }))
  await number.waiting[0]!.answer({ fullMobile: '13800002001' })
  await press('确定')
  // The card of the superior keeps its masked number, and the friendship that ends is the one with
  // 2001.
  expect(text()).toContain('138****2001')
  expect([full.mock.calls.length, world.askedFor('deleteRosterItem').map(({ id }) => id)]).toEqual([
    1,
    ['2001'],
  ])
})

it('copies an address that is pressed, and asks before it shows a number', async () => {
  const copied = vi.fn()
  // The clipboard is reached through this global, which is replaced by a fake shell.
  vi.stubGlobal('korvane', fakeShell({ 'clipboard-writeText': copied }).korvane)
  // The failure stops the request after the permission, so only the asking is counted.
  const asked = vi.spyOn(contacts, 'viewFullMobilePermission').mockResolvedValue(busy)
  const information = [
    { name: 'work_email', title: '邮箱', value: 'li@a.example' },
    { name: 'work_mobile', title: '手机', value: '138****2001' },
  ]
  answerWith(id => infoOf(id, {}, { maskMobileFlag: 1, information }))
  await open({ id: '2001' })
  await press('li@a.example')
  await press('138****2001')
  expect([copied.mock.calls, asked.mock.calls.length]).toEqual([[[{ text: 'li@a.example' }]], 1])
  // Restoring mocks does not take back a stubbed global, so that is done here.
  vi.unstubAllGlobals()

  const permission = held<MemberQuery, { alertFlag: string; msg: string }>()
  asked.mockImplementation(permission.ask)
  // A flag other than '0' puts the message before the user first.
  const question = { alertFlag: '1', msg: '会留下记录' }
  await press('显示')
  await permission.waiting[0]!.answer(question)
  expect(document.body.innerText).toContain(question.msg)
  // Takes the first question away, so that its text cannot be mistaken for a second one.
  await press('取消')
  await press('显示')
  // The card closes before the permission arrives; isWanted then says no, and the question is not
  // shown.
  document.querySelector<HTMLElement>('.card [aria-label="关闭"]')!.click()
  await permission.waiting[1]!.answer(question)
  expect(document.body.innerText).not.toContain(question.msg)
})

it('says that somebody is not there any more, which no second try would change', async () => {
  // Here the service did respond, with status 200 around the code 404, so the card offers no
  // reload.
  const gone = new ServiceError({ code: 404, message: '用户不存在', response: { status: 200 } })
  vi.spyOn(contacts, 'getTenantList').mockResolvedValueOnce(gone)
  await open({ id: '2001' })
  expect(document.querySelector('.card')!.textContent).toContain('该用户不存在')
  expect(document.querySelector('.card')!.textContent).not.toContain('重新加载')
})

it('can be closed while it loads, says what failed, and keeps whom it showed', async () => {
  // This promise never settles, which keeps the card loading while it is closed.
  const tenants = vi.spyOn(contacts, 'getTenantList').mockReturnValueOnce(new Promise(() => {}))
  await open({ id: '2001' })
  document.querySelector<HTMLElement>('.card [aria-label="关闭"]')!.click()
  expect(cards()).toEqual([])

  const superior = { name: 'superior_info', title: '上级', value: { memberId: 3, name: '老板' } }
  answerWith(id => infoOf(id, {}, { information: [superior] }))
  // Only the next call fails; the reload after it gets the usual tenants again.
  tenants.mockResolvedValueOnce(busy)
  await open({ id: '2001' })
  expect(document.body.innerText).toContain('服务繁忙')
  await press('重新加载')
  tenants.mockResolvedValueOnce(busy)
  // The superior cannot be loaded, so the card goes on showing 2001.
  await press('老板')
  expect(text()).toContain('名2001')
  const callback = vi.fn()
  await open({ id: '2002', callback })
  await press('发消息')
  // Starting the chat closes the card of 2002, and the one of 2001 below it remains.
  expect([callback.mock.calls, cards().length]).toEqual([[[{ id: '2002', type: 'chat' }]], 1])
})

it('sends the card to whom the user picks, and comes back when the picker is closed', async () => {
  answerWith(id => infoOf(id, {}, { avatar: 'a.png' }))
  await open({ id: '2001' })
  const layer = document.querySelector<HTMLElement>('.layer')!
  await press('分享名片')
  // The card is hidden rather than closed while the picker is open, and closing the picker brings
  // it back.
  await vi.waitFor(() => expect(layer.style.display).toBe('none'))
  dialogs[0]!.onClose!()
  await vi.waitFor(() => expect(layer.style.display).toBe(''))

  // Sends nothing and calls no callback, so the test decides when each message has arrived.
  const sent = vi.spyOn(world.cache.getMessageManager(), 'sendTextMessage').mockImplementation(() => {})
  // Somebody without a common tenant is filtered out, and with no target left nothing is sent.
  world.cache.getRosterManager().noCommonTenantRosterId['9'] = true
  await press('分享名片')
  dialogs[1]!.meta!.onConfirm!({ members: [{ memberId: '9', name: '外人' }] })
  expect(sent).not.toHaveBeenCalled()
  dialogs[1]!.meta!.onConfirm!({ members: [{ memberId: '2002' }], groups: [{ imGroupId: 'group_7_1' }] })
  // Both messages are started before onConfirm first waits, so the drafts can be read without a
  // flush.
  const [first, second] = sent.mock.calls.map(([draft]) => draft)
  expect([first, second]).toMatchObject([
    { id: '2002', type: 'chat', content: '名2001', extend: { from_id: '2001', forbid_forward: false } },
    { id: 'group_7_1', type: 'groupchat' },
  ])
  first!.success!(undefined)
  await flushPromises()
  // One of two recipients has the card, which is not enough to close it.
  expect(cards().length).toBe(1)
  second!.success!(undefined)
  await flushPromises()
  expect(cards().length).toBe(0)
})

it('opens the page about the user, and neither chat nor request where the company forbids it', async () => {
  answerWith(infoOf)
  // Lists 2001 for both restrictions, on chatting and on asking for friendship.
  clientSession.executiveInfo(JSON.stringify({ sendMsgMemberIds: ['2001'], addFriendMemberIds: ['2001'] }))
  const opened = vi.fn<(request: { data: { url: string } }) => void>()
  pageActions.handleWebWindowOpen.ownedBy(async () => opened)
  const callback = vi.fn()
  await open({ id: '1001', callback })
  await press('编辑')
  expect(opened.mock.calls[0]![0].data).toMatchObject({
    url: expect.stringContaining('/personalinfonew?'),
    tenantId: 'home',
  })
  await open({ id: '2001', callback })
  await press('发消息')
  expect(document.body.innerText).toContain('您无权对该用户发起会话')
  await press('加好友')
  expect(document.body.innerText).toContain('此用户禁止添加好友')
  // Neither refusal reaches the callback, and both cards stay open.
  expect([callback.mock.calls, cards().length]).toEqual([[], 2])
  // The session is shared between tests and untouched by restoring mocks, so the restriction is
  // taken back here.
  clientSession.executiveInfo('')
})

it('follows what happens to the contact while it is open', async () => {
  answerWith(infoOf)
  await open({ id: '2001' })
  const rosters = world.cache.getRosterManager()
  const shown: string[] = []
  // The steps run from a request sent, through one received, to a friendship. Each sets the
  // earlier flag back to 0.
  for (const change of [{ ask: 1 }, { ask: 0, recv: 1 }, { recv: 0, subscription: 'both' }]) {
    rosters.updateCache({ id: '2001', subscription: 'none', ...change })
    // An update of the work status alone must not disturb the relation set just before.
    rosters.updateCache({ id: '2001', workStatus: { description: '开会' } })
    await world.pass(16)
    shown.push(buttons('.foot')[0]!)
  }
  expect(shown).toEqual(['正在申请添加好友', '请求添加您为好友', '取消好友'])
  expect(text()).toContain('开会')
})

it('turns a special follow over once, however often it is clicked', async () => {
  answerWith(infoOf)
  const follow = held<object, object>()
  const asked = vi.spyOn(contacts, 'interestOrCancel').mockImplementation(follow.ask)
  // The list of followed members cannot be refreshed, yet the button still turns, because the
  // request itself succeeded.
  vi.spyOn(serviceApi.pile, 'getMyfollowMembers').mockResolvedValue(busy)
  await open({ id: '2001' })
  await press('设为特别关注')
  // The first request is unanswered, so this click must not send another, which would turn the
  // follow back.
  await press('设为特别关注')
  await follow.waiting[0]!.answer({})
  expect([asked.mock.calls, buttons('.actions')]).toEqual([
    [[{ memberId: '2001' }]],
    ['分享名片', '取消特别关注'],
  ])
})

it('says whom the user follows when nobody has answered the request', async () => {
  const database = openDatabase()
  connectDatabase(database.host)
  answerWith(infoOf)
  vi.spyOn(contacts, 'interestOrCancel').mockResolvedValue(busy)
  const followed = vi.spyOn(serviceApi.pile, 'getMyfollowMembers')
  await open({ id: '2001' })
  // With the outcome unknown, the list of followed members decides. The first round contains 2001,
  // so the button offers to cancel; the second is empty, so it offers to follow again.
  for (const [dataList, next] of [
    [[{ memberId: 2001 }], '取消特别关注'],
    [[], '设为特别关注'],
  ] as const) {
    followed.mockResolvedValue({ dataList: [...dataList] })
    await press('特别关注')
    // Index 1, because the button for sharing comes first.
    await vi.waitFor(() => expect(buttons('.actions')[1]).toBe(next))
  }
  database.close()
})

it('lists the sub-agents for the name typed last, and goes on with a page that failed', async () => {
  // The end of the list counts as seen, so the next page is asked for without scrolling.
  stubEndInSight()
  const info = { ...agent({ digitalChildListSize: 3 }) }
  answerWith(id => (id === '8001' ? infoOf(id, info, isAgent) : infoOf(id, agent(), isAgent)))
  const list = held<{ pageNum: number; keyword?: string }, { dataList: object[]; total: number }>()
  vi.spyOn(contacts, 'getSubIpaStaff').mockImplementation(list.ask)
  const sub = (memberId: string) => ({ memberId, vltUserId: memberId, name: `<b>子${memberId}`, hasAuth: 0 })
  await open({ vltUserId: '8001' })
  await press('含子智能体')

  const field = document.querySelector<HTMLInputElement>('.degree input')!
  // Together with the opening of the list this makes three questions for page 1: without a name,
  // with '子', and with the field emptied.
  for (const typed of ['子', '']) {
    field.value = typed
    field.dispatchEvent(new Event('input'))
    await flushPromises()
  }
  await list.waiting[2]!.answer({ dataList: [sub('1'), sub('2')], total: 3 })
  // The late answer for '子' is dropped: the count stays at the 2 rows loaded, neither 1 nor the
  // total of 3.
  await list.waiting[1]!.answer({ dataList: [sub('7')], total: 1 })
  expect(text()).toContain('子智能体（2）')
  await list.waiting[3]!.answer(busy)
  await press('重新加载')
  // The second page repeats sub-agent 2, as may happen when a list shifts between requests.
  await list.waiting[4]!.answer({ dataList: [sub('2'), sub('3')], total: 9 })
  await list.waiting[5]!.answer({ dataList: [], total: 9 })
  // Page 2 appears twice because its first try failed; the empty page 3 ends the list although the
  // total says 9.
  expect(list.waiting.map(({ query }) => query.pageNum)).toEqual([1, 1, 1, 2, 2, 3])

  // The name is shown literally, tags included. With hasAuth 0 this agent offers nothing at the
  // foot.
  await press('<b>子3')
  expect(buttons('.foot')).toEqual([])
  document.querySelector<HTMLElement>('.card [aria-label="返回"]')!.click()
  await flushPromises()
  // The reopened list has no answer yet and so counts 0; its heading leads back to the agent with
  // its buttons.
  await press('子智能体（0）')
  expect(buttons('.foot')).toEqual(['添加为常用智能体', '发消息'])
})

it('reads the lines of the service', () => {
  // Covers the shapes a value can have: a record, a list whose first entry counts, a number, and
  // nested part-time posts.
  const lines = linesOf([
    { name: 'main_dept_name', title: '部门', value: { id: 1, name: '研发', canClick: true } },
    { name: 'org_leader', title: '领导', value: [{ name: '王总' }, { name: '李总' }] },
    { name: 'subordinate_count', title: '下属', value: 6 },
    { name: 'empty', title: '空', value: '' },
    { name: 'none', title: '零', value: 0 },
    {
      name: 'parttime',
      value: [
        [
          { name: 'parttime_dept', title: '兼职部门', value: { id: 9, name: '专项组' } },
          { name: 'x', title: '无' },
        ],
        [],
        'x',
      ],
    },
  ])
  // The rows with '' and 0 are gone, as is the post line without a value. The 6 gains its unit
  // and, like the part-time department, gets its arrow by name.
  expect(lines.map(({ title, text: said, hasArrow }) => [title, said, hasArrow])).toEqual([
    ['部门', '研发', true],
    ['领导', '王总', false],
    ['下属', '6人', true],
    ['兼职部门', '专项组', true],
  ])
})
