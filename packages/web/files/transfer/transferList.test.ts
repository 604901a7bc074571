// @vitest-environment node
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { fakeShell } from '#common/testing/fakeShell'
import { type FileTransferTask, type LiveTransfer, TransferType } from '#common/transfer'
import { serviceApi } from '#http'
import { openDatabase } from '#im/database/testing/openDatabase'
import { TransferList } from './transferList'
import type { QueuedTransfer, TransferCallbacks } from './transferQueue'

const { UPLOAD, DOWNLOAD, FINISHED } = TransferType

/** A queue whose transfers go on when the test says so. */
class Queue {
  /**
   * Holds what has been launched and neither ended, stopped nor deleted, so a test can read its
   * keys to see what the list has really set going.
   */
  running = new Map<string, QueuedTransfer>()
  callbacks: TransferCallbacks = {}
  /**
   * The newest callbacks replace the earlier ones, also for files of an earlier launch. Each file
   * is copied, so that later changes to the list's own task do not show up here.
   */
  launch({ fileList, ...callbacks }: TransferCallbacks & { fileList: readonly LiveTransfer[] }) {
    this.callbacks = callbacks
    for (const file of fileList) this.running.set(file.fileId, { ...file })
  }
  /**
   * An arrow field rather than a method: the next field can share it, and `this` stays bound
   * however the list calls it. It has to stand above that field, as fields are set in order.
   */
  partStopTask = (tasks: readonly { fileId: string }[]) =>
    tasks.forEach(({ fileId }) => this.running.delete(fileId))
  partDeleteTask = this.partStopTask
  release = () => this.running.clear()

  /**
   * Throws if the file is not running, so a test cannot report progress for a transfer that the
   * list never launched.
   */
  moves(fileId: string, loadedSize: number) {
    const state = this.running.get(fileId)!.transferType === DOWNLOAD ? 'downloading' : 'uploading'
    this.callbacks.progress?.({ ...this.running.get(fileId)!, state, loadedSize })
  }
  /**
   * The entry goes before the callback runs. Otherwise a launch of the same file from within the
   * callback would be wiped out again.
   */
  ends(fileId: string, failure?: string) {
    const task = this.running.get(fileId)!
    this.running.delete(fileId)
    if (failure) this.callbacks.error?.({ ...task, e: new Error(failure) })
    else this.callbacks.success?.(task)
  }
}

let database: ReturnType<typeof openDatabase>
let queue: Queue
let list: TransferList
const clock = new FakeClock()
const finished = vi.fn<(task: LiveTransfer) => void>()

/**
 * Called a second time within a test, it plays a restart: list and queue begin empty, while the
 * rows in the database stay.
 */
function open() {
  queue = new Queue()
  list = new TransferList({
    downloads: queue,
    uploads: queue,
    clock,
    // Looked up at each call, because `beforeEach` puts a new database into the variable.
    database: () => database.DBManager.file,
    onFinished: finished,
    onProgress: () => {},
    onError: () => {},
    onDelete: () => {},
  })
}

