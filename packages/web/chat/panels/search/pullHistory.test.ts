/*
 * Tests how the history of a chat is pulled slice by slice, and the day from which it is wanted.
 * The mocked service holds 500 messages, where version n was sent at n * 1000 milliseconds, so
 * versions and times can be converted into each other. Each test stores some of them first and
 * then compares the slices that were asked for. Setting `failure` makes the service fail.
 */
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { KWIMCache } from '#im/cache'
import type { VersionSlice } from '#im/cache/messages/records'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase } from '#im/database'
import { conversation } from '#im/database/testing/messages'
import { openDatabase } from '#im/database/testing/openDatabase'
import { pullHistory } from './pullHistory'
import { monthsBefore } from './timeRanges'

const newest = 500
/** What the service keeps: a message a second. */
const kept = conversation('g1', newest)
let local: ReturnType<typeof openDatabase>
let asked: string[]
/**
 * Names the callback that the mock calls instead of answering.
 */
let failure: 'error' | 'saveFailed' | undefined

beforeEach(() => {
  local = openDatabase()
  const { cache } = createTestCache({ DBManager: local.DBManager })
  connectDatabase(local.host)
  // The pull takes the newest version from this entry. Without it that version counts as 0, and
  // nothing would be asked for.
  cache
    .getDigestManager()
    .updateCache({ id: 'g1', type: 'groupchat', sessionVersion: newest, dateline: newest * 1000 })
  asked = []
  failure = undefined
  vi.spyOn(KWIMCache.getMessageManager(), 'getRemoteMessage').mockImplementation(
    ({ startVersion = 0, endVersion = 0, success, saveFinish, ...slice }: VersionSlice) => {
      asked.push(`${startVersion}-${endVersion}`)
      if (failure) return slice[failure]?.()
      // Index 0 holds version 1, so the slice "300-500" brings versions 301 to 500, without the
      // start and with the end.
      const list = kept
        .slice(startVersion, endVersion)
        .map(({ sessionVersion, ts }) => ({ sessionVersion, dateline: ts }) as never)
      success?.({ list })
      saveFinish?.({ list })
    },
  )
})
afterEach(() => {
  vi.restoreAllMocks()
  local.close()
})

const pull = (since: number, isWanted = () => true) => {
  const percents: number[] = []
  const whole = pullHistory({ id: 'g1', type: 'groupchat' }, since, {
    isWanted,
    onProgress: percent => percents.push(percent),
  })
  return whole.then(isWhole => ({ isWhole, percents }))
}

// With 401 to 500 stored, 401 is the oldest version here and the pull begins there, so one version
// is read twice. Where the newest is missing, it begins at 500 whatever else is stored.
test.each([
  ['nothing', [0, 0], 250_000, ['300-500', '100-300']],
  ['everything since then', [200, 500], 201_000, []],
  ['only the newest', [400, 500], 350_000, ['201-401']],
  ['all but the newest', [0, 400], 450_000, ['300-500']],
])('with %s stored, it asks for what is missing', async (_, [from, to], since, slices) => {
  await local.DBManager.message.insertMessage(kept.slice(from, to))
  expect((await pull(since)).isWhole).toBe(true)
  expect(asked).toEqual(slices)
})

it('fills a gap from the newest message on, down to the first of the chat', async () => {
  await local.DBManager.message.insertMessage([...kept.slice(0, 300), ...kept.slice(302)])
  // After the first slice the oldest time is 301000, and 199000 of 500001 is 40 percent. The last
  // slice reaches version 1 and ends the pull before it reports any progress.
  expect(await pull(-1)).toEqual({ isWhole: true, percents: [40, 80] })
  expect(asked).toEqual(['300-500', '100-300', '0-100'])
})

it('tells of a failure, and ends when nobody waits', async () => {
  for (failure of ['error', 'saveFailed'] as const) expect(await pull(0).catch(() => 'failed')).toBe('failed')
  failure = undefined
  // Both failures have asked once each, so this pull may ask just once more before it is no longer
  // wanted.
  expect((await pull(0, () => asked.length < 3)).isWhole).toBe(false)
  expect(asked).toHaveLength(3)
})

// February 2026 has no day 31, so the date runs on by three days to 3 March. In the leap year 2028
// it runs on by two.
test.each([
  [1, '2026-03-31', '2026-03-03'],
  [1, '2028-03-31', '2028-03-02'],
  [12, '2028-02-29', '2027-03-01'],
  [6, '2026-02-10', '2025-08-10'],
])('%i months before %s is %s', (months, now, day) => {
  expect(monthsBefore(months, new Date(`${now}T15:00`))).toBe(Date.parse(`${day}T00:00`))
})
