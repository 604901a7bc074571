import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import type { WebDialogOptions } from '#common/hostedPages'
import { fieldsOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { connectService, startRecorder } from '#http/testing/recorder'
import { eventHandlers } from '#im/cache/intake/events'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, recordChanged } from '#web/base'
import FsGroupManage from '../management/FsGroupManage.vue'
import FsGroupSettings from './FsGroupSettings.vue'
import { loadGroupDetails } from './groupDetails'

const me = '1001'
/** The service takes no new name. */
let refused = false
/** What it does before it loses its answer. */
let lost: (() => void) | undefined
const service = await startRecorder(({ path, body }) => {
  if (lost && path.endsWith('deleteMembers')) {
    lost()
    return { status: 503 }
  }
  if (path.endsWith('addAdmins')) return { body: { code: 7, message: '管理员已满' } }
  if (path.endsWith('/update')) {
    return {
      body: refused ? { code: 7, message: '名称不合规' } : { code: 0, data: { grade: fieldsOf(body).grade } },
    }
  }
  return { body: { code: 0, data: path.includes('getInfo') ? { createdTime: 1_700_000_000, grade: 1 } : {} } }
})
afterAll(() => service.stop())

let shown: ReturnType<typeof mount> | undefined
afterEach(() => shown?.unmount())

beforeEach(() => {
  lost = undefined
  service.requests.length = 0
  setActivePinia(createPinia())
  connectStore()
  connectService(service.url, { member_id: me, tenant_id: 'home', token: 't' })
})

const person = (id: string, affiliation: string, assignAdminTime = 0) => ({
  id,
  name: `名${id}`,
  affiliation,
  assignAdminTime,
  joinDate: Number(id),
})

/** The settings of a group in which the user has that role. */
function open(id: string, role = 'member') {
  const { cache, pass } = createTestCache({
    surroundings: { page: { changed: recordChanged, changedList: recordChanged } },
  })
  const others = [person('5', 'admin', 9), person('6', 'admin', 3), person('7', 'member')]
  const members = [person('4', role === 'owner' ? 'member' : 'owner'), ...others, person(me, role)]
  const robot = { id: 'a-robot-1', affiliation: 'none', joinDate: 1 }
  const group = cache.getGroupManager().updateCache({
    id,
    name: '研发群',
    loadedInfo: true,
    numberOfMembers: 6,
    members: [robot, ...members],
  })!
  shown = mount(FsGroupSettings, { props: { entity: group }, attachTo: document.body })
  return { group, panel: shown, pass }
}

const inner = 'group_7_51'
const cooperation = 'cooperation~7~51'
const project = 'sgroup_7_project_51'

/** What not everybody sees: in the panel, and on the page of its rules. */
const restricted =
  '修改群头像,编辑 群名称,群二维码,添加,超级群,编辑 群简介,群管理员,群管理,群应用管理,群机器人管理,其他,转交群主,解散群组,退出群组'.split(
    ',',
  )
const rules = '设置群内禁言 仅群主和管理员可@所有人'
const ofRunners = '群管理 群应用管理 群机器人管理'

it.each<[id: string, role: string, there: string, rows?: string]>([
  [
    inner,
    'owner',
    `修改群头像 编辑 群名称 群二维码 添加 超级群 编辑 群简介 群管理员 ${ofRunners} 转交群主 解散群组`,
    `${rules} 群人数升级申请 新成员进入验证 是否公开`,
  ],
  [
    inner,
    'admin',
    `修改群头像 编辑 群名称 群二维码 添加 编辑 群简介 ${ofRunners} 退出群组`,
    '新成员进入验证 是否公开',
  ],
  [inner, 'member', '群二维码 添加 其他 退出群组'],
  [
    cooperation,
    'owner',
    `编辑 群名称 群二维码 添加 超级群 群管理员 ${ofRunners} 转交群主 解散群组`,
    `${rules} 群人数升级申请 新成员进入验证 隔离模式`,
  ],
  [cooperation, 'admin', `编辑 群名称 群二维码 添加 ${ofRunners} 退出群组`, '新成员进入验证'],
  [cooperation, 'member', '群二维码 添加 其他 退出群组'],
  [project, 'owner', '添加 群管理', rules],
  [project, 'admin', '添加 群管理 退出群组', ''],
  [project, 'member', '退出群组'],
  ['g51', 'owner', '编辑 群名称 群二维码 添加 群管理员 群管理 转交群主 解散群组', `${rules} 隔离模式`],
  ['g51', 'admin', '编辑 群名称 群二维码 添加 退出群组'],
  ['g51', 'member', '群二维码 添加 退出群组'],
])('shows in %s to its %s what he may do', async (id, role, there, rows) => {
  const { panel, group } = open(id, role)
  await flushPromises()
  const labels = panel
    .findAll('[aria-label], .label, .heading, .ends button')
    .map(found => found.attributes('aria-label') ?? found.text())
  expect(restricted.filter(text => labels.includes(text)).join(' ')).toBe(there)
  if (rows === undefined) return
  const groupUserCountConfig = { upgradeMaxNumList: [500, 1000] }
  const page = mount(FsGroupManage, { props: { entity: group, groupUserCountConfig } })
  expect(
    page
      .findAll('.label')
      .map(label => label.text())
      .join(' '),
  ).toBe(rows)
  page.unmount()
})