beforeEach(() => {
  setActivePinia(createPinia())
  finished.mockReset()
  database = openDatabase()
  vi.stubGlobal('korvane', fakeShell({ 'fs-mkdir': () => false }).korvane)
  open()
})
afterEach(() => {
  database.close()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * By default a library download at the root, since its `pid` is empty. `more` is spread last and
 * wins over every default.
 */
const task = (fileId: string, size: number, more: Partial<FileTransferTask> = {}): FileTransferTask => ({
  fileId,
  pid: '',
  name: fileId,
  size,
  path: `/files/${fileId}`,
  relativePath: fileId,
  fileType: 'file',
  transferType: DOWNLOAD,
  state: 'suspending',
  bind: JSON.stringify({ sourceType: 'library', directBucket: true }),
  ...more,
})
/**
 * The size is given by hand and not summed up from the children, so a test has to keep the two in
 * step itself.
 */
const folder = (fileId: string, size: number, more: Partial<FileTransferTask> = {}) =>
  task(fileId, size, { fileType: 'folder', ...more })

/**
 * Keeps the order of the host's `addTransferFile`: into the list, into the database, then started.
 * Only roots are handed over; the list finds what lies beneath them.
 */
async function start(tasks: FileTransferTask[]) {
  list.add(tasks)
  await database.DBManager.file.insertFileTransfer(tasks)
  list.handlePartStart(tasks.filter(({ pid }) => !pid))
}

const namesIn = (menu: number, pid?: string) =>
  list.tree
    .level(menu, pid)
    .map(({ fileId }) => fileId)
    .toSorted()
const stateOf = (fileId: string) => {
  const { state, transferMessage, percent } = list.tree.taskMap.get(fileId)!
  return { state, transferMessage, percent }
}
/**
 * Sorted by id, so that `stored()[0]` is a known row.
 */
const stored = () =>
  database.rows('SELECT fileId, state, folderStatus FROM fileTransfer ORDER BY fileId') as {
    fileId: string
    state: string
    folderStatus: unknown
  }[]

// `b` has no bytes, so the size of `top` is reached without it: 8 of 10 gives 0.8, and `a` alone
// could fill it up.
test('a folder is done when all in it is, whatever its size says', async () => {
  await start([
    folder('top', 10),
    folder('sub', 10, { pid: 'top' }),
    task('a', 10, { pid: 'sub' }),
    task('b', 0, { pid: 'sub' }),
  ])
  queue.moves('a', 5)
  clock.advance(2000)
  queue.moves('a', 8)
  expect(stateOf('top')).toMatchObject({ state: 'downloading', percent: 0.8 })
  queue.ends('b', '磁盘已满')
  expect([stateOf('b').transferMessage, stateOf('top').state]).toEqual(['磁盘已满', 'downloading'])
  // All 10 bytes are there now, yet `b` has failed. The folder takes over the state but not the
  // message, which stays with the file.
  queue.ends('a')
  expect(stateOf('top')).toMatchObject({ state: 'exception', transferMessage: '' })
  expect(finished).not.toHaveBeenCalled()
  // partly there, it stands in both lists
  expect([namesIn(DOWNLOAD), namesIn(FINISHED)]).toEqual([['top'], ['top']])

  list.retryFile('b')
  queue.ends('b')
  expect(finished.mock.calls.map(([{ fileId }]) => fileId)).toEqual(['top'])
  expect([namesIn(DOWNLOAD), namesIn(FINISHED), namesIn(FINISHED, 'sub')]).toEqual([[], ['top'], ['a', 'b']])
  // The rows are written without anybody waiting for them, hence the polling.
  await vi.waitFor(() => expect(stored().every(({ state }) => state === 'complete')).toBe(true))
})

test('empty folders of an upload are made after its files, and one that is not says why', async () => {
  const upload = { transferType: UPLOAD }
  const make = vi.spyOn(serviceApi.file, 'setQueueEmptyFiles')
  // Only the first call fails, and only for its first record, `none`. Later calls report no
  // failures.
  make.mockImplementationOnce(async records => [{ record: records[0]!, message: '没有权限' }])
  make.mockResolvedValue([])
  await start([
    folder('top', 5, upload),
    folder('none', 0, { ...upload, pid: 'top' }),
    folder('bare', 0, { ...upload, pid: 'top' }),
    task('a', 5, { ...upload, pid: 'top' }),
    task('b', 5, { ...upload, pid: 'top' }),
  ])
  queue.ends('a')
  expect(make).not.toHaveBeenCalled()
  // A failed file counts as ended too, so the empty folders are made now, though `top` cannot be
  // complete.
  queue.ends('b', '空间不足')
  await vi.waitFor(() => expect(stateOf('none').transferMessage).toBe('没有权限'))
  expect([stateOf('bare').state, stateOf('top').state]).toEqual(['complete', 'exception'])
  // Starting the root again repeats both failures below it, the file `b` and the folder `none`;
  // `a` and `bare` are done already.
  list.handlePartStart([{ fileId: 'top' }])
  queue.ends('b')
  await vi.waitFor(() => expect(finished).toHaveBeenCalledOnce())
})

test('what can pause waits, also over a restart; what failed waits for the user', async () => {
  const chat = JSON.stringify({ sourceType: 'IM' })
  await start([
    folder('top', 9),
    task('a', 5, { pid: 'top' }),
    task('b', 4, { pid: 'top' }),
    task('im', 1, { bind: chat }),
  ])
  queue.moves('a', 3)
  queue.ends('b', '文件已过期')
  // The chat download goes on running. In `top`, the paused `a` outweighs the failed `b`.
  list.handleStopAll(DOWNLOAD)
  expect([...queue.running.keys()]).toEqual(['im'])
  expect([stateOf('a').state, stateOf('top').state, stateOf('im').state]).toEqual([
    'suspending',
    'suspending',
    'waiting',
  ])
  await vi.waitFor(() => expect(stored()[0]).toMatchObject({ fileId: 'a', state: 'suspending' }))

  open()
  await list.selectFileList()
  expect([namesIn(DOWNLOAD), namesIn(DOWNLOAD, 'top')]).toEqual([['top'], ['a', 'b']])
  expect(list.tree.taskMap.get('a')).toMatchObject({ transferred: 3 })
  // Nothing starts, because this new list has not stopped anything itself. Further down the same
  // call brings back `a`, which was running when it was stopped, but not the failed `b`.
  list.handleReturn(DOWNLOAD)
  expect([...queue.running.keys()]).toEqual([])
  list.handleStartAll(DOWNLOAD)
  expect([...queue.running.keys()]).toEqual(['a', 'b'])
  queue.ends('b', '文件已过期')
  list.handleStopAll(DOWNLOAD)
  list.handleReturn(DOWNLOAD)
  expect([...queue.running.keys()]).toEqual(['a'])
  // the user means those too that have failed
  list.handleStartAll(DOWNLOAD)
  expect([...queue.running.keys()]).toEqual(['a', 'b'])
})

test('cleaning up takes nothing away that begins meanwhile', async () => {
  // Deliberately not awaited, so that the new row is inserted while the cleaning is under way.
  const cleaned = list.cleanUp()
  await start([task('a', 5)])
  await cleaned
  expect(stored().map(({ fileId }) => fileId)).toEqual(['a'])
})

test('deleting ends what runs and keeps what has come, and the other way round', async () => {
  const tree = () => [folder('top', 9), task('a', 5, { pid: 'top' }), task('b', 4, { pid: 'top' })]
  await start(tree())
  queue.ends('a')
  // `a` goes, but the row of `top` has to stay as long as `b` is still on its way into it.
  await list.deleteFinished([{ fileId: 'top' }])
  expect([namesIn(FINISHED), namesIn(DOWNLOAD, 'top'), [...queue.running.keys()]]).toEqual([[], ['b'], ['b']])
  expect(stored().map(({ fileId }) => fileId)).toEqual(['b', 'top'])
  queue.ends('b')
  expect(namesIn(FINISHED)).toEqual(['top'])

  await list.handleDeleteAll(FINISHED)
  await start(tree())
  queue.ends('a')
  await list.handlePartDelete([{ fileId: 'top' }])
  expect(queue.running.size).toBe(0)
  expect([namesIn(DOWNLOAD), namesIn(FINISHED), namesIn(FINISHED, 'top')]).toEqual([[], ['top'], ['a']])
  expect(stored().map(({ fileId }) => fileId)).toEqual(['a', 'top'])
  // Without `b` the folder shrinks from 9 to 5, and as `a` brought all 5, it is complete.
  expect(list.tree.taskMap.get('top')).toMatchObject({ size: 5, percent: 1 })
})

test('a failed download that is deleted leaves no piece', async () => {
  const removed = vi.fn()
  vi.stubGlobal('korvane', fakeShell({ 'fs-rm': removed }).korvane)
  await start([task('a', 5), task('b', 5)])
  queue.moves('a', 2)
  queue.ends('a', 'broken')
  // begun by a version that knew no names of their own
  await start([task('old', 5, { transferred: 2 })])
  await list.handlePartDelete([{ fileId: 'a' }, { fileId: 'b' }, { fileId: 'old' }])
  // One call with both paths. `b` never moved, so there is nothing of it to remove; `old` counts
  // as begun through its stored `transferred`.
  expect(removed.mock.calls).toEqual([[['/files/a.a.part', '/files/old.part']]])
})

test('finished transfers are read in pages, and one whose folder is gone is dropped', async () => {
  // Two neighbours share each finish time. Counted from the newest, row 500 falls between `f1` and
  // `f0`, both at 1000, so a page bounded by time alone would lose or repeat one.
  const rows = Array.from({ length: 501 }, (_, index) =>
    task(`f${index}`, 1, { state: 'complete', finishTime: 1000 + (index >> 1) }),
  )
  await database.DBManager.file.insertFileTransfer([...rows, task('lost', 1, { pid: 'gone' })])
  await list.selectFileList()
  expect([list.tree.level(FINISHED).length, list.finishedRootCount]).toEqual([500, 501])
  await list.loadMoreFinished()
  // Once more than needed: with all 501 loaded, another call must add nothing twice.
  await list.loadMoreFinished()
  expect([list.tree.level(FINISHED).length, list.finishedRootCount]).toEqual([501, 501])
  await vi.waitFor(() => expect(stored().some(({ fileId }) => fileId === 'lost')).toBe(false))
})

test('the progress of all counts from where the list was last empty', async () => {
  await start([task('a', 10), task('b', 10)])
  queue.ends('a')
  expect(list.totalPercent(DOWNLOAD)).toBe(0.5)
  queue.ends('b')
  // The list had run empty, so `a` and `b` no longer count: 2 of 10 is 0.2, where all three
  // together would give 22 of 30.
  await start([task('c', 10)])
  queue.moves('c', 2)
  expect(list.totalPercent(DOWNLOAD)).toBe(0.2)
})
