/*
 * Drives the dialog for a new group from outside, through its DOM, and checks what reaches the
 * service, the cache and the message page. The service calls are spied on and answer from the
 * fixtures below; createGroup is a mock, so no group is made anywhere. The member picker and the
 * phone dialog are replaced by owners that only store their arguments in picker and phone, and a
 * test plays the user by calling the stored callbacks. Each test calls open first, which sets
 * dialog for the helpers, and beforeEach renews store, cache and default answers.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { SafeGuardConfig } from '#common/actions/login'
import type { LaunchGroupChatOptions } from '#common/actions/contacts'
import { $eventbus } from '#common/eventbus'
import type { MemberPickerSettings } from '#common/hostedPages'
import { pageActions } from '#common/pageActions'
import { ServiceError, serviceApi } from '#http'
import { createGroup } from '#http/callbacks/groups'
import { createTestCache } from '#im/cache/testing/testCache'
import type { StoredGroup } from '#im/database'
import { connectStore, useUserStore } from '#web/base'
import { openLaunchGroupChatDialog } from './openLaunchGroupChatDialog'

vi.mock(import('#http/callbacks/groups'), async original => ({
  ...(await original()),
  createGroup: vi.fn(),
}))

/**
 * Service calls hand back an error as a resolved value, which isError tells apart, so this is used
 * with mockResolvedValue and not as a rejection.
 */
const refused = new ServiceError({ code: 5, message: '服务忙', response: { status: 200 } })
const isInSameSpace = vi.spyOn(serviceApi.contacts, 'isInSameSpace')
const checkSecurityPopup = vi.spyOn(serviceApi.group, 'checkSecurityPopup')
const getConfigInfo = vi.spyOn(serviceApi.group, 'getConfigInfo')
vi.spyOn(serviceApi.pile, 'getMyInfo').mockResolvedValue({ outUserFlag: false, outerUserFlag: false })
vi.spyOn(serviceApi.contacts, 'getOuterUserType').mockResolvedValue(refused)

/**
 * The spaces that all members share. The first of them, 7, becomes the choice for an inner group.
 */
const together = {
  isInGroup: true,
  qzList: [
    { id: '7', name: '星河科技', ytenantId: 't7' },
    { id: '8', name: '蓝海创新', ytenantId: 't8' },
  ],
}
const apart = { isInGroup: false, qzList: [] }
const ids = { id: 'group_7_51', imGroupId: 'group_7_51', gid: 51, qzId: 7, ytenantId: 't7' }
const created = { ...ids, groupType: 1, name: '筹备', public: 1, photo: '', description: '', superFlag: 0 }

let picker: MemberPickerSettings
// Keeps the settings with which the picker was opened, so that a test can call onConfirm in the
// user's place.
pageActions.openWebDialog.ownedBy(async () => ({ meta }) => {
  picker = meta!
  return { close() {} }
})
let phone: SafeGuardConfig
// Keeps callback and closed, so a test decides whether the phone confirms or the dialog is just
// shut.
pageActions.openSafeGuardDialog.ownedBy(async () => config => {
  phone = config
  return { close() {} }
})

const goToMessage = vi.fn()
let world: ReturnType<typeof createTestCache>
let cache: (typeof world)['cache']
let dialog: ReturnType<typeof openLaunchGroupChatDialog>

beforeEach(() => {
  // Clears the recorded calls, because several tests count them or look at the last one. The
  // default answers are set again further down.
  vi.clearAllMocks()
  setActivePinia(createPinia())
  connectStore()
  // The user's own space is 8 while the first shared space is 7, so qz_id in a request shows which
  // kind of group was made: 7 for inner, 8 for cooperation.
  const userInfo = { member_id: '1001', name: '张三', qz_id: '8', tenant_id: 't7', token: 't' }
  useUserStore().update_userinfo({ userInfo })
  world = createTestCache()
  cache = world.cache
  // The size limit is looked up by the tenant of the chosen space. Space 7 leads to t7 here, and
  // so to the limit of 5 from getConfigInfo.
  cache.getDigestManager().updateSpaceCache([
    { id: '7', name: '星河科技', tenantId: 't7' },
    { id: '8', name: '蓝海创新', tenantId: 't8' },
  ])
  isInSameSpace.mockResolvedValue(together)
  checkSecurityPopup.mockResolvedValue({ needPopup: false })
  getConfigInfo.mockResolvedValue({ t7: { maxNum: 5 } })
  vi.mocked(createGroup).mockResolvedValue(created)
  $eventbus.$on('goToMessage', goToMessage)
})
// The listener goes because the bus outlives a test, and the body is emptied because toasts and
// question boxes stand outside the dialog's element.
afterEach(() => {
  $eventbus.$off('goToMessage', goToMessage)
  dialog.close()
  document.body.replaceChildren()
})

