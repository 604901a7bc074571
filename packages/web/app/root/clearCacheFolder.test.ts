import { expect, test, vi } from 'vitest'
import { keptRecords } from '#common/keptRecords'
import { fakeShell } from '#common/testing/fakeShell'
import { clearCacheFolder } from './clearCacheFolder'

test('files of the moment go, but for those of messages that did not leave', async () => {
  const removed = vi.fn()
  const folder = { kind: 'folder' as const, size: 0, uniqueId: '', names: ['a.zip', 'b.txt', 'c.zip'] }
  const { korvane } = fakeShell({
    'app-getPath': () => '/data',
    'fs-scan': () => [folder],
    'fs-rm': removed,
  })
  vi.stubGlobal('korvane', korvane)
  await keptRecords.put('upload', '2001', 'm', { file: { tempZip: '/data/FilesCache/a.zip' } })
  await keptRecords.put('sealed', '2002', '', { tempZips: ['/data/FilesCache/c.zip'] })
  await clearCacheFolder()
  expect(removed).toHaveBeenCalledWith(['/data/FilesCache/b.txt'])
})
