/*
 * Plays starts of the client and changes of space, and checks what the application lists show
 * after each. The answers come from a recorder that reads said anew at each request, so a test
 * alters said between loads to let the service change its mind or fail. The database is opened
 * once for each test and outlives restart, which empties the stores and the cache; what showStored
 * brings back has thus come from the database.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { envFlags } from '#common/appConfig'
import { isError } from '#http'
import { connectService, startRecorder } from '#http/testing/recorder'
import { connectDatabase } from '#im/database'
import { openDatabase } from '#im/database/testing/openDatabase'
import { connectStore, useCommonStore, useUserStore } from '#web/base'
import { AppCache } from './appCache'
import { useAppLists } from './appLists'

/**
 * Without an English name that entry is empty, and serviceName is shown instead.
 */
const app = (serviceCode: string, english = '') => ({
  serviceCode,
  serviceName: `名${serviceCode}`,
  serviceNameMultiLangText: JSON.stringify({ en_US: english }),
  serviceIcon: `http://icons.example/${serviceCode}.png`,
})
const category = (id: string, ...codes: string[]) => ({
  id,
  name: `C${id}`,
  code: id,
  type: 1,
  sub: codes.map(code => app(code)),
})

/** What the service says of each list: by space, or nothing when it fails. */
let said: { all: (space: string) => unknown; common: (space: string) => unknown; delay: number }
/**
 * The tenantid header tells the space. Where said gives undefined, the answer is code 500.
 */
const service = await startRecorder(({ path, headers }) => {
  const isAll = path.endsWith('/all/application')
  const data = isAll ? said.all(headers.tenantid!) : said.common(headers.tenantid!)
  const { delay } = said
  return { body: data ? { code: 0, data } : { code: 500, message: 'busy' }, delay }
})
afterAll(() => service.stop())

let database: ReturnType<typeof openDatabase>
const enter = (space: string) =>
  useUserStore().update_userinfo({
    userInfo: { member_id: '1001', token: 'T', vlt_user_id: 'v1', tenant_id: space, qz_id: `q${space}` },
  })

/** As at another start of the client: nothing is left but the local database. */
function restart() {
  // The new Pinia must be active before a store is asked for. The cache lies outside of Pinia and
  // would survive, so it is emptied by hand.
  setActivePinia(createPinia())
  connectStore()
  enter('a')
  AppCache.clearCache()
  return useAppLists()
}

beforeEach(() => {
  connectService(service.url)
  database = openDatabase({ getLogonUser: () => useUserStore().userInfo })
  connectDatabase(database.host)
  const all = [category('1', 'x', 'y', 'XTTOUPING001'), category('2', 'z', 'x')]
  said = { all: () => ({ content: { domain: all } }), common: () => [app('z'), app('x')], delay: 0 }
  Object.assign(envFlags, { linux: false, privateStage: false, ohos: false })
})
afterEach(() => database.close())

const codes = (apps: { serviceCode: string }[] = []) => apps.map(({ serviceCode }) => serviceCode).join(' ')
const shown = (lists: ReturnType<typeof useAppLists>) => [
  codes(lists.commonApps),
  ...lists.categories.map(({ name, sub }) => `${name}: ${codes(sub)}`),
]
/**
 * Of x, y, XTTOUPING001, z and x again, the merged list keeps the first x and puts the casting one
 * in front; the categories stay as sent.
 */
const complete = ['z x', '全部应用: XTTOUPING001 x y z', 'C1: x y XTTOUPING001', 'C2: z x']
const load = (lists: ReturnType<typeof useAppLists>) => Promise.all([lists.loadCommon(), lists.loadAll()])
/**
 * Loading may be done before the rows are written. Two are expected, the common z and x.
 */
const stored = () =>
  vi.waitFor(() => expect(database.rows('SELECT * FROM applications WHERE isCommon = 1')).toHaveLength(2))

it('shows at the next start just what the service sent, each application once among all', async () => {
  const lists = restart()
  expect(await load(lists)).toEqual([true, true])
  expect(shown(lists)).toEqual(complete)
  await stored()

  const next = restart()
  await next.showStored()
  expect(shown(next)).toEqual(complete)
  expect(AppCache.get('x')?.logo).toBe('http://icons.example/x.png')

  // Where the common ones cannot be had, they are no fewer for it.
  said.common = () => undefined
  // A failed load resolves with an error instead of rejecting, so Promise.all still gives the
  // other one's result.
  expect((await load(next)).map(isError)).toEqual([true, false])
  expect(shown(next)).toEqual(complete)
  const third = restart()
  await third.showStored()
  expect(shown(third)).toEqual(complete)
})

it('lets the service’s answer stand against an older one from the disk', async () => {
  await load(restart())
  await stored()
  const lists = restart()
  said.common = () => [app('y')]
  // Started but not awaited, so that reading and loading overlap; y must win whichever ends first.
  const reading = lists.showStored()
  await lists.loadCommon()
  await reading
  expect(shown(lists)[0]).toBe('y')
})

it('drops what comes for a space that the user has left', async () => {
  const lists = restart()
  said = {
    all: space => ({ content: { domain: [category(space, space)] } }),
    common: s => [app(s)],
    delay: 30,
  }
  // The answers for a take 30 milliseconds, so they arrive after enter has moved on to b.
  const left = load(lists)
  enter('b')
  await Promise.all([left, load(lists)])
  expect(shown(lists)).toEqual(['b', '全部应用: b', 'Cb: b'])
  await vi.waitFor(() =>
    expect(database.rows('SELECT serviceCode, tenantId FROM applications')).toHaveLength(1),
  )
  expect(database.rows('SELECT serviceCode, tenantId FROM applications')).toEqual([
    { serviceCode: 'b', tenantId: 'b' },
  ])
})

it('names applications in the page’s language, and hides what the computer cannot use', async () => {
  const lists = restart()
  said.all = () => ({ content: { domain: [{ ...category('1'), sub: [app('x', 'Ex'), app('1305')] }] } })
  await load(lists)
  useCommonStore().update_language({ alias: 'en_US' })
  // The new language takes effect with show, without another load: x gets its English name, while
  // 1305 has none and keeps its service name.
  lists.show()
  expect(lists.categories[0]?.sub?.map(({ name }) => name)).toEqual(['Ex', '名1305'])
  Object.assign(envFlags, { linux: true })
  lists.show()
  expect(codes(lists.categories[0]?.sub)).toBe('x')
})

it('shows the other applications when the service sends odd ones', async () => {
  // Entries without a code are dropped, the code 7 becomes text and the null name an empty one; a
  // null category or sub does not spoil the rest.
  const odd = [null, { serviceCode: 7, serviceName: null }, { serviceName: 'no code' }, app('x')]
  said.all = () => ({ content: { domain: [{ id: 1, name: 'A', sub: null }, null, { id: 2, sub: odd }] } })
  const lists = restart()
  expect(await lists.loadAll()).toBe(true)
  const [all] = lists.categories
  expect(all?.sub?.map(({ serviceCode, name }) => [serviceCode, name])).toEqual([
    ['7', ''],
    ['x', '名x'],
  ])
})
