/*
 * Runs the disk records against a small imitation of the browser's database, whose content is the
 * map `disk` and whose failures `isFull` chooses. Requests answer through `setImmediate`, while
 * the waiting between tries hangs on the fake clock, so the test has to move both on.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { diskRecords } from './keptRecords'
import { FakeClock } from './testing/fakeClock'

/** What the disk has, and whether it takes and tells anything. */
const disk = new Map<string, unknown>()
let isFull: 'no' | 'at the opening' | 'at the end'

const settle = () => new Promise(setImmediate)
/** Tells its end like a request of the browser, a moment later. */
function later<Target extends object>(target: Target, end: () => string) {
  // The handler is looked up only when the turn comes, since the caller sets it after it has got
  // the target.
  setImmediate(() => (target as Record<string, (() => void) | undefined>)[end()]?.())
  return target
}

/** As much of a browser's database as the records use. */
const factory = {
  open: () =>
    later({ result: { transaction, close() {} }, error: new Error('backing store') }, () =>
      isFull === 'at the opening' ? 'onerror' : 'onsuccess',
    ),
} as unknown as IDBFactory

function transaction() {
  // Changes wait here until the transaction completes; one that aborts leaves the disk as it was,
  // though its requests have succeeded.
  const changes: (() => void)[] = []
  const answer = (result?: unknown, change = () => {}) => {
    changes.push(change)
    return later({ result }, () => 'onsuccess')
  }
  const store = {
    put: (value: unknown, key: string[]) => answer(key, () => disk.set(key.join(), value)),
    delete: (key: string[]) => answer(undefined, () => disk.delete(key.join())),
    getAllKeys: () => answer([...disk.keys()].map(key => key.split(','))),
    getAll: () => answer([...disk.values()]),
  }
  const own = { objectStore: () => store, error: new Error('quota') }
  setImmediate(() =>
    later(own, () => {
      if (isFull === 'at the end') return 'onabort'
      for (const change of changes) change()
      return 'oncomplete'
    }),
  )
  return own
}

beforeEach(() => {
  disk.clear()
  vi.stubGlobal('IDBKeyRange', { bound: (...keys: unknown[]) => keys })
})
afterEach(() => vi.unstubAllGlobals())

test.each(['at the opening', 'at the end'] as const)(
  'what a disk refuses that is full %s is there when it has room again, each in its newest form',
  async fullness => {
    const clock = new FakeClock()
    const records = diskRecords(factory, clock)
    disk.set('1001,draft,old', 'from yesterday')
    isFull = fullness
    // Not awaited: the read tries again until the disk answers, which takes until the clock is
    // moved below.
    const stored = records.all('draft', '1001')
    await records.put('draft', '1001', 'a', 'first')
    await records.put('draft', '1001', 'a', 'second')
    await records.put('draft', '1001', 'b', 'sent by now')
    // The waiting write of b must give way to this removal, or a later try would bring b back.
    await records.remove('draft', '1001', 'b')
    await records.put('draft', '2001', 'c', 'of somebody who leaves')
    // Drops the write still owed for c, so it must not turn up once there is room.
    await records.forget('2001')
    expect([...disk.values()]).toEqual(['from yesterday'])

    isFull = 'no'
    await records.put('draft', '1001', 'd', 'at once')
    for (let passed = 0; passed < 2; passed++) {
      clock.advance(10_000)
      // Promises and requests need real turns of the event loop between two moves of the clock:
      // opening takes one, a transaction two more.
      for (let turn = 0; turn < 9; turn++) await settle()
    }
    const kept = { '1001,draft,old': 'from yesterday', '1001,draft,a': 'second', '1001,draft,d': 'at once' }
    expect(Object.fromEntries(disk)).toEqual(kept)
    expect((await stored).get('old')).toBe('from yesterday')
  },
)
