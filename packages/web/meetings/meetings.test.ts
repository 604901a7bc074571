/*
 * Drives the meeting code from its entrances, such as a request to start, a callback of the
 * provider's program, a push or an invitation, and looks at what comes out: calls to a fake shell,
 * calls to the service and words on the page. Before each test the page, the store, the shell and
 * the service's answers are set up anew with everything going well, so a test states only what
 * differs. Much happens later than the call that began it, hence the flushes and, where time
 * itself matters, the fake timers.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { fakeShell } from '#common/testing/fakeShell'
import { emptyStore, vuexBridge } from '#common/vuexBridge'
import type { MeetingRequest, TencentCallbackRecord } from '#constant/meetings'
import { ServiceError, serviceApi } from '#http'
import type { IMMessage } from '#im/cache/messages/message'
import { createTestCache } from '#im/cache/testing/testCache'
import type { MeetingConfig } from '#http/meetingCenter'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { loadingControl, useOutsideClick } from '#web/base'
import { handleMeetingDesktopMessage } from './call/incomingCalls'
import { callOthers } from './callOthers'
import { inviteMember } from './invitations'
import { startVideoMeeting } from './startMeeting'
import { hasMeetingAuth } from './support'
import { tencentMeetingCallback } from './tencentCallbacks'

/**
 * `vi.mock` is moved above the imports, so the function it hands out has to be hoisted too, or it
 * would not exist yet.
 */
const { syncZhumuUser } = vi.hoisted(() => ({ syncZhumuUser: vi.fn() }))
vi.mock('#http/callbacks/meetingAccount', () => ({ syncZhumuUser }))

const [zhumu, tencent] = [0, 1]
const [start, join, castPage] = [0, 1, 2]
/**
 * A refusal is an answer (status 200) and goes to the user. The outage below (503) serves where a
 * call is expected to be repeated by itself.
 */
const refusal = new ServiceError({ code: 500, message: '服务繁忙', response: { status: 200 } }) as never
const outage = new ServiceError({ code: 503, message: '服务不可用', response: { status: 503 } }) as never
const token = { sdkId: 'id', sdkToken: 't', ssoURL: 'https://sso/', idToken: 'i' }
const account = { zak: 'z', userId: 'u', personalMeetingNo: '482 913' }
const { meetingCenter } = serviceApi

/**
 * The shell's handler reads this variable at each question, so a test can change a field in its
 * midst.
 */
let running = { tencentCode: 0, zhumuCode: 0 }
let shell: ReturnType<typeof fakeShell>

const config = (types: number[], defaultType: number, grey = 1): MeetingConfig => ({
  tenant: { supportTypes: [tencent, zhumu], grey },
  user: { supportTypes: types, defaultType },
})

