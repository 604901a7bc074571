/*
 * Runs the transfer list and the synchronised files against a database opened anew for each test,
 * mostly comparing the ids that are found or left. Small builders make the rows: a plain entry, a
 * complete file, or a folder with its status. The first group works on fileTransfer and covers
 * reading, paging, trimming, deleting, changing and searching; the second works on fileSync. Where
 * a test drops a table, it checks that a failed read rejects instead of passing for an empty
 * result.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { systemClock } from '#common/clock'
import { openDatabase } from '../testing/openDatabase'

let database: ReturnType<typeof openDatabase>
// The clock stands at 999, so a finish time that the code fills in itself can be compared exactly.
beforeEach(() => void (database = openDatabase({ clock: { ...systemClock, now: () => 999 } })))
afterEach(() => database.close())

const idsOf = (rows: { fileId: string }[] = []) => rows.map(({ fileId }) => fileId)
/**
 * Sorted by fileId, so the expected lists are alphabetical whatever the order of insertion.
 */
const stored = (table = 'fileTransfer') =>
  idsOf(database.rows(`SELECT fileId FROM ${table} ORDER BY fileId`) as { fileId: string }[])

const row = (fileId: string, given: object = {}) => ({
  fileId,
  name: `${fileId}.doc`,
  fileType: 'file',
  ...given,
})
const done = (fileId: string, finishTime?: number, given: object = {}) =>
  row(fileId, { state: 'complete', finishTime, ...given })
/**
 * In these tests status 1 marks a finished folder and 2 one of which a part is still to come.
 */
const folder = (fileId: string, folderStatus: number | null, given: object = {}) =>
  row(fileId, { fileType: 'folder', folderStatus, ...given })

