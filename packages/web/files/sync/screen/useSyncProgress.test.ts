import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { type FileSyncRecord, recordOf, rowOf } from '../records'
import { FAILED, useSyncProgress } from './useSyncProgress'

let database: ReturnType<typeof openDatabase>
beforeEach(() => {
  setActivePinia(createPinia())
  database = openDatabase()
  connectDatabase(database.host)
})
afterEach(() => database.close())

const file = (fileId: string, more: Partial<FileSyncRecord> = {}): FileSyncRecord => ({
  ...recordOf({ fileId, rootId: 'root', pid: 'root', name: fileId, state: 'exception' } as never),
  fileType: 'file',
  size: 1,
  finishTime: 1,
  ...more,
})

test('failures are read page by page to their end, and leave the list when they are dealt with', async () => {
  const failed = Array.from({ length: 45 }, (_, number) => file(`f${number}`, { finishTime: 100 - number }))
  const others = [file('folder', { fileType: 'folder' }), file('done', { state: 'complete' })]
  await database.DBManager.file.insertFileTransfer([...failed, ...others].map(rowOf), 'fileSync')
  const progress = useSyncProgress('root')
  const { data: fileList, isLoading } = progress
  const settled = () => vi.waitFor(() => expect(isLoading.value).toBe(false))
  progress.changeTab(FAILED)
  await settled()
  expect(fileList.value).toHaveLength(20)

  // one less above: the next page has moved up
  const [first] = failed
  await vi.waitFor(() => expect(progress.tabList.value[FAILED]!.count).toBe(46))
  // the engine is told after the row has gone, and writes then
  progress.leave(first!)
  await database.DBManager.file.updateDataByColumn(['state'], [{ fileId: first!.fileId, state: 'complete' }])
  for (let page = 0; page < 5; page++) {
    progress.loadMore()
    await settled()
  }
  expect(new Set(fileList.value.map(({ fileId }) => fileId)).size).toBe(45)
  expect(fileList.value).toHaveLength(45)
  await vi.waitFor(() => expect(progress.tabList.value.map(({ count }) => count)).toEqual([0, 45, 0]))

  progress.updateFileByState(file('new'))
  progress.updateFileByState(file('elsewhere', { rootId: 'other' }))
  expect(fileList.value.map(({ fileId }) => fileId).slice(0, 2)).toEqual(['new', 'f1'])
})