const asked = () => service.requests.map(({ path }) => path.split('/').at(-1))

it('closes the pages of an owner, and what he chooses there, with his right to them', async () => {
  const { panel, group } = open(inner, 'owner')
  const press = (text: string) =>
    panel
      .findAll('button')
      .findLast(button => button.text().includes(text))!
      .trigger('click')
  await press('群管理')
  await press('设置群内禁言')
  await press('添加禁言成员')
  await press('转交群主')
  await vi.waitFor(() => expect(document.querySelectorAll('[role=dialog]')).toHaveLength(2))

  group.owner = group.get('6')
  recordChanged(group)
  await vi.waitFor(() => expect(document.querySelectorAll('[role=dialog]').length).toBe(0))
  for (const text of ['添加禁言成员', '是否公开']) expect(panel.text()).not.toContain(text)
})

it('lists owner, administrators and members in their order, and finds them', async () => {
  const { panel } = open(inner)
  const names = () => panel.findAll('.cells .name').map(found => found.text())
  expect(names()).toEqual(['名4', '名6', '名5', '名7', '名1001', '添加'])
  expect(panel.get('.all').text()).toBe('查看全部成员 (5/500)')
  await panel.get('[aria-label="搜索姓名"]').trigger('click')
  await panel.get('input').setValue('M7')
  await vi.waitFor(() => expect(names()).toEqual(['名7']))
  await panel.get('input').setValue('谁')
  await vi.waitFor(() => expect(panel.text()).toContain('没有相关结果'))
})

it('changes members through the service, and says why it refuses', async () => {
  const { panel, group, pass } = open(inner, 'owner')
  await panel.get('.all').trigger('click')
  const row = (name: string) => panel.findAll('.member').find(found => found.text().includes(name))!
  const remove = (name: string) => row(name).get('[aria-label="移除群成员"]').trigger('click')
  await remove('名7')
  expect(row('名7').classes()).toContain('leaving')
  await remove('名7')
  await vi.waitFor(() => expect(group.get('7')).toBeUndefined())
  expect(asked().filter(path => path === 'deleteMembers')).toHaveLength(1)
  await row('名5').get('[aria-label="移除群管理员"]').trigger('click')
  await vi.waitFor(() => expect(group.getAffiliation('5')).toBe('member'))

  await row('名4').get('[aria-label="设为群管理员"]').trigger('click')
  await vi.waitFor(() => expect(document.body.textContent).toContain('管理员已满'))
  expect(group.getAffiliation('4')).toBe('member')

  $eventbus.$emit('saveCheckedOwner', '6')
  await vi.waitFor(() => expect(group.owner?.id).toBe('6'))
  expect(group.filter(({ affiliation }) => affiliation === 'owner')).toHaveLength(1)
  await pass(20)
  expect(panel.find('.ends').text()).toBe('退出群组')
})

it('tells of no failure when the group shows that only the answer was lost', async () => {
  const { group } = open(inner, 'owner')
  const remove = (id: string) => $eventbus.$emit('removeGroupMember', new Event('click'), group.get(id)!)
  const page = () => document.body.textContent
  lost = () => void group.removeMember('7')
  remove('7')
  await vi.waitFor(() => expect(group.get('7')).toBeUndefined())
  await new Promise(done => setTimeout(done, 400))
  expect(page()).not.toContain('503')
  lost = () => {}
  remove('6')
  await vi.waitFor(() => expect(page()).toContain('503'))
})

