/*
 * Checks the dialogs that order, edit and create conversation categories, the menu that adds a
 * conversation to a group, and the numbering of to-do categories. Service calls are spied on and
 * given their answers, and the outcome is read from the stored categories, the emitted events and
 * the arguments of the last call. The setup empties the storage and then writes the same four
 * categories again, so no test depends on what another one saved.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import type { ConversationCategory } from '#common/records'
import { storage } from '#common/storage'
import { ServiceError, serviceApi } from '#http'
import GroupQuickEntry from '#web/shared/categories/GroupQuickEntry.vue'
import { readCategories, writeCategories } from '#web/shared/categories/storedCategories'
import { todoOrder } from '#web/shared/category-editor/todoOrder'
import { createTestList } from '../../list/testing/createTestList'
import FsCustomGroup from './FsCustomGroup.vue'
import FsMsgSort from './FsMsgSort.vue'

enableAutoUnmount(afterEach)

/**
 * The mocks resolve with this error instead of rejecting, so a component has to recognise a
 * failure by the value it gets back.
 */
const refused = new ServiceError({ code: 1, message: '服务异常' })
const member = (businessId: string) => ({ businessId, businessType: 'chat' })
const mine: ConversationCategory = {
  id: 'mine',
  code: 100,
  name: '客户',
  show: 1,
  chatList: [member('1002'), member('gone')],
}
const preset = (id: string, name: string, show = 1) => ({ id, code: id, name, preset: 1, show })
const api = serviceApi.msgGroupCategory
const sort = vi.spyOn(api, 'sortCustomGroup')
const update = vi.spyOn(api, 'updateCustomGroup')
const heard = vi.fn()
$eventbus.$on('onCustonSessionChange', heard)

beforeEach(async () => {
  storage.clear()
  Element.prototype.scrollIntoView = () => {}
  await createTestList({ render: () => '' })
  // The second argument maps a stored id to the one that a sort request carries: '1' goes out as
  // 'p1', while '10' has no entry and goes out as it is.
  writeCategories([preset('1', '@我'), preset('3', '未读'), mine, preset('10', '加急', 0)], {
    1: 'p1',
    3: 'p3',
  })
})

const texts = (box: ReturnType<typeof mount>, selector: string) =>
  box.findAll(selector).map(found => found.text())
/**
 * The whole text of the button has to match, and a missing button makes the test throw. The flush
 * lets mocked answers arrive before the caller looks at the result.
 */
const press = async (box: ReturnType<typeof mount>, text: string) => {
  await box
    .findAll('button')
    .find(button => button.text() === text)!
    .trigger('click')
  await flushPromises()
}

it('keeps an order that was begun while a group is edited, and after a failure', async () => {
  const dialog = mount(FsMsgSort)
  const order = () => texts(dialog, '.row .name')
  await dialog.findAll('.row .toggle')[1]!.trigger('click')
  await dialog.findAll('.row .toggle')[1]!.trigger('keydown', { key: 'ArrowUp', altKey: true })
  expect(order()).toEqual(['客户', '@我', '加急', '未读'])

  await dialog.get('.edit').trigger('click')
  update.mockResolvedValue({ ...mine, name: '大客户' } as never)
  await dialog.get('input').setValue('大客户')
  await dialog.findAll('.theme-btn').at(-1)!.trigger('click')
  await flushPromises()
  expect(order()).toEqual(['大客户', '@我', '加急', '未读'])

  sort.mockResolvedValueOnce(refused as never).mockResolvedValue({} as never)
  // A refused save must leave the stored order and the four rows alone, so that the second press
  // can send the same order again.
  const before = readCategories()
  await press(dialog, '保存')
  expect([readCategories(), order().length]).toEqual([before, 4])
  await press(dialog, '保存')
  expect(sort.mock.lastCall).toEqual([
    {
      sortList: [
        { id: 'mine', sort: 1, show: 1 },
        { id: 'p1', sort: 2, show: 1 },
        { id: '10', sort: 3, show: 0 },
        { id: 'p3', sort: 4, show: 0 },
      ],
    },
  ])
  // The stored list takes the new order too, but under its own ids, not under 'p1' and 'p3'.
  expect(readCategories()?.data.map(({ id }) => id)).toEqual(['mine', '1', '10', '3'])
})

