/*
 * Drives the download and upload actions against a faked shell and a test cache, with the tests
 * themselves in the part of the transfer list. What the actions emit as `addTransferFile` is
 * gathered in `transfers`, and a test ends such a transfer by calling its `success` or `error` by
 * hand. Between those steps `settle` lets pending shell answers through, and `world.pass` moves
 * the test world on until a message is sent. Store, cache and recorded calls are renewed before
 * each test.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { fakeShell } from '#common/testing/fakeShell'
import type { AddTransferFilePayload, LiveTransfer } from '#common/transfer'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectStore, useCommonStore, useUserStore } from '#web/base'
import {
  chooseDownloadDirectory,
  downloadIMFile,
  isHeldBack,
  retryFileUpload,
  uploadIMFile,
} from '../actions'

let world: ReturnType<typeof createTestCache>
/** What has reached the list of transfers. */
let transfers: AddTransferFilePayload[]
/**
 * The answer of both faked dialogs. While it is empty, the open dialog reports that it was
 * cancelled and the save dialog gives an empty path.
 */
let savePath: string
/**
 * The data of whatever went to `renderer.cmdAsync`, regardless of the action. The upload tests
 * read from it when the temporary zip is given up.
 */
const removed: unknown[] = []

// Registered once for the whole run, so it has to reach the variable and not one array:
// `beforeEach` puts a new array there.
$eventbus.$on('addTransferFile', payload => void transfers.push(payload))

beforeEach(() => {
  // Toasts write into the page, and tests search its whole text. One left from an earlier test
  // would be found again.
  document.body.replaceChildren()
  // The new pinia has to be active before the next two lines, which already use the stores.
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_user_setting({ downloadLocation: '/home/me' })
  transfers = []
  removed.length = 0
  savePath = ''
  const shell = fakeShell({
    'fs-unique-location': path => path,
    'fs-exists': () => false,
    'dialog-showOpenDialog': () => ({ canceled: !savePath, filePaths: savePath ? [savePath] : [] }),
    'dialog-showSaveDialog': () => ({ filePath: savePath, dirname: '/desk' }),
  })
  vi.stubGlobal('korvane', shell.korvane)
  vi.stubGlobal('renderer', { cmdAsync: (_action: string, data: unknown) => removed.push(data) })
  world = createTestCache()
  const { sendMessage } = world.chat.managers.message
  Object.assign(world.answers.chat, { sendMessage })
})

/**
 * Asked for anew at each call, because every test has a pinia of its own.
 */
const store = () => useCommonStore()
const names = () => transfers.map(({ rootFiles: [task] }) => task!.name)
/**
 * A task in the form in which the list hands it back: the JSON string `bind` is parsed into
 * `bindInfo`. `more` comes last, so a test can override any field.
 */
const live = (index: number, more: Partial<LiveTransfer> = {}): LiveTransfer => {
  const [task] = transfers[index]!.rootFiles
  return { ...task!, bindInfo: JSON.parse(task!.bind!), ...more }
}
/** Lets what waits for the shell go on. */
const settle = () => new Promise(resolve => setTimeout(resolve))

// Signs that a file name may not hold become underscores, and an extension that is already there
// is not added twice. Without a name the title and `fileExt` are joined, and with nothing but a
// type the file is called image.
test.each([
  [{ name: 'a:b?.txt', type: 'txt' }, 'a_b_.txt'],
  [{ title: 'plan', fileExt: 'pdf' }, 'plan.pdf'],
  [{ type: 'png' }, 'image.png'],
])('%j is saved as %s', async (file, name) => {
  // Not awaited, since the promise settles only when someone calls `success` or `error`. One
  // `settle` is enough for the task to reach the list.
  void downloadIMFile({ fileInfo: { fid: 'f', ...file }, contentType: 8 })
  await settle()
  expect(transfers[0]?.rootFiles).toMatchObject([{ name, path: `/home/me/${name}`, fid: 'f' }])
})

