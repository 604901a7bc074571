import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { CenterCategory, NotifyRecord } from '#http/messageCenterRecords'
import { openDatabase } from '../testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

const idsOf = (rows?: { id: string }[]) => rows?.map(({ id }) => id)

describe('notifications', () => {
  const notification = (id: string, given: NotifyRecord = {}): NotifyRecord => ({
    id,
    room: 'notify_app',
    status: 'UNREAD',
    catid: 'c1',
    ctime: Number(id.replace(/\D/g, '')),
    title: `title ${id}`,
    content: `content ${id}`,
    ...given,
  })
  const states = () => database.rows('SELECT id, status, utime FROM notifyMessage ORDER BY id')

  test('become whole rows, and replace their older ones', async () => {
    const { notify } = database.DBManager
    const zeqData = { srcData: { service_code: 'plan' }, type: 25 }
    const full: NotifyRecord = {
      notifyId: 'n1',
      id: 'message',
      appId: 'a1',
      cateid: 'c1',
      from: 'notify_alarm.zeq.drumlet@im.example',
      room: 'notify_app',
      serviceCode: 'other',
      attributes: { httpUrl: 'https://a.example' },
      i18nData: { zh_CN: '通知' },
      zeqData,
      status: 'UNREAD',
    }
    await notify.insertNotify([notification('n1'), notification('n2', { serviceCode: 'own', utime: 5 })])
    await notify.insertNotify(full)
    await notify.insertNotify({ ...full, notifyId: 'n3', zeqData: JSON.stringify(zeqData) })
    const stored = {
      id: 'n1',
      appId: 'a1',
      catid: 'c1',
      content: null,
      ctime: null,
      room: 'notify_alarm',
      i18nData: '{"zh_CN":"通知"}',
      webUrl: null,
      status: 'UNREAD',
      serviceCode: 'plan',
      title: null,
      tenantId: '',
      templateId: null,
      zeqData: '{"srcData":{"service_code":"plan"},"type":25}',
      mobileUrl: '',
      httpUrl: 'https://a.example',
      utime: 0,
    }
    expect(await notify.getNotifyById({ ids: ['n1', 'n3'] })).toEqual([stored, { ...stored, id: 'n3' }])
    expect(await notify.getNotifyById({ ids: ['n2'] })).toMatchObject([
      { room: 'notify_app', serviceCode: 'own', utime: 5, zeqData: null },
    ])
    expect(await notify.getAppInfo()).toHaveLength(2)
    const success = vi.fn()
    await notify.getAlarmCount({ success })
    expect(success).toHaveBeenCalledExactlyOnceWith({ count: 2 })
  })

  test('change their state one by one, by a list, or all of an account', async () => {
    const { notify } = database.DBManager
    const alarm = { room: 'notify_alarm' }
    await notify.insertNotify([
      ...['n1', 'n2', 'n3'].map(id => notification(id)),
      notification('n4', alarm),
      notification('n5', { ...alarm, status: 'READ' }),
    ])
    await notify.updateNotifyState({ id: 'n1' })
    await notify.updateNotifyState({
      id: [
        { notifyId: 'n2', id: 'n3' },
        { id: 'n3', status: 'EXPIRED' },
      ],
    })
    await notify.updateNotifyState({ id: [] })
    await notify.updateAllNotifyState({ room: 'notify_alarm', utime: 9 })
    await notify.updateNotifyAttr({ id: 'n1', utime: 7 })
    await notify.updateNotifyAttr({ id: 'n1', "status = 'DELETED' --": 1 } as never)
    expect(states()).toEqual([
      { id: 'n1', status: 'READ', utime: 7 },
      { id: 'n2', status: 'READ', utime: 0 },
      { id: 'n3', status: 'EXPIRED', utime: 0 },
      { id: 'n4', status: 'READ', utime: 9 },
      { id: 'n5', status: 'READ', utime: 0 },
    ])
  })

  test('are found by their words, expired ones only when asked for', async () => {
    const { notify } = database.DBManager
    await notify.insertNotify([
      notification('n1', { status: 'DELETED', title: '50% off' }),
      notification('n2', { status: 'READ', content: '50% more' }),
      notification('n3', { status: 'EXPIRED', title: '50%' }),
      notification('n4', { title: '500' }),
      notification('n5', { title: '50%', room: 'notify_alarm' }),
    ])
    const found = async (search: object) => {
      const success = vi.fn<(answer: { result: { id: string }[] }) => void>()
      await notify.searchNotify({ matchText: '50%', ...search, success })
      return idsOf(success.mock.calls[0]?.[0].result)
    }
    expect(await found({})).toEqual(['n2', 'n1'])
    expect(await found({ size: 1 })).toEqual(['n2'])
    expect(await found({ ts: 2 })).toEqual(['n1'])
    expect(await found({ status: 'EXPIRED' })).toEqual(['n3'])
    expect(await found({ room: 'notify_alarm' })).toEqual(['n5'])
    expect(await found({ matchText: '' })).toBeUndefined()
  })

  test('are listed by state, category and time, with their pending flags', async () => {
    const { notify } = database.DBManager
    const read = { status: 'READ', utime: 50 }
    await notify.insertNotify([
      ...['n10', 'n20', 'n30', 'n40'].map(id => notification(id)),
      notification('n25', { catid: 'c2' }),
      notification('n35', read),
      notification('n36', { ...read, utime: 40 }),
    ])
    await notify.insertPending([{ id: 'n40', pending: 1 }])
    const [latest] = (await notify.getNotifyList({})) ?? []
    expect(latest).toMatchObject({ id: 'n40', pending: 1 })

    const unread = async (options: Parameters<typeof notify.getNotifyList>[0]) =>
      idsOf(await notify.getNotifyList(options))
    expect(await unread({ size: 2 })).toEqual(['n40', 'n30'])
    expect(await unread({ catid: ['c1'], ts: 30 })).toEqual(['n20', 'n10'])
    expect(await unread({ filterTime: { startTime: 20 } })).toEqual(['n40', 'n30', 'n25'])
    expect(await unread({ filterTime: { startTime: 20 }, ts: 25 })).toEqual(['n25', 'n20'])
    expect(await unread({ filterTime: { startTime: 20, endTime: 30 } })).toEqual(['n30', 'n25', 'n20'])
    expect(idsOf(await notify.getNotifyReadList({}))).toEqual(['n36', 'n35'])
    expect(idsOf(await notify.getNotifyReadList({ timeMode: 'utime', offset: 1 }))).toEqual(['n36'])
    const filterTime = { startTime: 45, endTime: 60 }
    expect(idsOf(await notify.getNotifyReadList({ timeMode: 'utime', filterTime }))).toEqual(['n35'])
  })
})

