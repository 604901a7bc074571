/*
 * Runs the application entries against a database opened anew for each test, and reads the table
 * back in plain SQL to see what was really stored. The signed-in user is looked up through a
 * closure, so assigning `user` in the middle of a test signs him out or in. The clock stands still
 * at 500, which makes the time of a row that brings none predictable.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { systemClock } from '#common/clock'
import type { UserInfo } from '#common/userInfo'
import { openDatabase } from './testing/openDatabase'

const signedIn: UserInfo = { tenant_id: 't1', vlt_user_id: 'v1', member_id: '1001', qz_id: 'q1' }
let user: UserInfo | undefined
let database: ReturnType<typeof openDatabase>
beforeEach(() => {
  user = signedIn
  database = openDatabase({ getLogonUser: () => user, clock: { ...systemClock, now: () => 500 } })
})
afterEach(() => database.close())

const codesOf = (rows: { serviceCode: string | null }[] = []) => rows.map(({ serviceCode }) => serviceCode)

test('applications belong to who is signed in, and are replaced for him alone', async () => {
  const { application } = database.DBManager
  const success = vi.fn()
  // What both rows take from `signedIn`, as neither record names a member; only the second brings
  // a tenant of its own.
  const stored = { tenantId: 't1', qzId: 'q1', vltUserId: 'v1', memberId: '1001' }
  const empty = { categoryId: '', tqeId: '', url: '', serviceIcon: '', serviceName: '', serviceType: 0 }
  await application.insertApps(
    [
      { serviceCode: 'plan', serviceNameMultiLangText: { zh_CN: '日程' }, isCommon: true },
      { serviceCode: 'mail', tenantId: 't2', localTimestamp: 7 },
    ],
    success,
  )
  // Two records go in, but success hears once, of the first.
  expect(success).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ serviceCode: 'plan' }))
  // The key is built from who is signed in, so the second row is `t1_v1_mail` although its
  // tenantId is t2. Times come back as text.
  expect(database.rows('SELECT * FROM applications ORDER BY serviceCode DESC')).toEqual([
    {
      ...stored,
      ...empty,
      primaryKeyId: 't1_v1_plan',
      serviceCode: 'plan',
      isCommon: 1,
      serviceNameMultiLangText: '{"zh_CN":"日程"}',
      localTimestamp: '500',
    },
    {
      ...stored,
      ...empty,
      primaryKeyId: 't1_v1_mail',
      serviceCode: 'mail',
      tenantId: 't2',
      isCommon: 0,
      serviceNameMultiLangText: '',
      localTimestamp: '7',
    },
  ])

  // With nobody signed in the delete stops before it reaches the database, and both rows stay.
  user = undefined
  await application.deleteAllApps()
  expect(database.rows('SELECT 1 FROM applications')).toHaveLength(2)
  user = signedIn
  // Not awaited: the delete has to take effect before the insert that follows, or 'new' would be
  // gone too. The mail row survives because its tenantId is t2 and the delete asks for t1.
  void application.deleteAllApps()
  await application.insertApps({ serviceCode: 'new' })
  expect(database.rows('SELECT serviceCode, tenantId FROM applications')).toEqual([
    { serviceCode: 'mail', tenantId: 't2' },
    { serviceCode: 'new', tenantId: 't1' },
  ])
})

test('one becomes common or no longer is; a whole list can be made so', async () => {
  const { application } = database.DBManager
  const rows = () =>
    database.rows('SELECT isCommon, serviceName, localTimestamp ts FROM applications ORDER BY serviceCode')
  await application.insertApps(['a', 'b', 'c'].map(serviceCode => ({ serviceCode, isCommon: 1, url: 'u' })))
  await application.updateAppProps({ serviceCode: 'a', isCommon: 0, serviceName: 'A', localTimestamp: 9 })
  expect(rows()[0]).toEqual({ isCommon: 0, serviceName: 'A', ts: '9' })
  // The 1 outweighs the record's own `isCommon: 0`. The name and time that it lacks are written as
  // '' and 500, and 'none' matches no row and adds none.
  await application.updateAppProps([{ serviceCode: 'a', isCommon: 0 }, { serviceCode: 'none' }], 1)
  expect(rows()).toEqual([1, 2, 3].map(() => ({ isCommon: 1, serviceName: '', ts: '500' })))
  expect(database.rows("SELECT url FROM applications WHERE url = 'u'")).toHaveLength(3)
})

// An empty value and an unknown column do not narrow the query. In '%a_%' the underscore is an
// ordinary character: it finds 'xa_1' but not 'xab1'. An order that is no column falls back to
// localTimestamp ascending, which is c (1), b (2), a (3).
test.each([
  ['all, in their order', {}, ['c', 'b', 'a']],
  ['a condition', { conditions: { isCommon: 1, vltUserId: '', unknown: 1 } }, ['b', 'a']],
  ['a part of the name', { conditions: { serviceName: '%a_%' } }, ['a']],
  ['no wildcard', { conditions: { serviceName: 'a_%' } }, []],
  ['another tenant', { conditions: { tenantId: 't2' } }, ['d']],
  ['an order', { orderBy: 'serviceCode', orderDir: 'desc' }, ['c', 'b', 'a']],
  ['no order', { orderBy: '1; DROP TABLE applications', orderDir: '--' }, ['c', 'b', 'a']],
])('a query by %s', async (_what, query, expected) => {
  const { application } = database.DBManager
  await application.insertApps([
    { serviceCode: 'a', localTimestamp: 3, isCommon: 1, serviceName: 'xa_1' },
    { serviceCode: 'b', localTimestamp: 2, isCommon: 1, serviceName: 'xab1' },
    { serviceCode: 'c', localTimestamp: 1 },
    { serviceCode: 'd', tenantId: 't2' },
  ])
  expect(codesOf(await application.queryApps(query))).toEqual(expected)
})

test('a query gives the columns that exist, and nothing when it fails', async () => {
  const { application } = database.DBManager
  await application.insertApps({ serviceCode: 'a' })
  expect(await application.queryApps({ fields: ['serviceCode', 'x'] })).toEqual([{ serviceCode: 'a' }])
  // With no known field left, whole rows are read.
  expect((await application.queryApps({ fields: ['x'] }))?.[0]).toHaveProperty('primaryKeyId')
  // Without its table the read fails, which must give undefined and not an empty list.
  database.engine.connection.exec('DROP TABLE applications')
  expect(await application.queryApps()).toBeUndefined()
})
