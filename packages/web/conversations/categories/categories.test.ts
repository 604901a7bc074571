/*
 * Covers loading, storing and editing the categories of conversations, with the service's list
 * mocked and the bus heard through one spy. Storage, store and cache are fresh for each test, and
 * a first load of five categories has finished before it starts. The tests then load again, or
 * send events to the mounted dialogs and end them with a result, and look at what was heard and
 * what is stored.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent } from 'vue'
import { $eventbus } from '#common/eventbus'
import { storage, storageKeys } from '#common/storage'
import { ServiceError, serviceApi } from '#http'
import type { ConversationCategory } from '#http/msgGroupCategory'
import { createTestCache } from '#im/cache/testing/testCache'
import { DBManager, connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { initMsgCagegoryGroup } from './categories'
import { useCategoryDialogs } from './useCategoryDialogs'

enableAutoUnmount(afterEach)

const getCategories = vi.spyOn(serviceApi.msgGroupCategory, 'getCategoryGroup')
/**
 * It hears the bus for the whole file and is not emptied between tests, so they look at the last
 * call or clear it first.
 */
const heard = vi.fn()
// Id and name are joined, so preset 1 is heard as '1@我'. The force flag is true after a load and
// undefined after the user's own change.
$eventbus.$on('onSortResult', ({ outArr, force }) =>
  heard(
    outArr.map(({ id, name }) => id + name),
    force,
  ),
)
$eventbus.$on('onCustonSessionChange', ({ type, id }) => heard(type, id))

/**
 * The service's id and code differ here, as in p3 and 3, because loading puts the code in place of
 * the id. The empty name shows that presets get theirs from the client.
 */
const preset = (id: string, code: string, sort: number, show = 1) => ({
  id,
  code,
  sort,
  show,
  preset: 1,
  name: '',
})
const group = (id: string, code: number | string, sort: number) => ({ id, code, sort, show: 1, name: id })
const stored = () =>
  storage.get<{ data: { id: string; sort: number; show: number }[]; codeIdMap: object }>(
    storageKeys.conversationCategories,
  )

let pass: ReturnType<typeof createTestCache>['pass']
beforeEach(async () => {
  setActivePinia(createPinia())
  storage.clear()
  const world = createTestCache()
  pass = world.pass
  const { cache } = world
  vi.spyOn(cache.getDigestManager(), 'updateGroupLabel').mockResolvedValue({})
  // Work is the only label known, so the group with code x is stored but not shown.
  vi.spyOn(cache.getDigestManager(), 'getLabelCate').mockReturnValue({ work: { code: 'work' } } as never)
  // Out of order on purpose: by sort they become 1, work, 3, mine, newer.
  getCategories.mockResolvedValue([
    group('mine', 100, 4),
    preset('p3', '3', 3, 0),
    preset('p1', '1', 1),
    group('work', 'work', 2),
    group('newer', 'x', 5),
  ])
  await initMsgCagegoryGroup()
})

it('shows the categories that it knows, and keeps them all in the service’s order', async () => {
  expect(heard.mock.lastCall).toEqual([['1@我', 'workwork', 'minemine'], true])
  const kept = stored()
  expect(kept?.data.map(({ id }) => id)).toEqual(['1', 'work', '3', 'mine', 'newer'])
  // The service's own ids of the presets survive only in this map.
  expect(kept?.codeIdMap).toEqual({ 1: 'p1', 3: 'p3' })
  heard.mockClear()
  getCategories.mockResolvedValueOnce(new ServiceError({ code: 1, message: '服务异常' }))
  // A failure ends the wait as well, or this line would hang; what is stored stays as it was.
  await initMsgCagegoryGroup()
  expect([heard.mock.calls, stored()]).toEqual([[], kept])
  const asked = getCategories.mock.calls.length
  // Long enough for the failed request to be made once more, now with the same five categories as
  // before.
  await pass(600)
  // the same again tells nobody, so that an order that is being made stays
  expect([getCategories.mock.calls.length, heard.mock.calls]).toEqual([asked + 1, []])
})

