/*
 * Tests the caches of templates, icons and to-do kinds on a test cache, in part over a real test
 * database. The tests play the service themselves: `askedFor` gives the requests made so far, and
 * calling `success` on one delivers its answer. Time moves when the test advances the clock, so
 * pauses can be checked to the last step.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { openDatabase } from '#im/database/testing/openDatabase'
import { createTestCache } from '../testing/testCache'
import type { GetTemplates } from '../types'

const texts = (title: string) => ({ zh_CN: { title } })
const titleOf = (template?: { content?: Record<string, Record<string, string>> }) =>
  template?.content?.zh_CN?.title

describe('at the start', () => {
  let database: ReturnType<typeof openDatabase>
  // `void` keeps the hook from returning the database, because Vitest gives a meaning to what
  // `beforeEach` returns.
  beforeEach(() => void (database = openDatabase()))
  afterEach(() => database.close())

  test('message templates come from the table, and then what has changed since', async () => {
    const { DBManager } = database
    const { cache, askedFor, pass } = createTestCache({ DBManager })
    const templates = cache.getMsgTplManager()
    await DBManager.template.insertMsgTPL([{ id: 'a', name: 'A', type: 'kv', template: texts('old') }])
    // The time is stored as text and must come out as the number 7 in the request.
    await DBManager.manager.saveCache({ keyword: 'TQE_MSG_TPL_TIME', value: '7' })
    // The tenant is a number here and a string in the lookup below; both lead to the key "7_".
    const icons = [{ tenantId: 7, serviceIcon: 'i.png' }]
    await DBManager.manager.saveCache({ keyword: 'app_icons', value: JSON.stringify(icons) })

    const [localLoaded, remoteLoaded] = [vi.fn(), vi.fn()]
    await templates.initCache({ localLoaded, remoteLoaded })
    expect(templates.get('a')).toMatchObject({ name: 'A', type: 'kv', content: texts('old') })
    expect(templates.getIcon({ tenantId: '7' })).toEqual({ icon: 'i.png', iconFont: '' })
    // The start is over although the service has not answered yet.
    expect([localLoaded, remoteLoaded].map(({ mock }) => mock.calls.length)).toEqual([1, 0])
    expect(askedFor('getMessageTemplate')).toMatchObject([{ ts: 7 }])
    // The answer has neither name nor type, only a newer text and the time for the next pull.
    askedFor('getMessageTemplate')[0]!.success!({ data: [{ id: 'a', template: texts('new') }], nextTs: 9 })
    expect(remoteLoaded).toHaveBeenCalledOnce()
    // Storing goes on after `success` has returned, and the next start needs the new time to be in
    // the table.
    await pass()

    // The rows read at the first start still say 'old'. They are not merged a second time, so
    // 'new' stays, whereas the time is read afresh and is now 9.
    await templates.initCache({})
    expect([titleOf(templates.get('a')), askedFor('getMessageTemplate')[1]]).toMatchObject(['new', { ts: 9 }])
    // A second cache has nothing in memory, so finding 'new' here proves that the answer was
    // written to the table.
    const next = createTestCache({ DBManager }).cache.getMsgTplManager()
    await next.initCache({})
    expect(titleOf(next.get('a'))).toBe('new')

    // With the table gone the templates cannot be written, so the time must stay 9. Had it moved
    // to 11, the next pull would pass over 'b'.
    database.engine.connection.exec('DROP TABLE messageTemplate')
    askedFor('getMessageTemplate')[1]!.success!({ data: [{ id: 'b' }], nextTs: 11 })
    await pass()
    expect(await DBManager.manager.readCache({ keyword: 'TQE_MSG_TPL_TIME' })).toBe('9')
  })

  test('templates of notifications are asked for in full, since the table lacks their icons', async () => {
    const { DBManager } = database
    const { cache, askedFor } = createTestCache({ DBManager })
    const templates = cache.getNotifyTplManager()
    await DBManager.template.insertNotifyTPL({ id: 'tab', tabType: 'x', template: texts('标题') })
    // A stored time of 7 must make no difference: the request below still starts from 0.
    await DBManager.manager.saveCache({ keyword: 'TQE_NOTIFY_TPL_TIME', value: '7' })
    await DBManager.notify.insertNotifyCate([{ id: 'row', cid: 'c1', defName: '审批' }])

    await templates.initCache({})
    expect(templates.get('tab')).toMatchObject({ tabType: 'x', icon: '' })
    // Categories are found by `cid`, while `id` keeps the value of the row.
    expect(templates.getCate('c1')).toMatchObject({ id: 'row', defName: '审批' })
    expect(askedFor('getNotifyTemplate')).toMatchObject([{ ts: 0 }])
    // The answer brings just the icon; the text read from the table has to survive it.
    askedFor('getNotifyTemplate')[0]!.success!({ data: [{ id: 'tab', icon: 'i.png' }] })
    expect(templates.get('tab')).toMatchObject({ icon: 'i.png', content: texts('标题') })
  })

  test('an answer for a user who has left is not stored for the next one', async () => {
    const { cache, askedFor, callsOf } = createTestCache()
    await cache.getMsgTplManager().initCache({})
    // The request is still open at this point, and its answer comes after the cache has been given
    // up.
    cache.destory()
    askedFor('getMessageTemplate')[0]!.success!({ data: [{ id: 'a' }], nextTs: 9 })
    expect([callsOf('template.insertMsgTPL'), callsOf('manager.saveTime')]).toEqual([[], []])
  })

  test('without the table everything is asked for', async () => {
    // The time can be read but the rows cannot. Asking from 7 would then leave out whatever has
    // not changed since, so the request must start from 0.
    const getMsgTPLList = () => Promise.reject(new Error('locked'))
    const readCache = async () => '7'
    const { cache, askedFor } = createTestCache({
      database: { template: { getMsgTPLList }, manager: { readCache } },
    })
    await cache.getMsgTplManager().initCache({})
    expect(askedFor('getMessageTemplate')).toMatchObject([{ ts: 0 }])
  })
})

describe('templates that messages lack', () => {
  const getTemplates = vi.fn<GetTemplates>()
  // The ids of each request, in the order the requests were made.
  const requests = () => getTemplates.mock.calls.map(([ids]) => ids)
  let world: ReturnType<typeof createTestCache>

  beforeEach(async () => {
    // The mock is shared by the tests of this block, so calls from an earlier one would be counted
    // again.
    getTemplates.mockReset()
    world = createTestCache()
    await world.cache.getMsgTplManager().initCache({ getTemplates })
  })

  function lookUp(id: string, identifier: string) {
    const [success, error] = [vi.fn(), vi.fn()]
    world.cache.getMsgTplManager().getBatchTemplates({ id, identifier, success, error })
    return { success, error }
  }

  test('are asked for together once no more come, and answer all who wait', () => {
    const { clock, cache } = world
    const first = lookUp('a', 'm1')
    clock.advance(199)
    // Comes at 199, one step before the pause would end, and starts it anew. At 398 nothing has
    // been asked yet; at 399, which is 200 after the last lookup, the request goes out.
    const second = lookUp('a', 'm2')
    const third = lookUp('b', 'm3')
    // The same asker as before: it gets its `error` at once and never a `success`.
    const again = lookUp('b', 'm3')
    clock.advance(199)
    expect([requests(), again.error.mock.calls.length]).toEqual([[], 1])
    clock.advance(1)
    expect(requests()).toEqual([['a', 'b']])

    // The first request has already left, so 'c' belongs to the next one and the answer below does
    // not concern it.
    const broken = lookUp('c', 'm4')
    // The throw ends the round for 'a', so the second asker hears nothing, yet 'b' later in the
    // same answer is still delivered.
    first.success.mockImplementation(() => {
      throw new Error('broken')
    })
    const answer = getTemplates.mock.calls[0]![1]
    answer([{ id: 'a' }, { id: 'b', template: texts('B') }])
    const template = cache.getMsgTplManager().get('b')
    expect(third.success.mock.calls).toEqual([[template]])
    expect([titleOf(template), again.success.mock.calls, broken.success.mock.calls]).toEqual(['B', [], []])
    expect(second.success).not.toHaveBeenCalled()
    // The pause for 'c' has been running since its lookup, and the answer in between did not
    // disturb it.
    clock.advance(200)
    expect(requests()[1]).toEqual(['c'])
  })

  test('are asked for at once when they are fifty', () => {
    for (let n = 1; n < 50; n++) lookUp(`t${n}`, `m${n}`)
    // The fiftieth lookup, but 't1' is waiting already, so there are still 49 ids. 't50' makes
    // them fifty and sends them without any pause.
    lookUp('t1', 'm50')
    expect(requests()).toEqual([])
    lookUp('t50', 'm51')
    expect(requests()).toMatchObject([{ length: 50 }])
    // No timer may be left over from the earlier lookups, or a second request would follow.
    world.clock.advance(1000)
    expect(requests()).toHaveLength(1)
  })
})

test('an icon keeps what a later update leaves out', () => {
  const templates = createTestCache().cache.getMsgTplManager()
  const service = { tenantId: 't', serviceCode: 's' }
  templates.updateIcons({ ...service, serviceIcon: 'a.png', serviceIconFont: 'x' })
  // The result is the icon as it was before, with 'x'; the new 'y' shows in `getIcon` afterwards.
  expect(templates.updateIcons({ ...service, serviceIconFont: 'y' })).toEqual({
    icon: 'a.png',
    iconFont: 'x',
  })
  expect(templates.getIcon(service)).toEqual({ icon: 'a.png', iconFont: 'y' })
  // Without a tenant there is no key to store under, so the update is ignored.
  templates.updateIcons({ serviceCode: 's', serviceIcon: 'b.png' })
  expect(templates.appIconInfos.keys()).toEqual(['t_s'])
})

test('kinds of to-dos are known by their names', async () => {
  const getTodoCate = async () => [{ id: 'row', cid: 'c1', defName: '审批' }] as never
  const { cache, askedFor } = createTestCache({ database: { todoMessage: { getTodoCate } } })
  const types = cache.getTodoTypeManager()
  await types.initCache()
  expect(types.getCate('c1')?.defName).toBe('审批')

  const success = vi.fn()
  types.getRemote({ success })
  askedFor('getTodoTypeTemplate')[0]!.success!({ result: [{ typeName: 'abc', i18n: { en_US: 'ABC' } }] })
  // The update carries the name alone, yet it finds the entry made by the answer, with its
  // translation. The id was not in the answer either; it follows from the name.
  const approval = types.updateCache({ typeName: 'abc' })
  expect(approval).toEqual({ id: '900150983cd24fb0d6963f7d28e17f72', name: 'abc', i18n: { en_US: 'ABC' } })
  // The entry '全部' stands first although the service did not send it.
  expect(types.getAll()).toMatchObject([{ name: '全部', i18n: { en_US: 'All' } }, approval!])
  expect([success.mock.calls.length, types.updateCache({})]).toEqual([1, undefined])
})
