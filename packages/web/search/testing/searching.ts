/*
 * Sets up a search engine for tests, with a test database and cache, a fake clock and service
 * calls that answer with empty results. The store, database and cache are prepared first, then the
 * services are replaced, and only then is the engine created. A test changes the host or a
 * service's answer, calls `look`, and reads the engine; it must call `close` at the end, as the
 * replaced services are shared by everything that imports them.
 */
import { createPinia, setActivePinia } from 'pinia'
import { type EffectScope, effectScope, reactive } from 'vue'
import type { Router } from 'vue-router'
import { vi } from 'vitest'
import { FakeClock } from '#common/testing/fakeClock'
import { serviceApi } from '#http'
import { createTestCache } from '#im/cache/testing/testCache'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useUserStore } from '#web/base'
import { createSearchEngine } from '../engine/engine'
import type { SearchHost } from '../types'

type Given = { -readonly [Field in keyof SearchHost]: SearchHost[Field] }

/** An engine on a real database, and on services that find nothing until a test says what. */
export function startSearch(given: Partial<Given> = {}) {
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_user_setting({ superEntrance: true })
  const database = openDatabase()
  connectDatabase(database.host)
  const { cache } = createTestCache({ DBManager: database.DBManager })
  const clock = new FakeClock()
  // Reactive, so that the engine can follow later changes such as a new keyword. What the test
  // gives comes last and overrides the defaults.
  const host: Given = reactive({
    keyword: '',
    selectedTab: 'all',
    fileType: '',
    startTime: '',
    endTime: '',
    scrollToTop: vi.fn<() => void>(),
    scrollToHit: vi.fn<() => void>(),
    openSelectedTile: vi.fn<() => void>(),
    ...given,
  }) as Given
  const { globalsearch, contacts } = serviceApi
  const service = {
    searchMember: vi.spyOn(globalsearch, 'searchMember').mockResolvedValue([]),
    searchAppList: vi.spyOn(globalsearch, 'searchAppList').mockResolvedValue({}),
    searchFile: vi.spyOn(globalsearch, 'searchFile').mockResolvedValue({}),
    searchFileDetails: vi.spyOn(globalsearch, 'searchFileDetails').mockResolvedValue({}),
    searchPubaccounts: vi.spyOn(globalsearch, 'searchPubaccounts').mockResolvedValue({}),
    searchSchedule: vi.spyOn(globalsearch, 'searchSchedule').mockResolvedValue({}),
    searchOutUser: vi.spyOn(contacts, 'searchOutUser').mockResolvedValue([]),
    searchDeptList: vi.spyOn(contacts, 'searchDeptList').mockResolvedValue({}),
  }
  const router = { replace: vi.fn<(target: unknown) => void>() }
  const scope: EffectScope = effectScope()
  // Watchers and computed values created inside the scope end with it; without it they would
  // outlive the test.
  const engine = scope.run(() => createSearchEngine(host, { clock, router: router as unknown as Router }))!

  return {
    engine,
    host,
    clock,
    cache,
    router,
    service,
    database,
    /** As after each change of the keyword. */
    async look(keyword: string) {
      // The keyword is set first, so that both the reset and the search that follows see the new
      // one.
      host.keyword = keyword
      engine.reset()
      await engine.init()
    },
    close() {
      // The engine's effects stop before the real services return and the database closes, so none
      // of them reacts in between.
      scope.stop()
      vi.restoreAllMocks()
      database.close()
    },
  }
}