describe('transfers', () => {
  test('are stored as they come, and found in their folder or by their file', async () => {
    const { file } = database.DBManager
    // The records differ in their fields: the first has no pid, fid or path, which must still be
    // stored for the others. The field "request" has no column and is left out.
    await file.insertFileTransfer([
      folder('top', 3),
      done('a', 5, { pid: 'top', fid: 'f1', path: '/old', request: {} }),
      done('b', 7, { pid: 'top', fid: 'f1', path: '/new' }),
      row('c', { pid: 'top', fid: 'f1', finishTime: 9, folderStatus: 2 }),
    ])
    await file.insertFileTransfer(
      row('c', { pid: 'top', fid: 'f1', finishTime: 9, folderStatus: 2, size: 3 }),
    )
    // Writing c again replaces its row, which takes a new id: the first four rows had 1 to 4, so c
    // is now 5.
    expect((await file.getTransfersByPid('top')).at(-1)).toEqual({
      id: 5,
      fileId: 'c',
      pid: 'top',
      fid: 'f1',
      name: 'c.doc',
      size: 3,
      path: null,
      relativePath: null,
      extension: null,
      navigation: null,
      fileType: 'file',
      transferred: null,
      percent: null,
      transferType: null,
      folderStatus: 2,
      createTime: null,
      finishTime: 9,
      taskId: null,
      bind: null,
      transferMessage: null,
      state: null,
    })
    expect(idsOf(await file.getTransfersByPid('top'))).toEqual(['a', 'b', 'c'])
    expect(await file.getTransfersByPid('')).toEqual([])
    // c ended last, at 9, but has no complete state, so the path comes from b, which ended at 7.
    // The lookup of finished transfers does count c.
    expect(await file.getPathByFid('f1')).toBe('/new')
    expect(await file.getFinishedTransferByFid('f1')).toMatchObject({ fileId: 'c' })
    expect(await file.getPathByFid('none')).toBeUndefined()
  })

  test('that still run come with the finished folder right above them', async () => {
    const { file } = database.DBManager
    await file.insertFileTransfer([
      folder('grand', 1),
      folder('parent', 1, { pid: 'grand' }),
      row('running', { pid: 'parent', state: 'uploading', folderStatus: '' }),
      row('new'),
      folder('part', 2, { state: 'exception' }),
      done('done', 1),
    ])
    // "parent" is finished but comes along because "running" lies in it; "grand" is one level too
    // far up. "new" is active without any state.
    expect(idsOf(await file.getActiveTransfers()).toSorted()).toEqual(['new', 'parent', 'part', 'running'])
    // Interrupted transfers are chosen by state alone, so "new" and the finished parent are
    // absent.
    expect(idsOf(await file.getInterruptedTransfers()).toSorted()).toEqual(['part', 'running'])
    expect(await file.hasRootTransfers()).toBe(true)
    await file.batchDeleteFileTransfer(['grand', 'new', 'part', 'done'].map(fileId => ({ fileId })))
    expect(stored()).toEqual(['parent', 'running'])
    // Both rows left have a pid, so neither counts as a root, even though the rows they point to
    // may be gone.
    expect(await file.hasRootTransfers()).toBe(false)
    await file.clearFileTransfer()
    expect(stored()).toEqual([])
    database.engine.connection.exec('DROP TABLE fileTransfer')
    // A failure must not be answered with false, which would mean that there are no roots and the
    // list can be emptied.
    await expect(file.hasRootTransfers()).rejects.toThrow()
  })

  test('that are finished come in pages, none twice', async () => {
    const { file } = database.DBManager
    await file.insertFileTransfer([
      done('a'),
      done('b', 5, { pid: '' }),
      done('c', 5),
      done('d', 5),
      folder('e', 2, { finishTime: 9 }),
      done('child', 9, { pid: 'e' }),
      row('running', { state: 'uploading' }),
    ])
    // "child" lies in a folder and "running" is not finished, which leaves five of the seven.
    expect(await file.getFinishedRootCount()).toBe(5)
    const pages: string[][] = []
    let last: { finishTime: number | null; id: number } | undefined
    do {
      // The cursor needs the id as well as the time, because b, c and d all ended at 5. After d,
      // with id 4, the next page starts at c, with id 3. A missing finish time counts as 0, as it
      // does in the query, so "a" comes last.
      const cursor = last && { beforeFinishTime: last.finishTime ?? 0, beforeId: last.id }
      const page = await file.getFinishedTransfers({ limit: 2, ...cursor })
      pages.push(idsOf(page))
      last = page.at(-1)
    } while (last)
    expect(pages).toEqual([['e', 'd'], ['c', 'b'], ['a'], []])
  })

  test('are trimmed to the latest, with all that lies in the others', async () => {
    const { file } = database.DBManager
    await file.insertFileTransfer([
      folder('old', 1, { finishTime: 1 }),
      folder('inner', 2, { pid: 'old' }),
      row('running', { pid: 'inner', state: 'uploading' }),
      done('same', 1),
      done('new', 2),
      folder('part', 2, { finishTime: 0 }),
      row('active', { state: 'waiting' }),
    ])
    // Three finished roots compete for two places: "new" ended at 2, "same" and "old" at 1, and
    // the higher id puts "same" first. "old" goes with everything below it, even "running". "part"
    // is no candidate, as some of it is still to come.
    await file.trimFinishedTransfers(2)
    expect(stored()).toEqual(['active', 'new', 'part', 'same'])
    await file.trimFinishedTransfers()
    expect(stored()).toHaveLength(4)
  })

  const tree = [
    folder('top', 1, { transferType: 1 }),
    folder('part', 2, { pid: 'top' }),
    done('inPart', 1, { pid: 'part' }),
    folder('open', null, { transferType: 1, state: 'uploading' }),
    done('inOpen', 1, { pid: 'open', transferType: 1 }),
    row('down', { transferType: 2 }),
  ]
  type Files = ReturnType<typeof openDatabase>['DBManager']['file']

  // Each case starts from the whole tree and lists what is left. In the first, the walk passes
  // through "part", which stays, and still deletes "inPart" below it. In the third, only "open"
  // goes: "top" and "inOpen" have type 1 as well but are finished.
  test.each<[string, (file: Files) => Promise<unknown>, string[]]>([
    [
      'what is finished in some trees',
      file => file.deleteTransferTrees(['top', 'down', '']),
      ['down', 'inOpen', 'open', 'part'],
    ],
    ['what is finished', file => file.clearFinishedTransfers(), ['down', 'open', 'part']],
    ['uploads that run', file => file.clearActiveTransfers(1), ['down', 'inOpen', 'inPart', 'part', 'top']],
    ['nothing', file => file.deleteTransferTrees([]), ['down', 'inOpen', 'inPart', 'open', 'part', 'top']],
  ])('are deleted, but for folders of which a part is to come: %s', async (_what, remove, left) => {
    const { file } = database.DBManager
    await file.insertFileTransfer(tree)
    await remove(file)
    expect(stored()).toEqual(left)
  })

  test('change together, or each by itself', async () => {
    const { file } = database.DBManager
    const rows = () =>
      database.rows(
        'SELECT state, percent, transferMessage text, folderStatus folder, finishTime ts, fid FROM fileTransfer',
      )
    await file.insertFileTransfer([row('a'), folder('b', 3), row('c')])
    // The fileId in the shared change must not win over the id of each row, or a and b would not
    // be found.
    await file.batchUpdateTransfer({ state: 'waiting', transferMessage: '', fileId: 'x' }, [
      { fileId: 'a' },
      { fileId: 'b' },
    ])
    const waiting = { state: 'waiting', percent: null, text: '', ts: null, fid: null }
    expect(rows().slice(0, 2)).toEqual([
      { ...waiting, folder: null },
      { ...waiting, folder: 3 },
    ])
    const untouched = rows()[2]

    // A file's folder status is written as empty text even when one is given, while the folder
    // keeps its 1. Task a has no finish time and gets 999 from the clock; b keeps its 7.
    await file.transactionUpdateTransfer([
      { fileId: 'a', fileType: 'file', folderStatus: 1, percent: 0.5, state: 'uploading', fid: 'f' },
      { fileId: 'b', fileType: 'folder', folderStatus: 1, state: 'complete', finishTime: 7 },
    ])
    expect(rows()).toEqual([
      { state: 'uploading', percent: 0.5, text: '', folder: '', ts: 999, fid: 'f' },
      { state: 'complete', percent: null, text: '', folder: 1, ts: 7, fid: '' },
      untouched,
    ])

    // None of the next three calls may reach the database: one has only an undefined value, one
    // has no rows, and one names an unknown column. Column names become part of the SQL text and
    // cannot be bound like values, so an unknown one is refused.
    const sent = database.calls.length
    await file.batchUpdateTransfer({ fileId: 'a', state: undefined }, [{ fileId: 'a' }])
    await file.batchUpdateTransfer({ state: 'waiting' }, [])
    await expect(file.batchUpdateTransfer({ "state = '' --": 1 }, [{ fileId: 'a' }])).rejects.toThrow(
      'no column',
    )
    expect(database.calls).toHaveLength(sent)
  })

  test('are found by a part of their names, whatever signs it has', async () => {
    const { file } = database.DBManager
    // The third name would match "a.b" if the dot stood for any character, and "50%" if the
    // percent sign were a wildcard.
    const names = ['Doc <b> DOC', 'a.b 50%', 'axb 500']
    await file.insertFileTransfer([
      ...names.map((name, index) => row(`${index}`, { name })),
      row('child', { name: 'doc', pid: 'top' }),
    ])
    const found = async (keyword: string) => (await file.selectFileByKeyword(keyword)).map(({ name }) => name)
    expect(await found('doc')).toEqual(['Doc <b> DOC'])
    expect(await found('a.b')).toEqual(['a.b 50%'])
    expect(await found('50%')).toEqual(['a.b 50%'])
    expect(await found('<B')).toEqual(['Doc <b> DOC'])
  })
})

