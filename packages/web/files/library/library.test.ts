/*
 * Runs library uploads and downloads from the paths or replies given to the records that reach the
 * transfer list. Scanning and the search for a free path are the real code of the main process,
 * working on a temporary folder, while the service's answers are mocked. Requests to the list are
 * gathered in `added`, which each test compares with what it wrote or answered.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import type { ScannedEntry } from '#common/library'
import { fakeShell } from '#common/testing/fakeShell'
import type { AddTransferFilePayload } from '#common/transfer'
import { vuexBridge } from '#common/vuexBridge'
import { serviceApi } from '#http'
import { freePath } from '#main/files/freePath'
import { scan } from '#main/files/scan'
import { type DuplicateFile, UploadType, applyChoices, choiceFor, sortedDuplicates } from './duplicates'
import { scanLocalPaths } from '#web/shared/local-files/scanLocalPaths'
import { startLibraryDownload } from './startLibraryDownload'
import { startLibraryUpload } from './startLibraryUpload'

let folder: string
/**
 * The path of a folder that shall look unreadable: its scan result then comes without `names`.
 */
let closed = ''
/**
 * Ends the listening of the current test. Without it, listeners of earlier tests would add each
 * request again.
 */
let end = () => {}
const added: AddTransferFilePayload[] = []