describe('categories', () => {
  const category = (cid: string, given: Partial<CenterCategory> = {}): CenterCategory => ({
    id: `id${cid}`,
    cid,
    visible: 1,
    code: `code${cid}`,
    createTs: Number(cid),
    ...given,
  })

  beforeEach(async () => {
    const { notify } = database.DBManager
    await notify.insertNotifyCate([
      category('1', { sortNum: 1 }),
      category('2', { sortNum: 2, code: 'shared', i18n: { zh_CN: '通知' } }),
      category('3', { sortNum: 2, code: 'shared' }),
      category('4', { sortNum: 3, visible: 0 }),
      category('11', { pcid: '1', sortNum: 1 }),
      category('12', { pcid: 1, sortNum: 1, visible: 0 }),
      category('21', { pcid: '2', code: 'code11' }),
    ])
    await notify.insertNotifyCate(category('5'), 'notify_alarm')
  })

  const cidsOf = (rows: { cid: string }[]) => rows.map(({ cid }) => cid)

  test('become whole rows, all of a list or none', async () => {
    const { notify } = database.DBManager
    const [row] = await notify.getCateByCid('2')
    expect(row).toEqual({
      id: 'id2',
      ytenantId: null,
      cid: '2',
      pcid: '0',
      i18n: '{"zh_CN":"通知"}',
      visible: 1,
      updateTs: null,
      sortNum: 2,
      defName: null,
      deleted: 0,
      createTs: 2,
      code: 'shared',
      room: 'notify_app',
      totalCount: 0,
      source: '',
    })
    await notify.insertNotifyCate([category('6'), { id: 'broken' } as never])
    expect((await notify.getAllCateCids()).sort()).toEqual(['1', '11', '12', '2', '21', '3', '4', '5'])
  })

  test('make the menu: one entry for each code, in their order', async () => {
    const { notify } = database.DBManager
    const entries = (rows: { code: string; num: number }[]) => rows.map(({ code, num }) => [code, num])
    const shown = [
      ['shared', 2],
      ['code1', 1],
    ]
    expect(entries(await notify.getCateFirst())).toEqual(shown)
    expect(entries(await notify.getNotifyCateAll())).toEqual([['code4', 1], ...shown])
    expect(entries(await notify.getCateFirst({ room: 'notify_alarm' }))).toEqual([['code5', 1]])
    expect(entries(await notify.getCateSecond({ pcid: ['1', '2'] }))).toEqual([['code11', 2]])
    expect(await notify.getCateSecond({ pcid: [] })).toEqual([])
    expect(cidsOf(await notify.getNotifyCate())).toEqual(['4', '2', '3', '1', '11', '12', '5', '21'])
  })

  test('are found behind their entries', async () => {
    const { notify } = database.DBManager
    const shared = { code: 'shared', source: '' }
    const second = { code: 'code11', source: '' }
    expect(cidsOf(await notify.getCateByCodeSource(shared))).toEqual(['2', '3'])
    expect(cidsOf(await notify.getCateByCodeSource(second))).toEqual([])
    expect(cidsOf(await notify.getCateByCodeSource({ ...second, pcids: ['2', '9'] }))).toEqual(['21'])
    expect(cidsOf(await notify.getFirstCate({ code: 'code4', source: '' }))).toEqual(['4'])
    expect(cidsOf(await notify.getCateByCid('1'))).toEqual(['1', '11', '12'])
    await notify.insertNotify({ id: 'n1', catid: '3', room: 'notify_app', status: 'UNREAD' })
    expect(cidsOf(await notify.getCateFromList({ status: 'UNREAD' }))).toEqual(['3'])
  })

  test('count their notifications, never below none, and keep the order of the user', async () => {
    const { notify } = database.DBManager
    const row = async () => (await notify.getCateByCid('3'))[0]
    await notify.updateCateCount({ cid: '3', type: 'minus' })
    expect(await row()).toMatchObject({ totalCount: 0 })
    await notify.updateCateCount({ cid: '3' })
    await notify.updateCateCount({ cid: 3 })
    await notify.updateCateCount({ cid: '3', type: 'minus' })
    expect(await row()).toMatchObject({ totalCount: 1 })
    await notify.resetCateCount({ cid: '3' })
    await notify.updateNotifyCate([
      { id: 'id3', sortNum: 9, visible: false },
      { id: 'id2', sortNum: 8, visible: true },
    ])
    expect(await row()).toMatchObject({ totalCount: 0, sortNum: 9, visible: 0, code: 'shared' })
    expect(cidsOf(await notify.getCateFirst())).toEqual(['2', '1'])
  })
})
