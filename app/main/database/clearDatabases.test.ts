import { copyFileSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, expect, it } from 'vitest'
import { clearDatabases } from './clearDatabases'
import { databaseFolder, fileName } from './testing/engine'

const folder = databaseFolder()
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
  writeFileSync(folder.file.replace('1001', '3001'), 'damaged '.repeat(2000))
  writeFileSync(`${folder.file}.2026-12-28T10-00-00.000Z`, 'put aside')

  clearDatabases(dirname(folder.file))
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
