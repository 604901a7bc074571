/*
 * Runs useOwnStatus while the session is marked as returning and again after the mark is gone. The
 * first expectation is an empty status and no roster record, the second the status that was put
 * into the cache.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effectScope, nextTick } from 'vue'
import { expect, it } from 'vitest'
import { KWIMCache } from '#im/cache'
import { createTestCache } from '#im/cache/testing/testCache'
import { useUserStore } from '#web/base'
import { useSessionStore } from '../../session/sessionStore'
import { useOwnStatus } from './ownCard'

it('asks for the own record once the member has been let in: no database is open before', async () => {
  setActivePinia(createPinia())
  createTestCache()
  const session = useSessionStore()
  session.isReturning = true
  useUserStore().update_userinfo({ userInfo: { member_id: '1001' } })
  // Takes the place of a component: the watchers belong to this scope and end with it.
  const scope = effectScope()
  const status = scope.run(useOwnStatus)!
  const rosters = KWIMCache.getRosterManager()
  expect([rosters.get('1001'), status.value]).toEqual([undefined, {}])

  session.isReturning = false
  // Vue runs watchers after the change by default, so they get a tick first.
  await nextTick()
  rosters.updateCache({ id: '1001', workStatus: { description: '休假' } })
  expect(status.value).toMatchObject({ description: '休假' })
  scope.stop()
})