// `report(1).docx` waits for `report.docx` too, so f2 and f3 both stand behind f1, while
// `other.docx` passes them at once.
test('files of one name come one after the other; one that is stopped lets the next one in', async () => {
  const load = (fid: string, name: string) => downloadIMFile({ fileInfo: { fid, name } })
  const [first, second] = [load('f1', 'report.docx'), load('f2', 'report(1).docx'), load('f3', 'report.docx')]
  void load('f4', 'other.docx')
  await settle()
  expect(names()).toEqual(['report.docx', 'other.docx'])

  // f1 is then no longer downloading, which lets f2 in. f2 marks itself as downloading in the same
  // step, so f3 goes on waiting.
  transfers[0]!.success!(live(0))
  expect(await first).toEqual({ suffixFileName: 'report.docx', location: '/home/me/report.docx' })
  expect(store().fileTransfer.f1).toMatchObject({ state: 'complete', location: '/home/me/report.docx' })
  await settle()
  expect(names()).toEqual(['report.docx', 'other.docx', 'report(1).docx'])

  // An update with nothing but the id removes the record. That is how a download is stopped: f2
  // resolves with undefined, and f3 gets its turn.
  store().update_file_transfer({ id: 'f2' })
  expect(await second).toBeUndefined()
  await settle()
  expect(names()).toEqual(['report.docx', 'other.docx', 'report(1).docx', 'report.docx'])
})

test('a failed download says why and can be asked for again', async () => {
  const load = () => downloadIMFile({ fileInfo: { fid: 'f1', name: 'a.txt' } })
  const failed = load()
  await settle()
  transfers[0]!.error!(live(0, { transferMessage: '磁盘已满' }))
  // The record is gone after a failure; the same `fid` can therefore be asked for again and makes
  // a second transfer below.
  expect([await failed, store().fileTransfer]).toEqual([undefined, {}])
  expect(document.body.textContent).toContain('磁盘已满')
  void load()
  await settle()
  expect(transfers).toHaveLength(2)
})

test('the user says where a file is saved, or that it is not', async () => {
  const load = () => downloadIMFile({ fileInfo: { path: 'a1', name: 'a.txt', type: 'txt' }, isSaveAs: true })
  // `savePath` is still empty here, which means the user gave up: nothing is queued and no record
  // stays behind.
  expect([await load(), transfers, store().fileTransfer]).toEqual([undefined, [], {}])
  savePath = '/desk/mine'
  void load()
  await settle()
  const [task] = transfers[0]!.rootFiles
  // The user typed `/desk/mine` without an extension, and `.txt` is added from the type of the
  // file.
  expect(task).toMatchObject({ name: 'mine.txt', path: '/desk/mine.txt' })
  expect(JSON.parse(task!.bind!)).toMatchObject({ sourceType: 'IM', url: world.chat.getFileUrl('a1') })
  expect(useUserStore().userSetting.defaultSavePath).toBe('/desk')
})

// An extension with slashes in it is dropped as a whole. f1 keeps the bare place the user chose,
// f2 falls back on its type and becomes `mine.txt`, and f3, saved without a dialog, is just `a` in
// the download folder.
test('what a sender calls an extension leads to no other folder', async () => {
  savePath = '/desk/mine'
  const fileExt = 'x/../../.config/autostart/a.desktop'
  for (const [fid, file] of Object.entries({
    f1: { fileExt },
    f2: { fileExt, type: 'txt' },
    f3: { type: fileExt },
  }))
    void downloadIMFile({ fileInfo: { fid, name: 'a', ...file }, isSaveAs: fid !== 'f3' })
  await settle()
  const paths = transfers.map(({ rootFiles: [task] }) => task!.path)
  // Sorted, so that the order in which the three reach the list does not matter.
  expect(paths.toSorted()).toEqual(['/desk/mine', '/desk/mine.txt', '/home/me/a'])
})

// A place belongs to one download as long as that one is under way. The second gets undefined and
// a toast that names the place; after `success` of the first, the same place can be had again and
// the list grows to two.
test('of two files that are saved to one place, the second is refused and leaves no progress', async () => {
  savePath = '/desk/one.txt'
  const load = (fid: string) =>
    downloadIMFile({ fileInfo: { fid, name: 'a.txt', type: 'txt' }, isSaveAs: true })
  const first = load('f1')
  await settle()
  expect(await load('f2')).toBeUndefined()
  expect([transfers.length, Object.keys(store().fileTransfer)]).toEqual([1, ['f1']])
  expect(document.body.textContent).toContain('/desk/one.txt')
  transfers[0]!.success!(live(0))
  await first
  void load('f2')
  await settle()
  expect(transfers).toHaveLength(2)
})

