/*
 * Mounts the default tile and calls the menu handler against a local recorder that plays the
 * service, then reads what reached the launcher, the event bus, the stores, the recorded requests
 * and the toast. The recorder runs for the whole file, while stores, database and shell are made
 * anew before each test. Tests steer the recorder's answers through `refuses` and `listed`.
 */
import { enableAutoUnmount, flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import type { LaunchOptions } from '#common/actions/webApps'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { fakeShell } from '#common/testing/fakeShell'
import { connectService, startRecorder } from '#http/testing/recorder'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useRecentUseStore, useTenantStore, useUserStore } from '#web/base'
import { AppCache } from './appCache'
import { highlightAppName, normalizeAppList } from './appList'
import { handleAppMenuAction } from './appMenu'
import { tileOf } from './tiles'

enableAutoUnmount(afterEach)

let refuses = false
/** What the lists hold, where they are there though changes are refused. */
let listed: object[] | undefined
/**
 * Reads are answered from `listed` before `refuses` is looked at, so a change can fail while the
 * list can still be read. Paths ending in `menuitems` get the list wrapped as `personal`, other
 * reads get it bare.
 */
const service = await startRecorder(({ method, path }) => {
  if (listed && method === 'GET')
    return { body: { code: 0, data: path.endsWith('menuitems') ? { personal: listed } : listed } }
  return { body: refuses ? { code: 500, message: '服务繁忙' } : { code: 0, data: {} } }
})
afterAll(() => service.stop())
/**
 * The last two segments of each path, so that `/any/personal/menuitem` reads `personal/menuitem`.
 */
const asked = () => service.requests.map(({ path }) => path.split('/').slice(-2).join('/'))

const launched = vi.fn(async (_options: LaunchOptions) => {})
let database: ReturnType<typeof openDatabase>
beforeEach(() => {
  connectService(service.url)
  // Pinia must be active before a store is first used, as `useUserStore` is below.
  setActivePinia(createPinia())
  connectStore()
  useUserStore().update_userinfo({
    userInfo: { member_id: '1001', tenant_id: 't1', qz_id: 'q1', token: 'T' },
  })
  database = openDatabase()
  connectDatabase(database.host)
  Object.assign(globalThis, fakeShell())
  pageActions.launchApp.ownedBy(async () => launched)
  // Clears the calls but keeps the implementation, so a test that replaces it has to put it back
  // itself.
  launched.mockClear()
  service.requests.length = 0
  refuses = false
  listed = undefined
  // The cache belongs to the module and outlives a test; a record left in it would fill the tile
  // that has to start empty.
  AppCache.clearCache()
  document.body.innerHTML = ''
})
afterEach(() => database.close())

/**
 * The tag in the name shows that tiles draw names as text.
 */
const survey = { serviceCode: 'survey', serviceName: '问卷<b>', serviceIcon: 'https://i.example/s.png' }
const open = (props: object = {}) =>
  mount(tileOf(''), { props: { serviceCode: 'survey', ...props }, attachTo: document.body })

it('shows its application also when the cache hears of it later', async () => {
  const tile = open()
  expect(tile.text()).toBe('')
  normalizeAppList([{ ...survey }])
  await nextTick()
  expect([tile.text(), tile.find('img').attributes('src')]).toEqual(['问卷<b>', survey.serviceIcon])
  // With the cache empty again, the name can come from the `app` property alone, through
  // `standInFor`.
  AppCache.clearCache()
  await tile.setProps({ app: { ...survey } })
  expect(tile.text()).toBe('问卷<b>')
})

it('opens once for a double click, and remembers the use whatever fails', async () => {
  let now = 5000
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  normalizeAppList([{ ...survey }])
  // Statistics that throw must not cost the launch or the record of the use: `keepUse` catches
  // what its report throws and goes on.
  korvane.uba.reportUbaAnalys = () => {
    throw new Error('no statistics')
  }
  const used: string[] = []
  const end = $eventbus.hear({ onSaveUsedRecord: id => used.push(id) })
  const tile = open({ isNeedShowNew: true })
  // The clock reads 5000, 5500 and 5800 at the three clicks, of which two may launch.
  for (const pause of [0, 500, 300]) {
    now += pause
    await tile.find('.open').trigger('click')
  }
  // `keepUse` does not wait for the saving, so the store fills some time after the click.
  await vi.waitFor(() => expect(useRecentUseStore().recentUseList).toHaveLength(1))
  expect(launched).toHaveBeenCalledTimes(2)
  expect(launched).toHaveBeenCalledWith(expect.objectContaining({ serviceCode: 'survey', moduleType: 4 }))
  expect(used).toEqual(['survey', 'survey'])
  end()
  vi.restoreAllMocks()
})

