/*
 * Checks how scanned entries become sync records, how new paths are attached to known folders, and
 * how a transfer tree is sorted. Entries are built by hand with their path as `fileId`, so
 * expected parents can be read straight from the paths. Only the disk scan needs the shell, which
 * is faked through the global `korvane`.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { type ScannedEntry } from '#common/library'
import { fakeShell } from '#common/testing/fakeShell'
import {
  attachSyncParents,
  buildSyncRecordForPath,
  classifyTransferTree,
  flattenSyncRecords,
} from './syncRecords'

// Removes the stubbed `korvane`, which would otherwise stay in place for later tests.
afterEach(() => vi.unstubAllGlobals())

const entry = (path: string, more: Partial<ScannedEntry> = {}): ScannedEntry => ({
  path,
  name: path.split('/').at(-1)!,
  relativePath: path.slice(1),
  fileId: path,
  rootId: '/T',
  uniqueId: '',
  size: 1,
  fileType: 'file',
  extension: path.split('.').at(-1)!,
  ...more,
})
const folder = (path: string, children: ScannedEntry[]) =>
  entry(path, { fileType: 'folder', extension: 'folder', fid: `cloud${path}`, children })
const binding = { conflictPolicy: 1, rootFid: 'r' }

test('a synchronised folder keeps the watched files and every folder, what lies in one before it', () => {
  const files = ['/T/S/report.pdf', '/T/S/notes.DOCX', '/T/S/image.png'].map(path => entry(path))
  // Matching ignores case on both sides: "PDF" admits report.pdf and "docx" admits notes.DOCX,
  // while image.png is dropped.
  const top = { ...folder('/T', [folder('/T/S', files)]), watchFiles: 'PDF;docx' }
  const records = flattenSyncRecords([top], binding)
  expect(records.map(({ path }) => path)).toEqual(['/T/S/report.pdf', '/T/S/notes.DOCX', '/T/S', '/T'])
  expect(records[0]).toMatchObject({ state: 'suspending', bindInfo: { sourceType: 'SYNC', rootFid: 'r' } })
})

test('something new finds its place below the known folders', async () => {
  const [below, top] = flattenSyncRecords(
    [{ ...folder('/T', [folder('/T/S', [])]), watchFiles: 'pdf' }],
    binding,
  )
  // `entry` sets no parent paths, so the record of /T/S has empty ones; they are filled in here to
  // test the joining.
  const parent = { ...below!, parentNamePath: 'T', parentPath: 'cloud/T' }
  const place = { pid: '/T/S', bid: 'cloud/T/S', parentPath: 'cloud/T,cloud/T/S', parentNamePath: 'T/S' }
  // 'pdf' can only come from the top record, found by `rootId` '/T', since the parent's own
  // `watchFiles` is empty. Nothing known lies at /U, so that entry comes back unchanged.
  const attached = attachSyncParents([{ path: '/T/S/a.pdf' }, { path: '/U/b.pdf' }], [parent, top!], {
    '/T': top!,
  })
  expect(attached).toEqual([expect.objectContaining({ ...place, watchFiles: 'pdf' }), { path: '/U/b.pdf' }])

  const kinds = { '/T/S/a.pdf': 'file', '/gone': 'none' } as Record<string, 'file' | 'none'>
  const { korvane } = fakeShell({
    'fs-scan': paths => paths.map(path => ({ kind: kinds[path]!, size: 3, uniqueId: '1-2' })),
  })
  vi.stubGlobal('korvane', korvane)
  expect(await buildSyncRecordForPath('/T/S/a.pdf', parent)).toMatchObject({
    ...place,
    size: 3,
    uniqueId: '1-2',
  })
  // A path of kind 'none' gets no `fileType` from the scan, and so no record.
  expect(await buildSyncRecordForPath('/gone', parent)).toBeUndefined()
})

test('a tree is sorted by what is to be done with it', () => {
  const task = (fileId: string, pid: string, size: number, fileType: 'file' | 'folder' = 'file') => ({
    fileId,
    pid,
    size,
    fileType,
  })
  const top = task('top', '', 5, 'folder')
  // 'none' has no children, so it is expected in both folder lists below; 'zero' is a file of size
  // 0 that is no download.
  const records = [top, task('none', 'top', 0, 'folder'), task('a', 'top', 5), task('zero', 'top', 0)]
  const found = Object.entries(classifyTransferTree(records, [top])).map(([name, list]) => [
    name,
    list.map(({ fileId }) => fileId).join(),
  ])
  expect(Object.fromEntries(found)).toEqual({
    validFileList: 'a',
    validFolderList: 'top',
    emptyFileList: 'zero',
    lastLevelFolderList: 'none',
    emptyFolderList: 'none',
  })
})
