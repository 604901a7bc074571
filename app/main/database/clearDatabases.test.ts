import { closeSync, copyFileSync, openSync, statSync, writeFileSync, writeSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, expect, it } from 'vitest'
import { clearDatabases } from './clearDatabases'
import { databaseFolder, fileName } from './testing/engine'

const folder = databaseFolder()
const log = { debug() {}, info() {}, error() {} }
afterEach(() => folder.remove())

it('leaves a member his synced folders and transfers, whatever the client was killed amid', () => {
  const member = folder.engine()
  member('insert', "INSERT INTO friend (id) VALUES ('2001')")
  member('insert', "INSERT INTO cache VALUES ('digestTs', '5')")
  member('insert', "INSERT INTO fileTransfer (fileId, state) VALUES ('t1', 'suspending')")
  member('insert', "INSERT INTO fileSync (fileId, path) VALUES ('f1', '/发布资料')")
  // As a killed client leaves them: the rows are in the log alone.
  const other = folder.file.replace('1001', '2001')
  for (const suffix of ['', '-wal']) copyFileSync(folder.file + suffix, other + suffix)
  member.database.disconnect()
  writeFileSync(`${folder.file}.2026-12-28T10-00-00.000Z`, 'put aside')

  clearDatabases(dirname(folder.file), log)
  expect(folder.names()).toEqual([fileName, fileName.replace('1001', '2001')])
  copyFileSync(other, folder.file)
  const next = folder.engine()
  expect(next('all', 'SELECT * FROM friend')).toEqual([])
  expect(next('all', 'SELECT * FROM cache')).toEqual([{ keyword: 'dbVersion', value: '38' }])
  expect(next('all', 'SELECT fileId, state FROM fileTransfer')).toEqual([
    { fileId: 't1', state: 'suspending' },
  ])
  expect(next('all', 'SELECT fileId, path FROM fileSync')).toEqual([{ fileId: 'f1', path: '/发布资料' }])
})

it('leaves them out of a damaged file, too, and a note of what could not be read', () => {
  const member = folder.engine()
  member('insert', "INSERT INTO fileTransfer (fileId, state) VALUES ('t1', 'suspending')")
  member('insert', "INSERT INTO fileSync (fileId, path) VALUES ('f1', '/发布资料')")
  const names = Array.from({ length: 500 }, (_, id) => ({ id, name: 'x'.repeat(4000) }))
  member('batchInsert', 'INSERT INTO friend (id,name) VALUES (@id,@name)', names)
  member.database.disconnect()
  const { size } = statSync(folder.file)
  const file = openSync(folder.file, 'r+')
  writeSync(file, Buffer.alloc(size / 4, 0xa5), 0, size / 4, size / 2)
  closeSync(file)
  const other = folder.file.replace('1001', '3001')
  writeFileSync(other, 'damaged '.repeat(2000))

  clearDatabases(dirname(folder.file), log)
  expect(folder.names()).toEqual([fileName, fileName.replace('1001', '3001')])
  const readAll = () => {
    const next = folder.engine()
    const rows = (sql: string) => next('all', sql) as object[]
    const found = ['friend', 'fileTransfer', 'fileSync'].map(table => rows(`SELECT * FROM ${table}`).length)
    const lost = rows("SELECT value FROM cache WHERE keyword = 'lostTables'")
    next.database.disconnect()
    return [found, lost]
  }
  expect(readAll()).toEqual([[0, 1, 1], []])
  copyFileSync(other, folder.file)
  expect(readAll()).toEqual([[0, 0, 0], [{ value: 'fileSync,fileTransfer' }]])
})
