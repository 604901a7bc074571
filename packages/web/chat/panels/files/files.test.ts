/*
 * Tests the file list of a group from the raw record to the rows, and the making of new documents
 * on top of it. Each test gets a new cache, a group chat and a list bound to that chat, all shared
 * through the two variables below. Service calls are replaced by spies, mostly so that the order
 * and outcome of answers can be chosen. A test starts a request by an action on the list and then
 * lets it read on before it looks at the rows.
 */
import { effectScope } from 'vue'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { ServiceError, serviceApi } from '#http'
import type { GroupFile } from '#http/groupFiles'
import { createTestCache } from '#im/cache/testing/testCache'
import { type FileChat, fileChatOf } from './fileChat'
import { allKinds, emptyFilter, fileKinds, filterQuery, isFiltering, toggleKind } from './fileFilter'
import { readOn } from '#web/shared/paging/testing/readOn'
import { toFileRow } from './fileRow'
import { type FileList, useFileList } from './useFileList'
import { useNewItems } from './useNewItems'

const { contacts } = serviceApi
let chat: FileChat
let list: FileList

beforeEach(() => {
  setActivePinia(createPinia())
  vi.restoreAllMocks()
  const { cache } = createTestCache()
  const entity = cache.getGroupManager().updateCache({ id: 'group_11_5002', name: '研发' })
  chat = fileChatOf({ id: 'group_11_5002', type: 'groupchat', entity })
  // There is no component here, so a scope of its own owns whatever effects the list sets up.
  list = effectScope().run(() => useFileList(chat))!
})

/**
 * Numbers run on from the first: files(5, 1) is just f5 with the title file5.
 */
const files = (from: number, count: number): GroupFile[] =>
  Array.from({ length: count }, (_, at) => ({ fid: `f${from + at}`, title: `file${from + at}` }))
const names = () => list.rows.value.map(({ name }) => name)

// A title gets its ending only from fileExt, so "v1.5" stays as it is. "txt notes" begins with its
// type but does not end in ".txt", so the ending is added. A deleteFlag of null counts as deleted,
// a missing one does not.
test.each([
  [{ title: '方案', fileExt: 'docx' }, '方案.docx', false],
  [{ title: 'v1.5' }, 'v1.5', false],
  [{ name: 'a.txt', type: 'txt', deleteFlag: 0 }, 'a.txt', false],
  [{ name: 'txt notes', type: 'txt', deleteFlag: 1 }, 'txt notes.txt', true],
  [{ title: 'gone', deleteFlag: null }, 'gone', true],
])('%j is shown as %s', (record, name, isDeleted) => {
  expect(toFileRow(record, chat)).toMatchObject({ name, isDeleted })
})

test('all single kinds together, or none, are "all"', () => {
  const single = fileKinds.slice(1).map(([, kind]) => kind)
  // Seven single kinds still stand by themselves; the eighth click makes them "all" again.
  expect(single.reduce(toggleKind, [allKinds])).toEqual([allKinds])
  // The second click on 2 takes it out of 1, 2, 5.
  expect(['1', '2', '5', '2'].reduce(toggleKind, [allKinds])).toEqual(['1', '5'])
  expect(toggleKind(['3'], '3')).toEqual([allKinds])
  expect(isFiltering(emptyFilter())).toBe(false)
  const { startTime, endTime } = filterQuery({ ...emptyFilter(), days: ['2026-03-01', '2026-03-01'] })
  // One day runs from 00:00:00 to 23:59:59, one second less than 24 × 3600.
  expect(Number(endTime) - Number(startTime)).toBe(86_399)
})