/**
 * The name serves as the id too, so expected id lists can be read as names.
 */
const people = (...names: string[]) => names.map(name => ({ member_id: name, name }))

/**
 * The options come after selectedMemberArr and may replace it. The flush lets the first answer
 * about shared spaces arrive before a test goes on.
 */
async function open(names: string[], options: LaunchGroupChatOptions = {}) {
  dialog = openLaunchGroupChatDialog({ selectedMemberArr: people(...names), ...options })
  await flushPromises()
}
const find = <Kind extends HTMLElement>(selector: string) => dialog.element.querySelector<Kind>(selector)!
const says = () => dialog.element.textContent
const name = () => find<HTMLInputElement>('[aria-label="群名称"]').value
const chips = () => [...dialog.element.querySelectorAll('.chip .name')].map(chip => chip.textContent)

/**
 * Setting value from a script fires no event, so the input event is sent by hand for the form to
 * notice the text.
 */
async function write(label: string, text: string) {
  const field = find<HTMLInputElement>(`[aria-label="${label}"]`)
  field.value = text
  field.dispatchEvent(new Event('input'))
  await flushPromises()
}
async function press(selector: string) {
  find(selector).click()
  await flushPromises()
}
const confirm = () => press('.foot .theme-btn')
const turnTo = (kind: 'inner' | 'cooperation') =>
  press(`.choice:${kind === 'inner' ? 'first' : 'last'}-child input`)
/**
 * The request of the latest createGroup call, or undefined when there was none.
 */
const sent = () => vi.mocked(createGroup).mock.lastCall?.[0]

it('counts everybody once, and says what is missing', async () => {
  // Two equal entries become one, and the user is added in front: two members, one short of the
  // three needed.
  await open(['李四', '李四'])
  expect(chips()).toEqual(['张三', '李四'])
  // The fault exists already, but a row stays silent until the user has touched it or tried to
  // confirm.
  expect(says()).not.toContain('群里人太少啦')
  await confirm()
  expect(says()).toContain('群里人太少啦！至少需要3位成员')
  expect(says()).toContain('请填写群名称，不能为空哦')
  // Both rows complain, yet the toast takes the fault of the members, which goes before that of
  // the name.
  expect(document.body.textContent).toContain('请选择至少3人')

  const opener = find('[aria-label="选择成员"]')
  opener.focus()
  await press('[aria-label="选择成员"]')
  // Opening the picker must leave the keyboard focus on the button that opened it.
  expect(document.activeElement).toBe(opener)
  expect(picker).toMatchObject({
    maxSelectCount: 5,
    haveSelected: { members: [{ member_id: '1001', isRequired: true }, { member_id: '李四' }] },
  })
  // The user and five others make six, one above the limit of 5. Without e there are five, which
  // just fits.
  picker.onConfirm!({ members: people('1001', 'a', 'b', 'c', 'd', 'e') })
  await flushPromises()
  expect(says()).toContain('当前租户允许创建的最大群人数为5，请重新确认群成员')
  await press('[aria-label="移除 e"]')
  expect(says()).not.toContain('请重新确认群成员')
  await press('[aria-label="清空"]')
  // Clearing leaves the user, who cannot be taken out of a group of his own.
  expect(chips()).toHaveLength(1)
  expect(createGroup).not.toHaveBeenCalled()
})

it('asks before Escape throws away what was written', async () => {
  await open(['李四', '王五'])
  const escape = async () => {
    $eventbus.$emit('dialogOnKeyDown', 27)
    await flushPromises()
  }
  // Clicks in the last matching box, so that one left over from an earlier question is not
  // answered instead.
  const answer = async (button: string) => {
    ;[...document.querySelectorAll<HTMLElement>(`.confirm-wrapper ${button}`)].at(-1)!.click()
    await flushPromises()
  }
  // Drops the picker of an earlier test; the callback used below can then only come from the one
  // opened here.
  picker = {} as typeof picker
  await press('[aria-label="选择成员"]')
  picker.onConfirm!({ members: people('李四', '赵六') })
  await flushPromises()
  await escape()
  expect(document.body.textContent).toContain('您填写的内容尚未保存')
  await answer('.fs-btn:not(.theme-btn)')
  expect(dialog.element.isConnected).toBe(true)
  await escape()
  await answer('.theme-btn')
  expect(dialog.element.isConnected).toBe(false)
})