it('saves a group with all that was not removed, known by name or not', async () => {
  const editor = mount(FsCustomGroup, { props: { tag: 3, itemInfo: mine } })
  // The refusal is meant for the first save with a name. If the empty name were sent as well, it
  // would use up the refusal, the next save would succeed, and the check that nothing was emitted
  // would fail.
  update.mockResolvedValueOnce(refused as never).mockResolvedValue(mine as never)
  await editor.get('input').setValue('')
  await press(editor, '保存')
  expect(document.body.textContent).toContain('分组名称不能为空')
  await editor.get('input').setValue('新')
  await press(editor, '保存')
  expect(editor.emitted('onGoBack')).toBeUndefined()
  await press(editor, '保存')
  expect(update.mock.lastCall).toEqual([{ id: 'mine', name: '新', chatList: mine.chatList }])
  // The event carries the group as the service answered it, still named 客户, and not the typed 新.
  expect(editor.emitted('onGoBack')).toEqual([[{ type: 'update', data: mine }]])
})

it('takes a group for made when only the answer was lost, and makes no second one', async () => {
  const made = { ...mine, id: 'made', name: '同事', chatList: [] }
  vi.spyOn(api, 'addCustomGroup').mockResolvedValue(refused as never)
  // An equal name is not enough: this group has the id 'mine', which was stored before, and it has
  // members, so the editor must stay open.
  const list = vi.spyOn(api, 'getCategoryGroup').mockResolvedValueOnce([{ ...mine, name: '同事' }] as never)
  const editor = mount(FsCustomGroup, { props: { tag: 2, itemInfo: { id: '', name: '同事 ' } } })
  await press(editor, '保存')
  expect(editor.emitted('onGoBack')).toBeUndefined()
  // Now the list holds a new id with the same name and no members. It counts as the group just
  // made, although the typed name ends in a space.
  list.mockResolvedValueOnce([mine, made] as never)
  await press(editor, '保存')
  expect(editor.emitted('onGoBack')).toEqual([[{ type: 'save', data: made }]])
})

it('shows a new group also to whoever has left its dialog before the answer came', async () => {
  const made = { ...mine, id: 'made', name: '同事' }
  // The mock below puts the resolver of its promise in here, so the test decides when the answer
  // comes.
  let answer = (_made: ConversationCategory) => {}
  vi.spyOn(api, 'addCustomGroup').mockReturnValue(new Promise(done => (answer = done)) as never)
  vi.spyOn(api, 'getCategoryGroup').mockResolvedValue([mine, made] as never)
  const editor = mount(FsCustomGroup, { props: { tag: 2, itemInfo: { id: '', name: '同事' } } })
  await press(editor, '保存')
  editor.unmount()
  answer(made)
  await flushPromises()
  // The stored categories are now those of the mocked group list, which is why the presets from
  // the setup are gone.
  expect(readCategories()?.data.map(({ id }) => id)).toEqual(['mine', 'made'])
})

it('adds a conversation to a group from its menu, once and in front', async () => {
  const digest = { type: 'chat', from: { id: 'gone' } }
  const menu = mount(GroupQuickEntry, { props: { isShowCustomGroup: true, digest } })
  const open = menu.findAll('.groups button').filter(button => button.attributes('disabled') === undefined)
  expect(open.map(button => button.text())).toEqual(['客户'])
  update.mockResolvedValue(mine as never)
  await open[0]!.trigger('click')
  await flushPromises()
  // 'gone' was the second member already. It moves to the front and is not listed twice.
  expect(update.mock.lastCall![0].chatList).toEqual([member('gone'), member('1002')])
  expect([menu.emitted('close')?.length, heard.mock.lastCall![0]]).toMatchObject([1, { id: 'mine' }])
})

it('numbers the categories of to-dos from the last one up, and says when nothing changed', () => {
  const category = (id: string, sortNum: number, visible = 1) => ({
    id,
    ids: [id, `${id}2`],
    name: id,
    sortNum,
    visible,
  })
  const [a, b, c] = [category('a', 1), category('b', 0), category('c', 0, 0)]
  // With two visible categories a gets 1 and b gets 0, and the hidden c has 0. They have these
  // numbers already, so there is nothing to send.
  expect(todoOrder([a, b], [c])).toBeUndefined()
  // b alone is visible and gets 0, and a drops from 1 to 0 as it is hidden. Each id in ids yields
  // an entry of its own.
  expect(todoOrder([b], [a])?.map(({ id, sortNum, visible }) => `${id} ${sortNum} ${visible}`)).toEqual([
    'b 0 true',
    'b2 0 true',
    'a 0 false',
    'a2 0 false',
  ])
})
