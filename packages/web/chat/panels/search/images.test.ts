/*
 * Tests the paged picture search of a chat and the headings its pictures are grouped under. A mock
 * stands in for the service and filters and slices a list of 300 files, while hidden messages are
 * looked up in the test database. Each test starts with a new database, store and picture list.
 * The mock `asked` outlasts a test, so it is cleared before each one.
 */
import { effectScope } from 'vue'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { KWIMCache } from '#im/cache'
import type { FileCache } from '#im/cache/files/fileCache'
import { createTestCache } from '#im/cache/testing/testCache'
import type { SharedFile } from '#im/client'
import { connectDatabase } from '#im/database'
import { conversation } from '#im/database/testing/messages'
import { openDatabase } from '#im/database/testing/openDatabase'
import { readOn } from '#web/shared/paging/testing/readOn'
import { type ChatSearchImage, sectionsOf } from './pictures'
import { useImages } from './useImages'

let local: ReturnType<typeof openDatabase>
let found: ReturnType<typeof useImages>
let isAway: boolean
const asked = vi.fn<(start?: number) => void>()

/** Newest first; nobody knows who sent the first 130. */
const sent = Array.from({ length: 300 }, (_, at) => ({
  id: `g1-${300 - at}`,
  creator: at < 130 ? '77' : '1002',
  attachId: `a${at}`,
  ts: 300 - at,
  owner: [],
})) satisfies SharedFile[]

beforeEach(() => {
  setActivePinia(createPinia())
  local = openDatabase()
  const { cache } = createTestCache({ DBManager: local.DBManager })
  cache.getRosterManager().updateCache({ id: '1002', name: '李四' })
  connectDatabase(local.host)
  isAway = false
  asked.mockClear()
  // Filters by sender before it slices, so `total` counts what the condition leaves: a search for
  // 77 has a total of 130.
  vi.spyOn(KWIMCache.getFileManager(), 'getSharedFiles').mockImplementation(
    ({ start = 0, size = 0, creator, success, error }: Parameters<FileCache['getSharedFiles']>[0]) => {
      asked(start)
      if (isAway) return error?.()
      const list = sent.filter(file => !creator?.length || creator.includes(file.creator))
      success?.({ total: list.length, list: list.slice(start, start + size) })
    },
  )
  found = effectScope().run(() => useImages('g1', 'groupchat'))!
})
afterEach(() => {
  vi.restoreAllMocks()
  local.close()
})

async function look(senderIds: string[] = []) {
  found.search({ keyword: '', senderIds, days: [] })
  await readOn(found, 0)
}
const ids = () => found.hits.value.map(({ id }) => id)

it('reads past pictures of unknown senders, and to the last one', async () => {
  await look()
  expect([ids().length, found.isEnd.value]).toEqual([0, false])
  // The second page holds files 120 to 239. Ten of them still come from 77, which leaves 110, and
  // the first of these is file 130 with the id g1-170.
  await readOn(found, 1)
  expect([ids().length, ids()[0]]).toEqual([110, 'g1-170'])
  isAway = true
  await readOn(found)
  expect([found.hasFailed.value, ids().length]).toEqual([true, 110])
  isAway = false
  found.retry()
  await readOn(found)
  expect([found.isEnd.value, ids().length, ids().at(-1)]).toEqual([true, 170, 'g1-1'])
  // The start counts all files read so far, shown or not. The failed third page added none, so the
  // retry asks from 240 again.
  expect(asked.mock.calls.flat()).toEqual([0, 120, 240, 240])
  await look(['77'])
  expect(ids()).toEqual([])
})

it('leaves out what only others may see', async () => {
  // These are g1-169, which only 1003 may see, and g1-170. The message of g1-168 is not stored at
  // all, and its picture is still shown.
  const rows = conversation('g1', 170).slice(-2)
  await local.DBManager.message.insertMessage([{ ...rows[0]!, visibles: '["1003"]' }, rows[1]!])
  await look()
  await readOn(found, 1)
  expect(ids().slice(0, 2)).toEqual(['g1-170', 'g1-168'])
})

// 1 March 2026 is a Sunday, so its week reaches back to Monday 23 February. 16 March is a Monday,
// so the evening before belongs to the month only.
test.each([
  [
    '2026-03-01T12:00',
    ['2026-03-01T09:00', '2026-02-23T00:01', '2026-02-22T23:00'],
    ['本周', '本周', '2026-02'],
  ],
  ['2026-03-16T12:00', ['2026-03-16T09:00', '2026-03-15T23:00'], ['本周', '本月']],
  ['2026-06-10T12:00', ['2026-03-02T09:00', '2025-03-02T09:00'], ['2026-03', '2025-03']],
])('on %s, pictures of %j stand under %j', (now, times, labels) => {
  const images = times.map(time => ({ dateline: Date.parse(time) }) as ChatSearchImage)
  const sections = sectionsOf(images, new Date(now))
  expect(sections.flatMap(({ label, images: held }) => held.map(() => label))).toEqual(labels)
})