it('creates one inner group, enters it, and keeps the form when the service refuses', async () => {
  await open(['李四', '王五'])
  await write('群名称', ' 筹备 ')
  // One character more than the introduction may have. The field is expected to hold 20
  // afterwards.
  await write('群简介', '一'.repeat(21))
  await press('[aria-label="新成员进入验证"]')
  // Only the first request is refused. The next one falls back to the default answer, so the same
  // form can be confirmed again.
  vi.mocked(createGroup).mockResolvedValueOnce(refused)
  await confirm()
  expect(document.body.textContent).toContain('服务忙')
  expect([name(), find<HTMLInputElement>('[aria-label="群简介"]').value]).toEqual([' 筹备 ', '一'.repeat(20)])

  // Two clicks without a pause between them. Together with the refused request that makes two
  // calls, not three, because a confirmation that is running keeps out a second.
  find('.foot .theme-btn').click()
  await confirm()
  expect(createGroup).toHaveBeenCalledTimes(2)
  // The name goes out with its blanks, as written. The space is the first shared one, 7, and the
  // ids include the user.
  expect(sent()).toMatchObject({
    memberId: 1001,
    name: ' 筹备 ',
    groupType: 1,
    qz_id: 7,
    grade: 0,
    public: 1,
    superFlag: 0,
    memberIdList: ['1001', '李四', '王五'],
    assistantList: [],
  })
  // The service answered with numbers for gid and qzId; the cache holds them as strings.
  expect(cache.getGroupManager().get('group_7_51')).toMatchObject({ gid: '51', spaceId: '7', name: '筹备' })
  expect(goToMessage).toHaveBeenCalledWith({ id: 'group_7_51', type: 'groupchat', stick: true })
  expect(dialog.element.isConnected).toBe(false)
})

it('leads nobody to a new group who has closed the form before it was made', async () => {
  let answer = (_group: typeof created) => {}
  // Leaves the request open until the test calls answer, so the form can be closed in between.
  vi.mocked(createGroup).mockReturnValue(new Promise(done => (answer = done)))
  await open(['李四', '王五'])
  await write('群名称', '筹备')
  await confirm()
  await press('.foot .fs-btn')
  answer(created)
  await flushPromises()
  // The group exists on the service all the same, so it still enters the cache; only the jump to
  // it is left out.
  expect(cache.getGroupManager().get('group_7_51')).toMatchObject({ name: '筹备' })
  expect(goToMessage).not.toHaveBeenCalled()
})

// A network error does not say whether the group was made. The group is therefore looked for among
// the stored ones, and a second request would risk a duplicate.
it.each(['at once', 'late'])('makes a group once when nobody answers, and hears of it %s', async time => {
  // Both stored groups bear the same name and creator. Only group_7_52 is new, so group_7_1 must
  // not be taken for the one just made.
  const founded = (id: string) => ({ id, name: '筹备', creater: '1001' }) as StoredGroup
  const stored = vi.spyOn(cache.getGroupManager(), 'getAll').mockResolvedValue([founded('group_7_1')])
  const hear = () => void stored.mockResolvedValue([founded('group_7_1'), founded('group_7_52')])
  const silence = new ServiceError({ code: 'ERR_NETWORK', message: '网络异常，请检查网络' })
  vi.mocked(createGroup).mockResolvedValue(silence)
  await open(['李四', '王五'])
  await write('群名称', '筹备')
  await confirm()
  if (time === 'at once') hear()
  await world.pass(1000)
  // In the late case the form is still open after this second, and the next confirm finds the
  // group without calling createGroup again.
  expect(dialog.element.isConnected).toBe(time === 'late')
  if (time === 'late') {
    hear()
    await confirm()
  }
  expect(dialog.element.isConnected).toBe(false)
  expect(createGroup).toHaveBeenCalledOnce()
  expect(goToMessage).toHaveBeenCalledWith({ id: 'group_7_52', type: 'groupchat', stick: true })
})

