import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { $eventbus } from '#common/eventbus'
import { storage } from '#common/storage'
import { fakeShell } from '#common/testing/fakeShell'
import * as applications from '#http/callbacks/index'
import { connectService, startRecorder } from '#http/testing/recorder'
import { createTestCache } from '#im/cache/testing/testCache'
import { applyPortalTheme, connectStore, useUserStore } from '#web/base'
import { hasCommonTenant, updateContactsNoCommonTenant } from './commonTenant'
import { updateFormateTime } from './dayChange'
import { requestStyleConfig } from './theme'

/** Contact 2 shares no tenant with the user, and about 3 the service cannot tell. */
const service = await startRecorder(({ query: { memberId2 } }) =>
  memberId2 === '3'
    ? { status: 500, body: '' }
    : { body: { code: 0, data: { hasSameTenant: memberId2 !== '2' } } },
)
afterAll(() => service.stop())
beforeAll(() => connectService(service.url))

const key = 'noCommonTenantRosterId_1001'
let cache: ReturnType<typeof createTestCache>['cache']

beforeEach(() => {
  setActivePinia(createPinia())
  storage.clear()
  service.requests.length = 0
  cache = createTestCache({ surroundings: { storage } }).cache
  for (const id of ['1', '2', '3', '4']) {
    cache.getRosterManager().updateCache({ id, name: id })
    if (id !== '4') cache.getDigestManager().updateCache({ id, type: 'chat' })
  }
})

it('takes nobody for a stranger because the service does not answer', async () => {
  expect(await Promise.all(['1', '2', '3'].map(hasCommonTenant))).toEqual([true, false, true])
  expect(storage.get(key)).toEqual({ 2: true })
})

it('asks again about yesterday’s strangers who still have a conversation', async () => {
  storage.set(key, { 1: true, 2: true, 3: true, 4: true })
  await updateContactsNoCommonTenant()
  expect(service.requests.map(({ query }) => query.memberId2).sort()).toEqual(['1', '2', '3'])
  expect(storage.get(key)).toEqual({ 2: true })

  service.requests.length = 0
  storage.set(key, { 4: true })
  await updateContactsNoCommonTenant()
  expect([service.requests, storage.get(key)]).toEqual([[], undefined])
})

it('redraws times with the first message of a day alone', () => {
  let redrawn = 0
  const onUpdateFormateTime = () => void redrawn++
  $eventbus.$on('onUpdateFormateTime', onUpdateFormateTime)
  const evening = new Date(2025, 2, 14, 23, 59)
  cache.getDigestManager().updateDateTime({ lastUpdateDateTime: new Date(2025, 2, 14, 8).getTime() })
  for (const [minutes, expected] of [
    [0, 0],
    [2, 1],
    [600, 1],
    [-1440, 2],
  ] as const) {
    updateFormateTime(new Date(evening.getTime() + minutes * 60_000))
    expect(redrawn).toBe(expected)
  }
  $eventbus.$off('onUpdateFormateTime', onUpdateFormateTime)
})

it('keeps the theme that the user has chosen while the tenant’s was on its way', async () => {
  connectStore()
  vi.stubGlobal('korvane', fakeShell({ 'korvane.setContext': () => {} }).korvane)
  const theme = { pcEnable: true, currentTheme: 'default' }
  let answer = (_theme: object) => {}
  vi.spyOn(applications, 'getWebTheme').mockReturnValue(new Promise(done => (answer = done as never)))
  const loaded = requestStyleConfig()
  applyPortalTheme({ ...theme, currentTheme: 'defaultDark' })
  answer(theme)
  await loaded
  expect(useUserStore().userSetting.theme).toMatchObject({ currentTheme: 'defaultDark' })
  vi.unstubAllGlobals()
})
