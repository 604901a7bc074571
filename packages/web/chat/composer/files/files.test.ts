/*
 * Tests choosing, vetting and uploading of files against a fake shell and a disk that is a plain
 * record of sizes. Packing and writing add to that record and removal deletes from it, so the
 * paths left at the end show which temporary files were kept. The uploaded mock takes the place of
 * the page's upload action, and its calls show what would have left.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { fakeShell } from '#common/testing/fakeShell'
import { useCommonStore } from '#web/base'
import { pickChatFiles } from './pickChatFiles'
import { sendLongTextAsFile, uploadChatFiles } from './uploadChatFiles'
import { setUploadLimits } from './uploadLimits'
import { vetUploadFiles } from './vetUploadFiles'

const folders = ['/home/a/docs', '/home/b/docs', '/home/a/empty']
const limit = 1000
const target = { to: '1002', type: 'chat' }
const uploaded = vi.fn()

/** Path → size of what lies on the disk. */
let disk: Record<string, number>
let shell: ReturnType<typeof fakeShell>

beforeEach(() => {
  document.body.replaceChildren()
  setActivePinia(createPinia())
  setUploadLimits({ fileMaxSizeLimit: limit, fileBlackList: [], directBucket: true })
  uploaded.mockReset()
  pageActions.uploadIMFile.ownedBy(async () => uploaded)
  // The fake commands look the variable up at each call, so a test may replace the whole record
  // after this setup.
  disk = {}
  shell = fakeShell({
    'app-getPath': () => '/data',
    'fs-mkdir': () => true,
    'fs-address': path => ({ address: '', size: disk[path] ?? 0 }),
    'fs-zip': ({ output }) => void (disk[output] = 300),
    'fs-writeFile': (path, text) => void (disk[path] = text.length),
    'dialog-showOpenDialog': () => ({ canceled: false, filePaths: Object.keys(disk) }),
  })
  vi.stubGlobal('korvane', shell.korvane)
  // These commands answer at once through renderer.cmdAsync, unlike those of the shell, which are
  // awaited. An action that is not listed gives an undefined result.
  const answers: Record<string, (path: string) => unknown> = {
    'fs-statSync': path => ({ isDirectory: () => folders.includes(path) }),
    'fs-readdirSync': path => (path.endsWith('empty') ? [] : ['a.txt']),
    'fs-rm': path => void delete disk[path],
  }
  vi.stubGlobal('renderer', {
    cmdAsync: (action: string, { path }: { path: string }) => ({ result: answers[action]?.(path) }),
  })
})

const file = (name: string, size = 10) => ({ name, size, path: `/home/${name}` })
const toasts = () => document.body.textContent

// Each row holds the names offered, the names kept and a part of the message shown. Endings are
// compared without regard to case, so a.PDF passes a list that has only pdf.
test.each([
  [['a.PDF', 'b.pdf'], ['a.PDF', 'b.pdf'], ''],
  [['a.pdf', 'run.exe', 'x.exe'], ['a.pdf'], 'exe 格式文件存在安全风险'],
  [['notes', 'a.'], [], '无后缀名文件存在安全风险'],
  [['notes', 'run.exe'], [], 'exe 格式及无后缀名文件存在安全风险'],
  [['large.pdf', 'empty.pdf', '.pdf'], ['.pdf'], '请上传小于1000.00B的文件！'],
  [['empty.pdf'], [], '文件大小为0KB,无法上传'],
])('of %j keeps %j and says %j', (names, kept, said) => {
  useCommonStore().update_white_files(['pdf'])
  // 1001 is one byte above the limit. A name that is not listed gives undefined and so takes the
  // default size of 10, while the 0 is passed on as it is.
  const sizes: Record<string, number> = { 'large.pdf': limit + 1, 'empty.pdf': 0 }
  expect(vetUploadFiles(names.map(name => file(name, sizes[name]))).map(({ name }) => name)).toEqual(kept)
  expect(toasts()).toContain(said)
})

test('lets folders and what never lay on the disk pass, and without a list every ending', () => {
  const files = [{ name: 'docs', size: 0, path: folders[0] }, new File([], 'pasted'), file('run.exe')]
  expect(vetUploadFiles(files)).toEqual(files)
})

test('gives the chosen files under names that every system takes', async () => {
  // The faked dialog chooses every path of the disk; the one of size 0 is dropped by the vetting.
  disk = { '/home/a:b?.txt': 5, '/home/none.txt': 0, "/home/Ann's list.txt": 3 }
  expect(await pickChatFiles('file')).toEqual([
    { name: 'a_b_.txt', path: '/home/a:b?.txt', size: 5 },
    { name: "Ann's list.txt", path: "/home/Ann's list.txt", size: 3 },
  ])
  // The colon, both angle brackets and the asterisk each become an underscore. The path and width
  // that were set on the File must outlive the renaming.
  const dropped = Object.assign(new File(['12'], '12:30 <1>*.png'), { path: '/home/dropped', width: 8 })
  expect(vetUploadFiles([dropped])).toMatchObject([
    { name: '12_30 _1__.png', size: 2, path: '/home/dropped', width: 8 },
  ])
})

test('packs folders of the same name side by side; a file that does not leave takes no place', async () => {
  // The first archive leaves and the second is refused. The third folder is empty and never gets
  // as far as an upload.
  uploaded.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('not built'))
  await uploadChatFiles(
    folders.map(path => ({ name: 'docs', size: 0, path })),
    target,
  )
  const sent = uploaded.mock.calls.map(([{ file: one }]) => one as { name: string; tempZip: string })
  expect(sent.map(({ name }) => name)).toEqual(['docs.zip', 'docs.zip'])
  // The archives share a name but not a temporary path, or one would overwrite the other.
  expect(new Set(sent.map(({ tempZip }) => tempZip)).size).toBe(2)
  // Only the archive that left remains; the refused one was removed.
  expect(Object.keys(disk)).toEqual([sent[0]!.tempZip])
  expect(toasts()).toContain('不支持上传空文件夹')

  // An archive always measures 300 here, so a limit of 200 stops it after packing: no third
  // upload, and its file is gone again.
  setUploadLimits({ fileMaxSizeLimit: 200 })
  await uploadChatFiles([{ name: 'docs', size: 0, path: folders[0] }], target)
  expect([uploaded.mock.calls.length, Object.keys(disk).length]).toEqual([2, 1])
})

test('sends a long text as a file, and says when it could not', async () => {
  const text = 'x'.repeat(5001)
  expect(await sendLongTextAsFile(text, target)).toBe(true)
  // 19 characters are the length of a time written as yyyy-MM-dd-HH-mm-ss.
  expect(uploaded.mock.calls).toMatchObject([
    [{ file: { name: expect.stringMatching(/^Text_[\d-]{19}\.txt$/), size: 5001 }, target: { to: '1002' } }],
  ])
  // The file is written this time, but the upload fails, which must also give false.
  uploaded.mockRejectedValueOnce(new Error('not built'))
  expect(await sendLongTextAsFile(text, target)).toBe(false)
})