test('a late answer for the folder before changes nothing, and a failure can be tried again', async () => {
  const answers: ((reply: { list: GroupFile[]; total: number }) => void)[] = []
  const ask = vi.spyOn(contacts, 'getGroupFileList')
  // Requests stay open until the test resolves them, in whatever order it likes: the first is for
  // the top of the library, the second for the folder.
  ask.mockImplementation(() => new Promise(resolve => answers.push(resolve)))
  list.begin()
  list.enter(toFileRow({ fid: 'folder', title: '资料', dataType: 2 }, chat))
  // The folder is answered first and the top after it, so a list that took the latest answer would
  // end with file0 and file1.
  answers[1]!({ list: files(5, 1), total: 1 })
  answers[0]!({ list: files(0, 2), total: 2 })
  await readOn(list)
  expect(names()).toEqual(['file5'])
  expect(ask.mock.lastCall![0]).toMatchObject({ parentId: 'folder', groupId: '5002', page: 1 })

  // The service returns its errors as values, so a failure is a resolved promise here too.
  ask.mockResolvedValueOnce(new ServiceError({ code: 1, message: '忙' }))
  list.leave()
  await readOn(list)
  // After leaving the folder its rows must not stay, even when the rows of the level above could
  // not be had.
  expect([list.hasFailed.value, names()]).toEqual([true, []])
  ask.mockResolvedValueOnce({ list: files(0, 2), total: 2 })
  list.retry()
  await readOn(list)
  expect([list.hasFailed.value, names()]).toEqual([false, ['file0', 'file1']])
  // a file has come in
  ask.mockResolvedValueOnce(new ServiceError({ code: 1, message: '忙' }))
  // Unlike a change of folder, a failed refresh keeps the rows that were there.
  list.refresh()
  await readOn(list)
  expect(names()).toEqual(['file0', 'file1'])
  ask.mockResolvedValueOnce({ list: files(0, 3), total: 3 })
  list.retry()
  await readOn(list)
  expect(names()).toEqual(['file0', 'file1', 'file2'])
})

test('of 25 hits ten are shown at a time, and the short ones are filled before they show', async () => {
  // The search marks its hits with tags; the names in the rows are expected without them.
  const hits = files(1, 25).map(hit => ({ ...hit, title: `<em>${hit.title}</em>` }))
  vi.spyOn(contacts, 'searchGroupFile').mockResolvedValue({ list: hits })
  const details = vi.spyOn(contacts, 'searchGroupFileDetails')
  details.mockResolvedValue({ list: files(21, 5).map(file => ({ ...file, userName: '李四' })) })
  list.search(' file ')
  await readOn(list, 1)
  expect(names()).toHaveLength(20)
  await readOn(list)
  // Details are asked for in one call and only for hits 21 to 25, before these appear.
  expect(details.mock.calls).toEqual([
    [{ fidList: ['f21', 'f22', 'f23', 'f24', 'f25'], tenantIdOfGroup: undefined }],
  ])
  expect(list.rows.value.at(-1)).toMatchObject({ name: 'file25', uploader: '李四' })
})

test('a document that was made without an answer is not made again', async () => {
  // A 502 leaves open whether the document was made, so trying again at once could make a second
  // one.
  const unanswered = new ServiceError({ code: 502, message: '', response: { status: 502 } })
  const make = vi.spyOn(serviceApi.file, 'createNewFile').mockResolvedValue(unanswered)
  // The library already has a file1, which must not be mistaken for the new document.
  const listed = vi.spyOn(contacts, 'getGroupFileList').mockResolvedValue({ list: files(0, 2), total: 2 })
  const { naming, choose, create } = useNewItems(chat, list)
  choose({ name: '新建', fileExt: 'docx' })
  await create('file1')
  expect(naming.value).toBeDefined()
  // Now the list has a new entry, file1(1). The second attempt finds it, closes the question and
  // sends no further request, so the count of calls stays at one.
  listed.mockResolvedValue({ list: [{ fid: 'f9', title: 'file1(1)' }, ...files(0, 2)], total: 3 })
  await create('file1')
  expect([naming.value, make.mock.calls.length]).toEqual([undefined, 1])
})

test('a late answer closes no question but its own', async () => {
  let answer = (_reply: { fid: string }) => {}
  vi.spyOn(serviceApi.file, 'createNewFile').mockReturnValue(new Promise(resolve => (answer = resolve)))
  vi.spyOn(contacts, 'getGroupFileList').mockResolvedValue({ list: [], total: 0 })
  const { naming, choose, create } = useNewItems(chat, list)
  const [document, sheet] = ['docx', 'xlsx'].map(fileExt => ({ name: '新建', fileExt }))
  choose(document!)
  const created = create('周报')
  // A second question replaces the first while that one's request is still open. The answer that
  // then comes belongs to the document and must leave the question about the sheet alone.
  choose(sheet!)
  answer({ fid: 'f' })
  await created
  expect(naming.value).toBe(sheet)
})