it('opens once for several clicks while the service takes its time', async () => {
  let now = 5000
  // Each reading of the clock is a second later, so the time between clicks cannot be what holds
  // the second and third back: the pending launch is.
  vi.spyOn(performance, 'now').mockImplementation(() => (now += 1000))
  normalizeAppList([{ ...survey }])
  launched.mockImplementation(() => new Promise(() => {}))
  const tile = open()
  for (let click = 0; click < 3; click++) await tile.find('.open').trigger('click')
  await vi.waitFor(() => expect(launched).toHaveBeenCalledTimes(1))
  // The tile is released by this callback, though the promise of the launch never settles.
  launched.mock.lastCall![0].onBeforeOpen!()
  await flushPromises()
  await tile.find('.open').trigger('click')
  await vi.waitFor(() => expect(launched).toHaveBeenCalledTimes(2))
  launched.mockImplementation(async () => {})
  vi.restoreAllMocks()
})

// The result is markup, so the name is escaped with or without a match. Case is ignored in the
// search but kept in the output, `<i>` is found as typed rather than in its escaped form, and an
// empty keyword marks nothing.
it('marks the first place of a keyword, and takes names for texts', () => {
  for (const [name, keyword, markup] of [
    ['aba', 'a', '<span class="namehighlight">a</span>ba'],
    ['<i>A', 'a', '&#60;i&#62;<span class="namehighlight">A</span>'],
    ['<i>A', 'b', '&#60;i&#62;A'],
    ['x<i>', '<i>', 'x<span class="namehighlight">&#60;i&#62;</span>'],
    ['x', '', 'x'],
  ] as const) {
    expect(highlightAppName(name, keyword)).toBe(markup)
  }
})

const says = () => document.querySelector('.toast')?.textContent
const entries = (...codes: string[]) => codes.map(serviceCode => ({ serviceCode, name: serviceCode }))
const twelve = entries(...'abcdefghijkl')

// Where the request is `undefined`, the menus already in the store settle the matter: the entry is
// there, or twelve are.
it.each([
  ['addNavigation', {}, 'personal/menuitem', '添加成功'],
  ['addNavigation', { tenantMenuList: entries('survey') }, undefined, '该应用已被添加至导航栏'],
  ['addNavigation', { personalMenuList: twelve }, undefined, '上限12个前往编辑导航栏'],
  ['removeNav', { personalMenuList: entries('survey') }, 'personal/menuitem', '移除成功'],
  ['addCommon', {}, 'type/serviceCode', '添加成功'],
  ['removeCommon', {}, 'type/serviceCode', '移除成功'],
])('%s with %o says how it went', async (code, menus, request, message) => {
  const navMenu = { tenantMenuList: [], personalMenuList: [], sysMenuList: [], ...menus }
  useTenantStore().updateNavmenu({ navMenu })
  const item = { id: 'survey', serviceCode: 'survey', name: '问卷' }
  await handleAppMenuAction({ code, item })
  await flushPromises()
  expect(asked()[0]).toBe(request)
  expect(says()).toContain(message)
  if (!request) return

  // Without this, `says` would find the toast of the first round.
  document.body.innerHTML = ''
  refuses = true
  await handleAppMenuAction({ code, item })
  await flushPromises()
  expect(says()).toBe('服务繁忙')
})

it.each(['addNavigation', 'addCommon', 'removeNav', 'removeCommon'])(
  'believes the list where the answer to %s was lost',
  async code => {
    refuses = true
    const results = []
    // The change is refused both times, and the list decides: an addition counts as made once
    // `survey` is listed, a removal once it is not.
    for (const list of [[], [survey]]) {
      listed = list
      document.body.innerHTML = ''
      await handleAppMenuAction({ code, item: { serviceCode: 'survey' } })
      results.push(says())
    }
    const [made, missed] = [code.startsWith('add') ? '添加成功' : '移除成功', '服务繁忙']
    expect(results).toEqual(code.startsWith('add') ? [missed, made] : [made, missed])
  },
)
