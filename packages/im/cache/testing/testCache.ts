import { memoryRecords } from '#common/keptRecords'
import { PageStorage, memoryStore } from '#common/storage'
import type { KWIMChat } from '#im/client'
import type { DBManager } from '#im/database'
import { connectCache } from '..'
import type { CacheSurroundings } from '../surroundings'
import { fakeChat } from './fakeChat'
import { type DatabaseAnswers, fakeDatabase } from './fakeDatabase'

interface Given {
  /** What the service answers. */
  chat?: Partial<KWIMChat>
  /** What the local database answers. */
  database?: DatabaseAnswers
  /** A real database in the place of the fake one: `openDatabase().DBManager`. */
  DBManager?: DBManager
  surroundings?: Partial<CacheSurroundings>
}

/**
 * The cache of member 1001 on a service and a database that answer what the test says. From here on it is the
 * `KWIMCache` of the module under test.
 *
 *     const { cache, askedFor, pass } = createTestCache({ chat: { … }, database: { … } })
 */
export function createTestCache(given: Given = {}) {
  const service = fakeChat(given.chat)
  const local = fakeDatabase(given.database)
  const { clock } = service
  const changed: object[] = []
  const changedLists: object[] = []
  const cache = connectCache({
    chat: service.chat,
    database: given.DBManager ?? local.database,
    clock,
    idle: run => clock.after(1, () => run(() => true)),
    storage: new PageStorage(memoryStore()),
    kept: memoryRecords(),
    page: {
      changed: record => void changed.push(record),
      changedList: list => void changedLists.push(list),
    },
    ...given.surroundings,
  })

  /** Lets time pass, and what waits for the database or the service come to its end. */
  async function pass(duration = 0): Promise<void> {
    await settle()
    clock.advance(duration)
    await settle()
  }

  return {
    ...service,
    ...local,
    /** May be changed while the test runs. */
    answers: { chat: service.answers, database: local.answers },
    cache,
    pass,
    changed,
    changedLists,
  }
}

const settle = () => new Promise<void>(done => setImmediate(done))