it.each(['on its way', 'taken over'])(
  'keeps a group that was made while the list of them was %s',
  async when => {
    let answer!: (list: ConversationCategory[]) => void
    // This answer is held back until the test gives it, so the group can be made before or after
    // it arrives.
    getCategories.mockReturnValueOnce(new Promise(done => (answer = done)))
    void initMsgCagegoryGroup()
    const { finishEditing } = openDialogs()
    $eventbus.$emit('createCustomGroup', { businessId: '1002', businessType: 'chat' })
    // Keeping the new group while a load is open starts another load, and that one gets this list.
    // The older answer, which lacks the group, is then no longer wanted.
    getCategories.mockResolvedValue([group('mine', 100, 1), group('new', 100, 2)])
    const make = () => finishEditing({ type: 'save', data: { id: 'new', code: 100, name: '新' } })
    if (when === 'on its way') make()
    answer([group('mine', 100, 1)])
    // One turn lets the answer in, but the load still waits for the labels, so it has not stored
    // the list yet.
    await Promise.resolve()
    if (when === 'taken over') make()
    await flushPromises()
    expect(stored()?.data.map(({ id }) => id)).toEqual(['mine', 'new'])
  },
)

function openDialogs() {
  let dialogs!: ReturnType<typeof useCategoryDialogs>
  // The composable has to run in the setup of a component, which renders nothing here and hands
  // the dialogs out.
  const Host = defineComponent({ setup: () => ((dialogs = useCategoryDialogs()), () => null) })
  mount(Host)
  return dialogs
}

it('takes over what the user did to a group', () => {
  const { groupEditor, finishEditing } = openDialogs()
  const chat = { businessId: '1002', businessType: 'chat' }
  // With an empty name and no members the editor stays shut; with both, as below, it opens.
  $eventbus.$emit('addCustomSessions', true, 'mine', '')
  expect(groupEditor.value).toBeUndefined()
  $eventbus.$emit('addCustomSessions', true, 'mine', '我的', [])
  expect(groupEditor.value).toMatchObject({ tag: 3, itemInfo: { id: 'mine', chatList: [] } })
  // The result carries no id, so the one heard is that of the group being edited. Nothing mounted
  // here removes it from storage, which is why mine is still there further down.
  finishEditing({ type: 'delete' })
  expect([heard.mock.lastCall, groupEditor.value]).toEqual([['delete', 'mine'], undefined])

  $eventbus.$emit('createCustomGroup', chat, { isQuickEntry: true, btmListLength: 3 })
  expect(groupEditor.value).toMatchObject({ tag: 2, itemInfo: { chatList: [chat] }, btmListLength: 3 })
  finishEditing({ type: 'save', data: { id: 'new', code: 100, name: '新' } })
  expect(heard.mock.lastCall).toEqual([['1@我', 'workwork', 'minemine', 'new新'], undefined])
  // The new group comes last among the shown ones and before the hidden 3, and the places are
  // counted anew from 1.
  expect(stored()?.data.map(({ id, sort, show }) => `${id} ${sort} ${show}`)).toEqual([
    '1 1 1',
    'work 2 1',
    'mine 3 1',
    'new 4 1',
    '3 5 0',
  ])
  heard.mockClear()
  // An editor that is left without a result changes nothing and tells nobody.
  $eventbus.$emit('createCustomGroup', chat)
  finishEditing(undefined)
  expect(heard).not.toHaveBeenCalled()
})

it('opens the order of to-do categories when there are any', async () => {
  // The database has no to-do categories yet, so the first request ends in a message instead of
  // the dialog.
  const file = openDatabase()
  connectDatabase(file.host)
  const { todoSort } = openDialogs()
  const committed = vi.fn()
  $eventbus.$on('onTodoCategoryCommit', committed)
  $eventbus.$emit('onTodoSort', { flag: 1 })
  await vi.waitFor(() => expect(document.body.textContent).toContain('暂无可排序分类'))

  vi.spyOn(DBManager.todoMessage, 'getTodoCateAll').mockResolvedValue([{ id: 'c' }] as never)
  $eventbus.$emit('onTodoSort', { flag: true })
  await flushPromises()
  expect(todoSort.value).toHaveLength(1)
  // A false flag closes the dialog, and the order sent along is passed on once.
  $eventbus.$emit('onTodoSort', { flag: false, commit: { resultArr: [] } })
  expect([todoSort.value, committed.mock.calls.length]).toEqual([undefined, 1])
  file.close()
})