// Giving up answers with an empty string and leaves the setting alone. With `save: false` the
// folder is returned but not stored; without it the setting follows.
test('the folder for downloads changes only when one was chosen, to be kept', async () => {
  const folder = () => useUserStore().userSetting.downloadLocation
  expect([await chooseDownloadDirectory(), folder()]).toEqual(['', '/home/me'])
  savePath = '/desk'
  expect([await chooseDownloadDirectory({ save: false }), folder()]).toEqual(['/desk', '/home/me'])
  expect([await chooseDownloadDirectory(), folder()]).toEqual(['/desk', '/desk'])
})

test('small and unknown files are never kept back', async () => {
  expect(await isHeldBack({ file: { fid: 'f', type: 'PDF', size: 12e6 } })).toBe(false)
  // The same size as above, but without a `fid`.
  expect(await isHeldBack({ file: { type: 'pdf', size: 12e6 } })).toBe(false)
})

test('a file shows at once, stays when it cannot be uploaded, and becomes a message when it can', async () => {
  const message = () => world.cache.getMessageManager().getMessageList('1002')[0]!
  const file = { name: 'docs.zip', size: 9, tempZip: '/tmp/docs.zip' }
  // A zip is no picture, so it goes through the list of transfers. The plain object is no `File`
  // either and is passed on as it is, with its `tempZip`.
  await uploadIMFile({ file, target: { to: '1002', type: 'chat', directBucket: true } })
  const [{ success, error, rootFiles } = {} as never] = transfers
  const { id } = message()
  expect(rootFiles[0]).toMatchObject({ fileId: id, name: 'docs.zip', extension: 'zip', transferType: 1 })
  expect(message()).toMatchObject({ sendState: 'uploadStart', data: { contentType: 4 } })
  expect(store().fileTransfer[id]).toMatchObject({ state: 'uploading' })

  error!(live(0, { transferMessage: '网络异常' }))
  expect(message()).toMatchObject({ sendState: 'uploadError', errorMessage: '网络异常' })
  // The progress is cleared, but the zip stays on the disk: another try has to read it again.
  expect([store().fileTransfer, removed]).toEqual([{}, []])

  success!(live(0, { bindResult: { fid: 'f1', fileUrl: 'https://files.test/1', fileName: 'docs.zip' } }))
  await world.pass(1000)
  const [sent] = world.server.link.takeSent()
  // The message content is JSON inside the content that was sent, hence the second step to reach
  // it.
  const { content } = JSON.parse((sent!.content as { content: string }).content) as { content: object }
  expect(content).toMatchObject({ fid: 'f1', path: 'https://files.test/1', name: 'docs.zip' })
  expect(removed).toEqual([{ path: '/tmp/docs.zip' }])
})

// Two things can fail here: the upload, which has to be repeated, and the sending after it, which
// must not upload a second time. The banned group makes each sending fail until it is lifted.
test('a message that fails after its upload goes on from there when it is sent again', async () => {
  const message = () => world.cache.getMessageManager().getMessageList('g1')[0]!
  const mute = (banned: boolean) =>
    world.cache.getGroupManager().updateCache({ id: 'g1', banned, strong: true })
  mute(true)
  const file = { name: 'docs.zip', size: 9, tempZip: '/tmp/docs.zip' }
  await uploadIMFile({ file, target: { to: 'g1', type: 'groupchat' } })
  const { id } = message()
  // Puts the message back to `uploadStart` before the retry, since each failure has left it at
  // `uploadError`.
  const again = () => {
    world.cache.getMessageManager().updateCache({ id, sendState: 'uploadStart' })
    retryFileUpload(id)
  }

  // A result without a `fid` counts as a failed upload. The zip is kept, and the retry queues the
  // file again under the same message id.
  transfers[0]!.success!(live(0, { bindResult: {} }))
  expect([message().sendState, removed]).toEqual(['uploadError', []])
  again()
  expect(transfers.map(({ rootFiles }) => rootFiles[0]!.fileId)).toEqual([id, id])

  transfers[1]!.success!(live(1, { bindResult: { fid: 'f1', fileUrl: 'https://files.test/1' } }))
  await settle()
  // This time the upload is done and the zip removed, yet the message still fails because the
  // group is banned.
  expect([message().sendState, removed.length]).toEqual(['uploadError', 1])
  again()
  await settle()
  expect(message().sendState).toBe('uploadError')
  mute(false)
  again()
  await world.pass(1000)
  // One message has left, and the list still holds two transfers: the last two retries went on
  // from the finished upload.
  expect([world.server.link.takeSent().length, transfers.length]).toEqual([1, 2])
})