it('invites those who are new, also when the panel has closed since', async () => {
  const picker = vi.fn<(options: WebDialogOptions) => { close: () => void }>(() => ({ close: () => {} }))
  pageActions.openWebDialog.ownedBy(async () => picker)
  const { panel } = open(inner)
  $eventbus.$emit('addGroupMember')
  await vi.waitFor(() => expect(picker).toHaveBeenCalled())
  const { meta } = picker.mock.calls[0]![0]
  expect(meta).toMatchObject({
    crossTenant: 0,
    maxSelectCount: 500,
    haveSelected: { members: { length: 5 } },
  })

  const known = { member_id: '4', vltUserId: 'u4', isRequired: true }
  meta!.onConfirm!({ members: [known] })
  await flushPromises()
  expect(asked()).not.toContain('checkSecurityPopup')
  const assistant = { member_id: '9', vltUserId: 'u9', isDigitalStaff: 1 }
  meta!.onConfirm!({ members: [known, { member_id: '8', vltUserId: 'u8' }, assistant] })
  await vi.waitFor(() => expect(asked()).toContain('addMembers'))
  expect(service.requests.at(-1)!.body).toMatchObject({ vltUserIdList: ['u8'], assistantUserList: ['u9'] })

  service.requests.length = 0
  meta!.onConfirm!({ members: [{ member_id: '8', vltUserId: 'u8' }] })
  panel.unmount()
  await vi.waitFor(() => expect(asked()).toContain('addMembers'))
})

it('leaves what the service refused in its field, and sends nothing that is unchanged', async () => {
  const { group, pass } = open(inner, 'owner')
  const name = () => shown!.get('.group-header')
  const updates = () =>
    service.requests.filter(({ path }) => path.endsWith('/update')).map(({ body }) => body)
  async function edit(text?: string) {
    await name().get('.edit').trigger('click')
    const field = name().get('textarea')
    if (text !== undefined) await field.setValue(text)
    await field.trigger('blur')
  }
  await edit()
  await edit('  ')
  expect(updates()).toEqual([])

  refused = true
  await edit(`坏\n名${'长'.repeat(200)}`)
  await vi.waitFor(() => expect(document.body.textContent).toContain('名称不合规'))
  expect(updates()).toMatchObject([{ groupName: `坏名${'长'.repeat(198)}` }])
  const field = () => name().get('textarea')
  expect(document.activeElement).toBe(field().element)
  await field().trigger('blur')
  shown!.unmount()
  shown = mount(FsGroupSettings, { props: { entity: group }, attachTo: document.body })
  expect(field().element.value).toMatch(/^坏名长/)
  expect(updates()).toHaveLength(1)

  refused = false
  await field().setValue('新名')
  await field().trigger('keydown', { key: 'Enter' })
  await vi.waitFor(() => expect(group.name).toBe('新名'))
  await pass(20)
  expect(name().get('.text').text()).toBe('新名')
})

it('leaves a word that is being spelt in its field when somebody else renames the group', async () => {
  const { panel, group, pass } = open(inner, 'owner')
  await panel.get('.group-header .edit').trigger('click')
  const field = panel.get('.group-header').get('textarea')
  const spell = (value: string, event: string) => {
    Object.assign(field.element, { value })
    return field.trigger(event, { isComposing: true })
  }
  await spell('研发群ni', 'input')
  group.setPartBaseInfo({ groupName: '研发二群' })
  await pass(20)
  await flushPromises()
  expect(field.element.value).toBe('研发群ni')
  await spell('研发群你', 'compositionend')
  await field.trigger('blur')
  await vi.waitFor(() => expect(group.name).toBe('研发群你'))
})

it('sends the rules as the service counts them, and one change for several clicks', async () => {
  const { panel, group, pass } = open(inner, 'admin')
  await vi.waitFor(() => expect(asked()).toContain('51'))
  await panel
    .findAll('.row')
    .find(row => row.text() === '群管理')!
    .trigger('click')
  const rules = () => panel.findAll('.panel-page .label').map(label => label.text())
  expect(rules()).toEqual(['新成员进入验证', '是否公开'])
  group.grade = false
  const approval = panel.get('[aria-label="新成员进入验证"]')
  for (let click = 0; click < 3; click++) await approval.trigger('click')
  await vi.waitFor(() => expect(asked()).toContain('update'))
  expect(service.requests.filter(({ path }) => path.endsWith('/update'))).toMatchObject([
    { body: { grade: 0 } },
  ])
  await vi.waitFor(() => expect(group.grade).toBe(true))
  await pass(20)
  expect(approval.attributes('aria-checked')).toBe('true')
})

it('keeps the name that the group has got while its details were on their way', async () => {
  const { answer } = service
  let groupName = '旧名'
  service.answer = ({ path }) => ({
    body: { code: 0, data: path.includes('getInfo') ? { groupName } : {} },
    delay: 50,
  })
  const { group } = open(inner)
  const details = loadGroupDetails(group)
  await vi.waitFor(() =>
    expect(service.requests.filter(({ path }) => path.includes('getInfo'))).toHaveLength(2),
  )
  groupName = '新名'
  eventHandlers.onGroupUpdate({ id: inner, name: groupName, creater: '4', type: 'modify' })
  await details
  service.answer = answer
  expect(group.name).toBe('新名')
})