beforeEach(() => {
  setActivePinia(createPinia())
  folder = mkdtempSync(join(tmpdir(), 'library-'))
  closed = ''
  added.length = 0
  // The shell answers with the real `scan` and `freePath`, so the tests cover how both sides fit
  // together.
  const { korvane } = fakeShell({
    // whoever runs the tests may read everything
    'fs-scan': paths =>
      Promise.all(
        paths.map(async path => ({ ...(await scan(path)), ...(path === closed && { names: undefined }) })),
      ),
    'fs-unique-location': (path, taken = []) => freePath(path, one => taken.includes(one)),
  })
  vi.stubGlobal('korvane', korvane)
  vi.spyOn(vuexBridge, 'getLogonUserSettings').mockReturnValue({ downloadLocation: '/downloads' })
  end = $eventbus.hear({ addTransferFile: request => void added.push(request) })
})
afterEach(() => {
  end()
  rmSync(folder, { recursive: true })
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * Makes the parent folders as needed. A path with `empty` in it gets no content, any other file
 * the four bytes of `text`.
 */
function write(...paths: string[]) {
  for (const path of paths) {
    mkdirSync(join(folder, path, '..'), { recursive: true })
    writeFileSync(join(folder, path), path.includes('empty') ? '' : 'text')
  }
}

/**
 * Parents come before their children, in the order of the scan.
 */
const pathsIn = (entries: readonly ScannedEntry[]): string[] =>
  entries.flatMap(({ relativePath, children = [] }) => [relativePath, ...pathsIn(children)])

// Below `A`, the `.git` folder, the `~$` file, the file without an extension and both links are
// left out; the link `again` would lead back into `A`. The `README` that was asked for by itself
// is taken all the same.
test('a folder is read with all that belongs to it, and never inside itself', async () => {
  write('A/B/c.txt', 'A/.git/x.txt', 'A/~$c.docx', 'A/README', 'README')
  symlinkSync(join(folder, 'A'), join(folder, 'A/B/again'))
  symlinkSync('/nowhere', join(folder, 'A/lost.txt'))
  const [readme, tree] = await scanLocalPaths([
    { path: join(folder, 'README') },
    { path: join(folder, 'A'), fid: 'a' },
  ])
  // A name without a dot serves as its own extension.
  expect(readme).toMatchObject({ extension: 'README', size: 4, fileType: 'file' })
  expect(pathsIn([tree!])).toEqual(['A', 'A/B', 'A/B/c.txt'])
  const file = tree!.children![0]!.children![0]!
  // `pid` is the folder right above, `rootId` the one the user picked.
  expect(file).toMatchObject({ parentNamePath: 'A/B', rootId: tree!.fileId, pid: tree!.children![0]!.fileId })
})

test('an upload has a record for each file with content and each folder, or none at all', async () => {
  vi.spyOn(serviceApi.file, 'getUploadTaskId').mockResolvedValue({ taskId: 't1' })
  vi.spyOn(serviceApi.file, 'duplicateNameCheck').mockResolvedValue({ checkResult: [] })
  write('A/B/c.txt', 'A/empty.txt', 'A/d.txt')
  mkdirSync(join(folder, 'A/C'))
  const request = {
    fileList: [{ path: join(folder, 'A') }],
    dirId: 7,
    directBucket: true,
    navigation: '研发部',
  }
  await startLibraryUpload(request)
  const [{ allFiles, rootFiles }] = added as [AddTransferFilePayload]
  // The size of the folder is the sum of its files: 4 for `c.txt`, 4 for `d.txt` and 0 for the
  // empty one.
  expect(allFiles[0]).toMatchObject({
    name: 'A',
    size: 8,
    taskId: 't1',
    navigation: '研发部',
    state: 'suspending',
  })
  // `A/empty.txt` has no record, but the empty folder `A/C` has one.
  expect(allFiles.map(({ relativePath }) => relativePath).toSorted()).toEqual([
    'A',
    'A/B',
    'A/B/c.txt',
    'A/C',
    'A/d.txt',
  ])
  // The way shown to the user starts with the request's `navigation`, followed by the folders
  // above the file.
  expect(allFiles.find(({ name }) => name === 'c.txt')).toMatchObject({ navigation: '研发部 > A > B' })
  expect(rootFiles).toEqual([allFiles[0]])

  closed = join(folder, 'A/B')
  await startLibraryUpload(request)
  // Still the one request from before: a single unreadable folder keeps the whole upload from the
  // list.
  expect(added).toHaveLength(1)
})

test('only what may not be replaced is kept beside the other file', () => {
  const files: DuplicateFile[] = [
    { fileName: 'a.txt' },
    { fileName: 'b.txt', canCoverNewVersionFlag: true, fid: 'b1' },
    { fileName: 'c.txt' },
  ]
  const items = ['a.txt', 'b.txt', 'c.txt', 'new.txt'].map(name => ({
    name,
    fid: undefined as string | undefined,
  }))
  // Shows the `fid` for an item that replaces a file and the name for one that is uploaded beside
  // it, so one list tells both apart.
  const left = (type: 1 | 2 | 3) =>
    applyChoices(items, new Map(files.map(file => [file, choiceFor(file, type)]))).map(
      ({ name, fid }) => fid ?? name,
    )
  // The sort is stable: `b.txt` moves to the front, and the other two keep their order.
  expect(sortedDuplicates(files).map(({ fileName }) => fileName)).toEqual(['b.txt', 'a.txt', 'c.txt'])
  // Replacing was chosen for all, but only `b.txt` allows it and carries `b1`. `new.txt` is no
  // duplicate and passes through under each choice.
  expect(left(UploadType.REPLACE)).toEqual(['a.txt', 'b1', 'c.txt', 'new.txt'])
  expect(left(UploadType.SKIP)).toEqual(['new.txt'])
})

// Names from the service become single path segments: `../..` turns into `.._`, `..` into `_`, and
// the slashes in an extension into underscores. `a?b` and `a*b` both become `a_b`, so the second
// gets `(1)`, as does the second `r.txt` at the top.
test('what is downloaded stays below its folder, each file at a place of its own', async () => {
  const file = (fid: string, fileName: string, fileExt = '') => ({
    fid,
    fileName,
    fileExt,
    dataType: '1',
    fileSize: '3',
  })
  const dir = (fid: string, fileName: string) => ({ fid, fileName, dataType: '2' })
  const inFolder: Record<string, object[]> = {
    top: [file('1', 'a?b', 'txt'), file('2', 'a*b', 'txt'), dir('up', '..'), file('3', 'x', '/../../y')],
    up: [file('4', '.profile')],
  }
  const ask = vi.spyOn(serviceApi.file, 'getFileInfoByBids')
  ask.mockImplementation(async ({ bids }) =>
    Object.fromEntries(bids.split(',').map(bid => [bid, (inFolder[bid] ?? []) as never[]])),
  )
  await startLibraryDownload({ data: [dir('top', '../..'), file('5', 'r', 'txt'), file('6', 'r', 'txt')] })
  expect(added[0]!.allFiles.map(({ path }) => path).toSorted()).toEqual([
    '/downloads/.._',
    '/downloads/.._/_',
    '/downloads/.._/_/.profile',
    '/downloads/.._/a_b(1).txt',
    '/downloads/.._/a_b.txt',
    '/downloads/.._/x._.._.._y',
    '/downloads/r(1).txt',
    '/downloads/r.txt',
  ])

  // Forgets the calls so far but keeps the mocked answers.
  ask.mockClear()
  inFolder.top = Array.from({ length: 450 }, (_, index) => dir(`d${index}`, `${index}`))
  await startLibraryDownload({ data: [dir('top', 'many')] })
  // One question for `many`, then its 450 folders in lots of 200, 200 and 50. Those are empty, so
  // no further level is asked for.
  expect(ask.mock.calls.map(([{ bids }]) => bids.split(',').length)).toEqual([1, 200, 200, 50])
})