it('makes no inner group with people from outside while the service still looks at them', async () => {
  let answer = (_shared: typeof together) => {}
  // The first look at the members stays unanswered until answer is called, by which time the
  // members have changed.
  isInSameSpace.mockReturnValueOnce(new Promise(done => (answer = done)))
  await open(['李四', '王五', '赵六'], { autoEnter: false })
  await write('群名称', '筹备')
  let answerLater = () => {}
  // Queued for the second look, which the removal of 赵六 starts. The confirm that follows has to
  // wait for this one.
  isInSameSpace.mockReturnValueOnce(new Promise(done => (answerLater = () => done(apart))))
  await press('[aria-label="移除 赵六"]')
  await confirm()
  // This answer belongs to the old members. Had it counted, an inner group in space 7 would have
  // been made.
  answer(together)
  await flushPromises()
  expect(createGroup).not.toHaveBeenCalled()
  answerLater()
  // Several awaits lie between the answer and the request, so the test polls instead of relying on
  // one flush.
  await vi.waitFor(() => expect(createGroup).toHaveBeenCalled())
  // The present members share no space, so the form turned to cooperation by itself, with the
  // user's own space 8 and no description.
  expect(sent()).toMatchObject({ groupType: 2, qz_id: 8, public: 1, memberIdList: ['1001', '李四', '王五'] })
  expect(sent()).not.toHaveProperty('description')
  expect(goToMessage).not.toHaveBeenCalled()
})

it('asks once more who shares a space when that has failed, and makes an inner group only of those', async () => {
  // Every look fails, the one at opening as well as the one that confirm starts again, so the kind
  // stays unsettled and nothing is sent.
  isInSameSpace.mockResolvedValue(refused)
  await open(['李四', '王五'])
  await write('群名称', '筹备')
  await confirm()
  expect(createGroup).not.toHaveBeenCalled()
  isInSameSpace.mockResolvedValue(together)
  await confirm()
  expect(sent()).toMatchObject({ groupType: 1, qz_id: 7 })
})

it('remembers space, name and introduction under each kind', async () => {
  await open(['李四', '王五'])
  await write('群简介', '发布')
  const shown = () => [name(), find('.space').textContent, says().includes('群简介')]
  expect(shown()).toEqual(['', expect.stringContaining('星河科技'), true])
  await turnTo('cooperation')
  // The usual name lists the others without the user. It appears under cooperation only, since an
  // inner group has none.
  expect(shown()).toEqual(['李四、王五', expect.stringContaining('蓝海创新'), false])
  await press('[aria-label="移除 李四"]')
  // The removal made the service look again, and its answer turned the form back to inner, hence
  // the second turn.
  await turnTo('cooperation')
  expect(name()).toBe('王五')
  await write('群名称', '筹备')
  await turnTo('inner')
  // A name the user wrote holds under both kinds, unlike the usual one.
  expect(shown()).toEqual(['筹备', expect.stringContaining('星河科技'), true])
  expect(find<HTMLInputElement>('[aria-label="群简介"]').value).toBe('发布')
})

it('waits for the phone where the company wants that', async () => {
  checkSecurityPopup.mockResolvedValue({ needPopup: true })
  await open(['李四', '王五'])
  await write('群名称', '筹备')
  await confirm()
  // Closed without an answer: the key is undefined, and the creation ends there.
  phone.closed!()
  await flushPromises()
  expect(createGroup).not.toHaveBeenCalled()
  await confirm()
  // The first of the two calls settles the wait, so the closing that follows cannot take the key
  // back.
  void phone.callback({ securityKey: 'proof' })
  phone.closed!()
  await confirm()
  expect(vi.mocked(createGroup).mock.calls).toMatchObject([[{ securityKey: 'proof' }]])
})

it('makes a super group with the company’s assistants, who stay in it', async () => {
  cache.getRosterManager().updateTenantAiAssists([{ memberId: '9' }, { memberId: '10' }])
  const staff = { member_id: '9', name: '小星', isDigitalStaff: 1 }
  const other = { member_id: '10', name: '秘书', isDigitalStaff: 2 }
  // The empty list is overridden by selectedMemberArr, as two entries need isDigitalStaff.
  await open([], {
    selectedMemberArr: [...people('1001'), staff, other, ...people('李四')],
    teamDialogAddition: { type: 'superGroup' },
  })
  await press('[aria-label="选择成员"]')
  expect(picker).toMatchObject({ tenantId: 't7', tabKeys: expect.arrayContaining(['assistant']) })
  await write('群名称', '筹备')
  await confirm()
  // Assistants are kept out of the ids that are checked and sent. 9 travels in assistantList,
  // while 10 appears in neither list.
  expect(checkSecurityPopup.mock.lastCall![0].memberIdList).toEqual(['1001', '李四'])
  expect(sent()).toMatchObject({ superFlag: 1, assistantList: ['9'], memberIdList: ['1001', '李四'] })
})