describe('synchronised files', () => {
  const sync = (fileId: string, state: string, given: object = {}) =>
    row(fileId, { rootId: 'r', pid: 'r', tenantId: 't1', state, ...given })

  test('are listed by state and page, and counted', async () => {
    const { file } = database.DBManager
    await file.insertFileTransfer(
      [
        sync('r', 'exception', { pid: '', fileType: 'folder' }),
        sync('w', 'waiting', { finishTime: 9 }),
        sync('u1', 'uploading', { finishTime: 1 }),
        sync('u2', 'uploading', { finishTime: 2 }),
        sync('s', 'suspending'),
        sync('e1', 'exception', { finishTime: 1 }),
        sync('e2', 'exception', { finishTime: 2, fileType: 'folder' }),
        sync('other', 'uploading', { rootId: 'r2' }),
      ],
      'fileSync',
    )
    const running = { state: ['uploading', 'waiting', 'suspending'], rootId: 'r' }
    const list = async (query: object) =>
      idsOf(await file.getSyncFiles({ size: 20, page: 1, rootId: 'r', state: 'exception', ...query }))
    // The state ranks before the time: w ended at 9 but follows both uploads, and s comes last.
    // With one row a page, page 3 skips two rows and shows w.
    expect(await list(running)).toEqual(['u2', 'u1', 'w', 's'])
    expect(await list({ ...running, size: 1, page: 3 })).toEqual(['w'])
    // The root r is in the exception state too, but has no parent and is left out. The folder e2
    // is listed, as errors include folders.
    expect(await list({ tabName: 'error' })).toEqual(['e2', 'e1'])
    expect(await file.getSyncErrorCount('r', { state: 'exception' })).toBe(2)
    expect(
      await file.getSyncErrorCount('r', { state: ['exception', 'waiting'], typeCondition: 'files' }),
    ).toBe(2)

    // Only the named columns are written, so the name given for w is ignored.
    await file.updateDataByColumn(
      ['state', 'fid'],
      [
        { fileId: 'w', state: 'ignore', fid: 'f1', name: 'not this' },
        { fileId: 's', state: 'waiting', fid: 'f2' },
      ],
    )
    await file.batchDeleteFileTransfer([{ fileId: 'u1' }], { tableName: 'fileSync' })
    // w has left these states, u1 is deleted, and s is still listed because waiting is one of
    // them.
    expect(await list(running)).toEqual(['u2', 's'])
    expect(database.rows("SELECT name, fid, deleted FROM fileSync WHERE fileId = 'w'")).toEqual([
      { name: 'w.doc', fid: 'f1', deleted: 0 },
    ])
  })

  test('of the tenant are read to the last one', async () => {
    const { file } = database.DBManager
    // Makes exactly as many rows as one read can return. The first read is then full, and only a
    // second one, starting after its last id, finds "last".
    const numbers = 'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 10000)'
    database.engine.connection.exec(
      `INSERT INTO fileSync (fileId, tenantId) ${numbers} SELECT 's' || i, 't1' FROM n`,
    )
    await file.insertFileTransfer([sync('other', '', { tenantId: 't2' }), sync('last', '')], 'fileSync')
    const list = await file.getSyncFileList()
    expect(list).toHaveLength(10_001)
    expect(list.at(-1)).toMatchObject({ fileId: 'last' })
    database.engine.connection.exec('DROP TABLE fileSync')
    await expect(file.getSyncFileList()).rejects.toThrow()
    await expect(file.getSyncErrorCount('r', { state: 'exception' })).rejects.toThrow()
  })
})