beforeEach(() => {
  // What an earlier test left waiting would otherwise still be on the page.
  loadingControl.close()
  document.body.innerHTML = ''
  setActivePinia(createPinia())
  vuexBridge.connect({ ...emptyStore, userInfo: { member_id: '1001', tenant_id: 'home', name: '张三' } })
  running = { tencentCode: 0, zhumuCode: 0 }
  shell = fakeShell({
    'inZhumuOrTencent-meeting': () => running,
    'tencent-isSDKInit': () => true,
    'tencent-launch': () => undefined,
    'zhumu-start': () => undefined,
    'tencent-showMeetingView': () => undefined,
    'app-getPath': () => '/data',
    'get-resource-path': () => '/client',
    'shell-openExternal': () => undefined as never,
    'win-show': () => undefined as never,
    'win-focus': () => undefined as never,
    'win-setAlwaysOnTop': () => undefined as never,
  })
  Object.assign(globalThis, { korvane: shell.korvane, renderer: shell.renderer })
  Object.assign(shell.korvane, { dataSync: { send: async () => {} } })
  // These are the lasting answers. A test that puts a `Once` answer before them gets one failure,
  // and success at the next asking.
  vi.spyOn(meetingCenter, 'getMeetingToken').mockResolvedValue({ token })
  vi.spyOn(meetingCenter, 'joinMeeting').mockResolvedValue(undefined as never)
  vi.spyOn(meetingCenter, 'afterCreateCall').mockResolvedValue(undefined)
  vi.spyOn(meetingCenter, 'responseMeetingCall').mockResolvedValue(undefined as never)
  // Set before each test, because one of them makes it fail for good.
  syncZhumuUser.mockImplementation(({ success }) => success(account))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * Shaped like a stored message: `cardsIn` reads the content as JSON and looks for the meeting
 * under `extend.customData`.
 */
const cardOf = (meetingId: string) => JSON.stringify({ extend: { customData: { meetingId } } })
/**
 * The first argument of the latest call by that name, or undefined if there was none.
 */
const asked = (name: string) => shell.calls.findLast(call => call.name === name)?.args[0]
const screen = () => document.body.textContent ?? ''

/**
 * Returns only after the queued promise callbacks have run, so the caller can look at shell and
 * screen straight away.
 */
async function request(given: MeetingRequest, answer: MeetingConfig | typeof refusal) {
  vi.spyOn(meetingCenter, 'getMeetingConfig').mockResolvedValue(answer)
  await startVideoMeeting(given)
  await flushPromises()
}

// Each row gives a request, the configuration the service answers with, the shell call expected
// and the fields it must carry. '123 456-789' has to arrive as '123456789', a link unchanged, and
// the account's '482 913' as the number 482913. In the first row `grey` is 0, so the default
// provider is taken although two are supported.
it.each<[string, MeetingRequest, MeetingConfig, action: string, data: object]>([
  [
    'the default where the tenant lets nobody choose',
    { inviteType: start },
    config([tencent, zhumu], zhumu, 0),
    'zhumu-start',
    { meetingNum: 482913, type: start },
  ],
  [
    'the digits of a number',
    { inviteType: '1', meetingCode: '123 456-789', openType: tencent },
    config([tencent], tencent),
    'tencent-launch',
    { inviteType: join, joinInfo: { meeting_code: '123456789' } },
  ],
  [
    'a whole link',
    { inviteType: join, meetingCode: 'https://meet.example/12', openType: tencent },
    config([tencent], tencent),
    'tencent-launch',
    { joinInfo: { meeting_code: 'https://meet.example/12' } },
  ],
  [
    'casts at the one provider that has rooms',
    { inviteType: castPage },
    config([zhumu], zhumu),
    'tencent-launch',
    { inviteType: castPage },
  ],
  [
    'the page of a meeting whose provider is not for him',
    { inviteType: join, meetingCode: 1, openType: tencent, joinUrl: 'https://meet.example/1' },
    config([zhumu], zhumu),
    'shell-openExternal',
    { url: 'https://meet.example/1' },
  ],
])('opens %s', async (_what, given, answer, action, data) => {
  await request(given, answer)
  // Fields that a row does not name are not compared.
  expect(asked(action)).toMatchObject(data)
})

// Both requests run at the same time, as after a double click. The title occurs once on the page
// if splitting by it gives two pieces.
it('lets the user choose once, however often the button was pressed', async () => {
  // With two providers the dialog reads the cached plan, so a database must be there.
  const database = openDatabase()
  createTestCache({ DBManager: connectDatabase(database.host) })
  // No record means no personal number, which leaves the dialog with a plain start.
  vi.spyOn(meetingCenter, 'personalMeetingConfig').mockResolvedValue(undefined as never)
  const both = config([tencent, zhumu], tencent)
  await Promise.all([request({ inviteType: start }, both), request({ inviteType: start }, both)])
  expect(screen().split('发起会议')).toHaveLength(2)
  await database.close()
})

it('keeps the page waiting for a slow service, and starts nothing for whoever gives up', async () => {
  vi.useFakeTimers()
  const wait = () => document.querySelector<HTMLElement>('#customWaitLoading')
  for (const [isPatient, launches] of [
    [true, 1],
    [false, 0],
  ] as const) {
    // Both rounds share one shell, so the first round's launch must not count in the second. The
    // array is emptied in place, since the shell keeps writing to it.
    shell.calls.length = 0
    let answer = (_config: MeetingConfig) => {}
    // The promise runs its function at once, so from here on `answer` settles the service's reply.
    vi.spyOn(meetingCenter, 'getMeetingConfig').mockReturnValue(new Promise(resolve => (answer = resolve)))
    const started = startVideoMeeting({ inviteType: castPage })
    await vi.advanceTimersByTimeAsync(1000)
    expect(wait()).not.toBeNull()
    // The click comes before the answer: the configuration still arrives, but must no longer
    // launch anything.
    if (!isPatient) wait()!.click()
    answer(config([tencent], tencent))
    await started
    expect(shell.calls.filter(({ name }) => name === 'tencent-launch')).toHaveLength(launches)
  }
})

it('asks again for a number that the service does not know, which is there to be mended', async () => {
  const database = openDatabase()
  createTestCache({ DBManager: connectDatabase(database.host) })
  // Refused once; the second confirmation meets the lasting answer and succeeds.
  vi.mocked(meetingCenter.joinMeeting).mockResolvedValueOnce(refusal)
  await request({ inviteType: join }, config([tencent, zhumu], tencent))
  const field = () => document.querySelector<HTMLInputElement>('.live-dialog .code')!
  // Unlike `submit()`, this fires the submit event, for which the form's handler waits.
  const confirm = () => document.querySelector<HTMLFormElement>('.live-dialog form')!.requestSubmit()
  field().value = '123456780'
  // Setting `value` from code fires no event, so the component would not learn of the number.
  field().dispatchEvent(new Event('input'))
  confirm()
  await vi.waitFor(() => expect(meetingCenter.joinMeeting).toHaveBeenCalled())
  await flushPromises()
  // The number has survived the refusal, so the user can correct it instead of typing it anew.
  expect(field().value).toBe('123456780')
  confirm()
  await vi.waitFor(() => expect(asked('tencent-launch')).toMatchObject({ inviteType: join }))
  await database.close()
})

it('says why nothing starts', async () => {
  const said = async (given: MeetingRequest, answer: MeetingConfig | typeof refusal) => {
    // Words of the request before would otherwise satisfy the next expectation.
    document.body.innerHTML = ''
    await request(given, answer)
    return screen()
  }
  // An address that is no web page. Where the provider is not for the user a link may be opened
  // instead, as in the table above, but this one must not be.
  const local = 'file:///etc/passwd'
  expect(await said({}, refusal)).toContain('会议配置获取失败')
  expect(await said({ openType: tencent, joinUrl: local }, config([zhumu], zhumu))).toContain('暂不支持')
  syncZhumuUser.mockImplementation(({ error }) => error())
  expect(await said({}, config([zhumu], zhumu))).toContain('会议账号获取失败')
  running.zhumuCode = 1
  expect(await said({}, config([zhumu], zhumu))).toContain('目前已在视频会议中')
  // The calls were not emptied in between, so this covers all four requests.
  const actions = shell.calls.map(({ name }) => name)
  expect(actions).not.toContain('zhumu-start')
  expect(actions).not.toContain('shell-openExternal')
})

// Configuration, join and token each fail once, so three repeats must fit into the two seconds.
it('asks again for what a meeting needs while the service is away for a moment', async () => {
  vi.useFakeTimers()
  vi.spyOn(meetingCenter, 'getMeetingConfig')
    .mockResolvedValueOnce(outage)
    .mockResolvedValue(config([tencent], tencent))
  vi.mocked(meetingCenter.joinMeeting).mockResolvedValueOnce(outage)
  vi.mocked(meetingCenter.getMeetingToken).mockResolvedValueOnce(outage)
  // Not awaited: the repeats wait for timers that only the next line moves on.
  void startVideoMeeting({ inviteType: join, meetingCode: '12' })
  await vi.advanceTimersByTimeAsync(2000)
  expect(asked('tencent-launch')).toMatchObject({ joinInfo: { meeting_code: '12' } })
})

// The refusal counts as false but is not remembered, so the second call asks again. Its true is
// remembered, so the third call asks nobody and the service has heard two questions.
it('asks again for an authority that could not be had', async () => {
  const question = vi.spyOn(meetingCenter, 'getMeetingAuth').mockResolvedValueOnce(refusal)
  question.mockResolvedValue(true)
  expect([await hasMeetingAuth('t'), await hasMeetingAuth('t'), await hasMeetingAuth('t')]).toEqual([
    false,
    true,
    true,
  ])
  expect(question).toHaveBeenCalledTimes(2)
})

it('shows a refused login to whoever waits for it', async () => {
  const msg = JSON.stringify({ func: 'OnLogin', code: '-5003', msg: { tips: '账号异常' } })
  // `msg` is JSON text inside the record, while `extend` is the request that the login belonged
  // to.
  const hear = (extend?: MeetingRequest) =>
    tencentMeetingCallback({ action: 'tencent-callback', data: { extend, msg } })
  // Without a request nobody is waiting, so the page stays empty.
  await hear()
  expect(screen()).toBe('')
  await hear({ inviteType: start })
  expect(screen()).toContain('视频会议认证失败: 账号异常, 错误码:-5003')
})

it('reports a meeting that was entered, and no other', async () => {
  const entered = vi.fn()
  // The action is owned by a loader that answers with the function to run, hence a function
  // returning `entered`.
  pageActions.resolveCliMeetingFromJoin.ownedBy(async () => entered)
  const hear = (record: TencentCallbackRecord) =>
    tencentMeetingCallback({
      action: 'tencent-callback',
      data: { extend: { inviteType: start, chatId: '2001', chatType: 'chat' }, msg: JSON.stringify(record) },
    })
  // A code other than '0' brings the provider's words to the screen and counts as no meeting.
  await hear({ func: 'OnJoinMeeting', code: '-1046', msg: '会议已结束' })
  expect(screen()).toContain('会议已结束')
  expect(entered).not.toHaveBeenCalled()
  await hear({ func: 'OnJoinMeeting', code: '0', param: { meeting_code: '12' } })
  // The number comes from the provider's record, the chat from the request; the service needs both
  // together.
  expect(meetingCenter.afterCreateCall).toHaveBeenCalledWith(
    expect.objectContaining({ meeting_code: '12', chatId: '2001', inviteType: start }),
  )
  expect(entered).toHaveBeenCalledOnce()
})

// The last column is how often the service is asked. Only a group's messages are searched for the
// card, so only there can a lost answer be told from a lost call.
it.each([
  ['a member until the service hears it', 'chat', false, 2],
  ['a group until the service hears it', 'groupchat', false, 2],
  ['a group once when only the answer was lost', 'groupchat', true, 1],
])('calls %s', async (_what, chatType, hasWorked, times) => {
  vi.useFakeTimers()
  const { cache } = createTestCache()
  const list = vi.spyOn(cache.getMessageManager(), 'getMessageList').mockReturnValue([])
  // The first call fails in each row. In the last one the card is already in the chat by then, so
  // `callOthers` finds it at the second try and asks no more.
  vi.mocked(meetingCenter.afterCreateCall).mockImplementationOnce(async () => {
    const card = { data: { extend: { customData: { meetingId: '12' } } } }
    if (hasWorked) list.mockReturnValue([card as unknown as IMMessage])
    return outage
  })
  // Not awaited, since the repeat waits for the fake clock.
  void callOthers({ inviteType: start, chatId: 'g', chatType, meeting_code: '12' })
  await vi.advanceTimersByTimeAsync(9000)
  expect(meetingCenter.afterCreateCall).toHaveBeenCalledTimes(times)
  // The second try ended well in each row, so the user is told of no failure.
  expect(screen()).toBe('')
})

// `meetingId` is what the user knows as the code and goes out as `meetingCode`; `talkingId` goes
// out as `meetingId`.
it.each([
  [
    'tencentMeeting',
    { imGroups: [{ imGroupId: 'g', imGroupName: '研发' }], invitees: ['u2001'], meetingId: 't' },
  ],
  ['liveMessage', undefined],
])('invites whom the user picked: %s', async (extendType, card) => {
  const sendInviteCard = vi.spyOn(meetingCenter, 'sendInviteCard').mockResolvedValue(undefined as never)
  const sendMessage = vi.fn()
  const { cache } = createTestCache()
  // This member shares no tenant with the user and must be missing from both kinds of invitation.
  cache.getRosterManager().noCommonTenantRosterId['3001'] = true
  // It never calls `success`, so no chat is opened afterwards.
  cache.getMessageManager().sendMessage = sendMessage
  // A picker that confirms as soon as it is opened, with two members and one group.
  pageActions.openWebDialog.ownedBy(async () => ({ meta }) => {
    const members = ['2001', '3001'].map(id => ({ memberId: id, vltUserId: `u${id}`, name: id }))
    meta?.onConfirm?.({ members, groups: [{ id: 'g', imGroupId: 'g', groupName: '研发' }] })
    return { close() {} }
  })
  await inviteMember({ meetingId: '12', talkingId: 't', joinUrl: 'https://meet/12', extendType })
  await flushPromises()
  // The first provider's cards are written by the service in one request; for the second, the user
  // sends one message to each chat.
  if (card)
    expect(sendInviteCard).toHaveBeenCalledWith(expect.objectContaining({ meetingCode: '12', ...card }))
  else
    expect(sendMessage.mock.calls.map(([{ to, type }]) => [to, type])).toEqual([
      ['2001', 'chat'],
      ['g', 'groupchat'],
    ])
  expect(sendInviteCard).toHaveBeenCalledTimes(card ? 1 : 0)
})

it('sends an invitation that failed again to those who have got no card', async () => {
  // 2002 has a card of this meeting from earlier, which must not be taken for the new one.
  const chats: Record<string, object[]> = { 2001: [], 2002: [{ id: 'old', content: cardOf('12') }] }
  const getMessageList = async ({ id }: { id: string }) => chats[id] as never
  createTestCache({ database: { message: { getMessageList } } })
  // The service does write the card for 2001, but its answer is lost.
  const sendInviteCard = vi.spyOn(meetingCenter, 'sendInviteCard').mockImplementationOnce(async () => {
    chats['2001']!.push({ id: 'new', content: cardOf('12') })
    return outage
  })
  sendInviteCard.mockResolvedValue(undefined as never)
  pageActions.openWebDialog.ownedBy(async () => ({ meta }) => {
    meta?.onConfirm?.({ members: ['2001', '2002'].map(id => ({ memberId: id, vltUserId: `u${id}` })) })
    return { close() {} }
  })
  await inviteMember({ meetingId: '12', extendType: 'tencentMeeting' })
  await vi.waitFor(() => expect(screen()).toContain('服务不可用'))
  const again = [...document.querySelectorAll('button')].find(({ textContent }) =>
    textContent?.includes('重试'),
  )
  again!.click()
  await vi.waitFor(() => expect(sendInviteCard).toHaveBeenCalledTimes(2))
  // Before, the chats held [] and ['old']; afterwards ['new'] and ['old']. Only 2002 has gained
  // nothing, so the second request names it alone.
  expect(sendInviteCard.mock.calls.map(([{ invitees }]) => invitees)).toEqual([['u2001', 'u2002'], ['u2002']])
})

it('is busy in a meeting', async () => {
  const attributes = { inviterId: '2001', meetingId: 'm', meetingCode: '12', joinUrl: '' }
  // The shell now reports a running meeting, so the call is answered with 3, busy, and no panel
  // appears.
  running.tencentCode = 1
  await handleMeetingDesktopMessage({ category: 'desktopMessage', from: 'service', attributes })
  expect(document.querySelector('.meeting-call')).toBeNull()
  expect(meetingCenter.responseMeetingCall).toHaveBeenCalledWith({
    tenantId: 'home',
    meetingId: 'm',
    result: 3,
  })
})

it('leaves open what stands beside a chat while a call is declined, also with words of one’s own', async () => {
  createTestCache()
  // The panel calls `catch` on what `play` returns, so the stub has to give a promise.
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const closed: string[] = []
  const marks = ['settingStopPropagation', 'announcementPropagation', 'fileStopPropagation']
  // Three listeners for clicks outside, each with a mark of its own, in place of the panels beside
  // a chat.
  const panels = marks.map(mark =>
    mount({
      setup: () => useOutsideClick([mark], () => void closed.push(mark), { capture: true }),
      render: () => null,
    }),
  )
  const attributes = { inviterId: '2001', meetingId: 'm', meetingCode: '12', joinUrl: '' }
  await handleMeetingDesktopMessage({ category: 'desktopMessage', from: 'service', attributes })
  // The whole way of declining with one's own words, each click in a part that the one before has
  // opened.
  for (const pressed of ['.decline', '.reply', '.own', '[role=dialog] textarea']) {
    document.querySelector<HTMLElement>(pressed)!.click()
    await flushPromises()
  }
  expect(closed).toEqual([])
  // it would lie over the words
  expect(document.querySelector<HTMLElement>('.meeting-call')!.style.display).toBe('none')
  document.querySelector<HTMLElement>('[role=dialog] footer button')!.click()
  await flushPromises()
  // A click that really is outside closes all three, which proves that they were listening all
  // along.
  document.body.click()
  expect(closed).toEqual(marks)
  // Left mounted, they would hear the clicks of later tests.
  for (const panel of panels) panel.unmount()
})

it('shows a call beside the replies to the one before, and in their place when those are sent', async () => {
  createTestCache()
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const ring = (meetingId: string) =>
    handleMeetingDesktopMessage({
      category: 'desktopMessage',
      from: 'service',
      attributes: { inviterId: '2001', meetingId, meetingCode: '12', joinUrl: '' },
    })
  const places = () =>
    [...document.querySelectorAll<HTMLElement>('.meeting-call')].map(panel =>
      panel.style.getPropertyValue('--taken'),
    )
  // Takes the first match on the page, so with two panels the earlier call is pressed.
  const press = async (button: string) => {
    document.querySelector<HTMLElement>(button)!.click()
    await flushPromises()
  }
  await ring('first')
  await press('.decline')
  await press('.reply')
  await ring('second')
  // The first call is choosing a reply, stage 3, whose height is 196, so the second starts there.
  expect(places()).toEqual(['0px', '196px'])
  // The first panel goes and leaves the list, so nothing lies before the second any more and it
  // moves to 0.
  await press('.replies header button')
  expect(places()).toEqual(['0px'])
  await press('.decline')
  await press('.reply')
  await press('.replies header button')
  expect(places()).toEqual([])
})

it('keeps a call that could not be taken, until its own caller gives up', async () => {
  createTestCache()
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const say = (category: string, meetingId: string) =>
    handleMeetingDesktopMessage({
      category,
      from: 'service',
      attributes: { inviterId: '2001', meetingId, meetingCode: '12', joinUrl: '' },
    })
  const panel = () => document.querySelector<HTMLElement>('.meeting-call')
  const accept = async (isOnHisWay: boolean) => {
    pageActions.startVideoMeeting.ownedBy(async () => () => isOnHisWay)
    panel()!.querySelector<HTMLElement>('.accept')!.click()
    await flushPromises()
  }
  await say('desktopMessage', 'first')
  // The first call still rings, so its panel gives way to this one.
  await say('desktopMessage', 'second')
  // Late word of the first caller, which must leave the second call alone.
  await say('desktopMessageRemove', 'first')
  // The meeting could not be opened: the panel stays and the service hears nothing, so the user
  // can try again.
  await accept(false)
  expect(panel()?.style.display).toBe('')
  expect(meetingCenter.responseMeetingCall).not.toHaveBeenCalled()
  await accept(true)
  expect(panel()).toBeNull()
  expect(meetingCenter.responseMeetingCall).toHaveBeenCalledWith({
    tenantId: 'home',
    meetingId: 'second',
    result: 1,
  })

  // Withdrawn by its own caller, the panel goes without any answer from the user.
  await say('desktopMessage', 'third')
  await say('desktopMessageRemove', 'third')
  expect(panel()).toBeNull()

  // the word that nobody calls any more can be lost
  vi.useFakeTimers()
  // Rung only after the clock was replaced, so that the panel's own limit of 120 seconds runs on
  // it: still there after 60, gone after another 60.
  await say('desktopMessage', 'fourth')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(panel()).not.toBeNull()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(panel()).toBeNull()
})
