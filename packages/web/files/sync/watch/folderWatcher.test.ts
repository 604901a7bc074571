import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { WatchedChange } from '#constant/channels/files'
import { FakeClock } from '#common/testing/fakeClock'
import { fakeShell } from '#common/testing/fakeShell'
import { FolderWatcherManager } from './folderWatcherManager'

let clock: FakeClock
let report: (kind: WatchedChange['kind'], path: string) => void
let manager: FolderWatcherManager
let heard: string[]
let isRootThere = true

beforeEach(async () => {
  clock = new FakeClock()
  heard = []
  isRootThere = true
  const { korvane } = fakeShell({
    'fs-scan': paths => paths.map(() => ({ kind: isRootThere ? 'folder' : 'none', size: 0, uniqueId: '' })),
  })
  vi.stubGlobal('korvane', korvane)
  manager = new FolderWatcherManager({
    clock,
    oldPathOf: async (_root, path) => (path === '/r/new' ? '/r/old' : undefined),
    watch: async (_folder, onChange) => {
      report = (kind, path) => onChange({ kind, path })
      return async () => {}
    },
  })
  manager.setOnEventCallback((type, { path }) => void heard.push(`${type} ${path}`))
  await manager.startWatching({ path: '/r', watchFiles: 'txt', deleted: 0 })
})
afterEach(() => vi.unstubAllGlobals())

/** What is told after so long a time. */
async function after(duration: number) {
  clock.advance(duration)
  await new Promise(done => setTimeout(done))
  return heard.splice(0)
}

test('each file has a pause of its own, and a removal is held until it is sure', async () => {
  for (const path of ['/r/a.txt', '/r/b.txt', '/r/c.pdf']) report('change', path)
  report('add', '/r/d.txt')
  expect(await after(1000)).toEqual(['add /r/d.txt'])
  report('change', '/r/b.txt')
  expect(await after(1000)).toEqual(['change /r/a.txt'])
  expect(await after(1000)).toEqual(['change /r/b.txt'])

  for (const path of ['/r/back.txt', '/r/图/a.txt']) report('unlink', path)
  for (const path of ['/r/图', '/r/old']) report('unlinkDir', path)
  report('unlink', '/r/图/b.txt')
  report('add', '/r/back.txt')
  report('addDir', '/r/new')
  expect(await after(1000)).toEqual(['add /r/back.txt', 'rename /r/new'])
  expect(await after(28_999)).toEqual([])
  expect(await after(1)).toEqual(['unlinkDir /r/图'])
})

test('a folder that goes is told once, and a watch that was stopped tells nothing', async () => {
  isRootThere = false
  expect(await after(5000)).toEqual(['unlinkDir /r'])
  expect(await after(5000)).toEqual([])
  report('unlink', '/r/a.txt')
  report('change', '/r/b.txt')
  await manager.stopWatching({ path: '/r' })
  expect(await after(60_000)).toEqual([])
})
