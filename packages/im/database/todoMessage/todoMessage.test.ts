/*
 * Runs to-do items and their categories against a real database file that is opened for each test
 * and deleted after it. The first group stores items, changes their state and reads them back
 * through searches and lists. The second stores six categories before each test and checks the
 * menu, the way from an entry to its categories, the counts and the separate table for initiated
 * ones. Several checks read the file through `database.rows`, so a write is not judged by the
 * reader that belongs to it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { TodoRecord } from '#http/messageCenterRecords'
import { openDatabase } from '../testing/openDatabase'

let database: ReturnType<typeof openDatabase>
beforeEach(() => void (database = openDatabase()))
afterEach(() => database.close())

describe('to-do items', () => {
  // Takes the creation time from the digits of the id: item('30') dates from 30, so the expected
  // orders can be read off the ids.
  const item = (primaryId: string, given: Partial<TodoRecord> = {}): TodoRecord => ({
    primaryId,
    doneStatus: 0,
    createTsLong: Number(primaryId.replace(/\D/g, '')),
    title: `title ${primaryId}`,
    ...given,
  })
  const idsOf = (rows?: { primaryId: string }[]) => rows?.map(({ primaryId }) => primaryId)

  test('become whole rows; a new list takes the place of the old one', async () => {
    const { todoMessage } = database.DBManager
    // Neither of these two calls is awaited. The test relies on statements running in the order of
    // the calls: the delete removes both items before the next insert arrives.
    void todoMessage.insertTodo([item('1'), item('2')])
    void todoMessage.deleteAll()
    const plain = { appId: 'a', serviceCode: 's', tenantId: 't', catid1st: '1', catid2nd: '2', catid: '2' }
    await todoMessage.insertTodo({
      ...plain,
      primaryId: 77,
      buttons: [{ name: '同意' }],
      businessData: '{"groupId":1}',
      commitUser: { name: '张三' },
      mUrl: 'm',
      doneStatus: 11,
    })
    // Columns the item did not bring are null, except those that `toTodoRow` fills with '{}' or
    // ''.
    const absent = ['businessKey', 'commitTsLong', 'commitUserId', 'content', 'createTsLong', 'finishTsLong']
    const others = ['readTs', 'richText', 'title', 'updateTsLong', 'innerType', 'templateId']
    expect(database.rows('SELECT * FROM todoMessage')).toEqual([
      {
        ...Object.fromEntries([...absent, ...others].map(column => [column, null])),
        ...plain,
        primaryId: '77',
        buttons: '[{"name":"同意"}]',
        businessData: '{"groupId":1}',
        i18nData: '{}',
        buttonConfig: '{}',
        commitUser: '{"name":"张三"}',
        mUrl: 'm',
        doneStatus: 11,
        userId: '',
        webUrl: '',
      },
    ])
    expect(await todoMessage.getAppInfo()).toEqual([{ appId: 'a', serviceCode: 's', tenantId: 't' }])
    // The error comes synchronously, so a plain function is expected to throw and no promise to
    // reject.
    expect(() => todoMessage.insertTodo([item('3'), {} as TodoRecord])).toThrow('no id')
  })

  test('change their state one by one, or all that is to do', async () => {
    const { todoMessage } = database.DBManager
    await todoMessage.insertTodo([item('1'), item('2'), item('3', { doneStatus: 1, finishTsLong: 5 })])
    await todoMessage.updateTodoState({ primaryId: '1', doneStatus: 2, webUrl: 'u' })
    // A key that is no column must change nothing: item 1 still has status 2 below.
    await todoMessage.updateTodoState({ primaryId: '1', 'doneStatus = 9 --': 1 } as object)
    const success = vi.fn()
    // Reaches item 2 alone, since 1 and 3 are no longer at status 0; item 3 keeps its finish time
    // 5.
    await todoMessage.updateAllTodoState({ finishTsLong: 8, success })
    expect(success).toHaveBeenCalledOnce()
    expect(
      database.rows('SELECT primaryId id, doneStatus, finishTsLong ts, webUrl FROM todoMessage'),
    ).toEqual([
      { id: '1', doneStatus: 2, ts: null, webUrl: 'u' },
      { id: '2', doneStatus: 11, ts: 8, webUrl: '' },
      { id: '3', doneStatus: 1, ts: 5, webUrl: '' },
    ])
  })

  test('are found by the words and numbers of their titles and contents', async () => {
    const { todoMessage } = database.DBManager
    await todoMessage.insertTodo([
      item('1', { title: '付款 1,234.50 元' }),
      item('2', { title: '', content: '1234', doneStatus: 1 }),
      item('3', { title: '1234', doneStatus: -1 }),
      item('4', { title: '50%' }),
      item('5', { title: '500' }),
    ])
    // Results arrive through `success`. If it is never called, the optional chain gives undefined,
    // which is how the empty search below is recognised.
    const find = async (operation: 'searchTodoNotify' | 'searchTodo', matchText: string, given = {}) => {
      const success = vi.fn<(answer: { result: { primaryId: string }[] }) => void>()
      await todoMessage[operation]({ matchText, ...given, success })
      return idsOf(success.mock.calls[0]?.[0].result)
    }
    // Item 3 has status -1 and belongs to neither view, so it turns up only here, where no view is
    // set.
    expect(await find('searchTodoNotify', '1234')).toEqual(['3', '2', '1'])
    expect(await find('searchTodoNotify', '1234', { status: 1 })).toEqual(['2'])
    expect(await find('searchTodoNotify', '1234', { status: 2 })).toEqual(['1'])
    // Items 2 and 1 are older than 3, and size 1 keeps the later of them.
    expect(await find('searchTodoNotify', '1234', { ts: 3, size: 1 })).toEqual(['2'])
    expect(await find('searchTodoNotify', '1,234')).toEqual([])
    // The percent sign has to be taken literally. As a wildcard it would also let in '500' and the
    // amount ending in '.50'.
    expect(await find('searchTodoNotify', '50%')).toEqual(['4'])
    expect(await find('searchTodoNotify', '')).toBeUndefined()
    // `searchTodo` looks among done items unless told otherwise.
    expect(await find('searchTodo', '1234')).toEqual(['2'])
    expect(await find('searchTodo', '1234', { status: 0 })).toEqual(['1'])
  })

  test('are listed by state, category and time', async () => {
    const { todoMessage } = database.DBManager
    const done = { doneStatus: 1, catid: 'c2' }
    // `readTs` is the negated id, so sorting by it reverses the order by creation time and shows
    // which column was used.
    await todoMessage.insertTodo([
      ...['10', '20', '30', '40'].map(id => item(id, { catid: 'c1', readTs: -Number(id) })),
      item('15', done),
      item('25', done),
      item('35', { ...done, catid: 'c3' }),
      item('45', { doneStatus: -1 }),
    ])
    const toDo = async (given: object) => idsOf(await todoMessage.getTodoList({ status: 0, ...given }))
    expect(await toDo({})).toEqual(['40', '30', '20', '10'])
    expect(await toDo({ size: 2, offset: 1 })).toEqual(['30', '20'])
    // `ts` alone leaves out the item at exactly that time, so a page does not repeat the last item
    // of the one before.
    expect(await toDo({ ts: 30 })).toEqual(['20', '10'])
    // Both ends of the range belong to it.
    expect(await toDo({ filterTime: { startTime: 20, endTime: 30 } })).toEqual(['30', '20'])
    // Together with a range, the item at `ts` itself stays in, unlike above.
    expect(await toDo({ filterTime: { startTime: 20 }, ts: 30 })).toEqual(['30', '20'])
    expect(await toDo({ timeMode: 'readTs', size: 1 })).toEqual(['10'])
    // Not a known column, so the creation time sorts and 40 comes first.
    expect(await toDo({ timeMode: '1; --', size: 1 })).toEqual(['40'])
    // Done items only: 45 has status -1 and is missing, as are the four still to do.
    expect(idsOf(await todoMessage.getTodoList({}))).toEqual(['35', '25', '15'])
    const inCategory = { catid: ['c2'], filterTime: { startTime: 20 } }
    // 15 is too early and 35 lies in another category.
    expect(idsOf(await todoMessage.getDoneList(inCategory))).toEqual(['25'])
  })
})

describe('to-do categories', () => {
  /** Two tenants share an entry of the menu; below it are two more, of which one has something to do. */
  const shared = { code: 'shared', source: 's', sortNum: 5, visible: true }
  // Ids come as numbers and as strings on purpose, since both have to match the stored text.
  // Category 4 has items but no `visible`, so it counts as hidden.
  const categories = [
    { id: 'id1', cid: 1, ...shared, totalCount: 0 },
    { id: 'id2', cid: 2, ...shared, totalCount: 0, createTs: 9 },
    { id: 'id3', cid: 3, code: 'own', sortNum: 9, visible: true, totalCount: 2, i18n: { zh_CN: '审批' } },
    { id: 'id4', cid: 4, code: 'hidden', sortNum: 7, totalCount: 4 },
    { id: 'id11', cid: 11, pcid: 1, code: 'below', source: 's', totalCount: 3 },
    { id: 'id21', cid: 21, pcid: '2', code: 'below', source: 's', totalCount: 0 },
  ]
  // Returns the promise, so no test starts before the rows are stored.
  beforeEach(() => database.DBManager.todoMessage.insertTodoCate(categories))
  const cidsOf = (rows: { cid: string }[]) => rows.map(({ cid }) => cid)
  const codesOf = (rows: { code: string | null }[]) => rows.map(({ code }) => code)

  test('stand in the menu once for each code', async () => {
    const { todoMessage } = database.DBManager
    // Spells out the whole row to pin the defaults: without a `pcid` it is '0', and `deleted` and
    // `createTs` are 0.
    expect((await todoMessage.getTodoCate())[0]).toEqual({
      id: 'id3',
      ytenantId: null,
      cid: '3',
      pcid: '0',
      i18n: '{"zh_CN":"审批"}',
      visible: 1,
      updateTs: null,
      sortNum: 9,
      defName: null,
      code: 'own',
      deleted: 0,
      createTs: 0,
      totalCount: 2,
      source: null,
    })
    // Highest `sortNum` first, 9, 7, 5, 5, with the hidden category 4 included.
    expect(cidsOf(await todoMessage.getTodoCate())).toEqual(['3', '4', '1', '2'])
    const all = await todoMessage.getTodoCateAll()
    expect(all).toMatchObject([{ num: 1 }, { code: 'hidden', visible: 0 }, { code: 'shared', num: 2 }])
    // The hidden category drops out, and the two that share a code become one entry.
    expect(codesOf(await todoMessage.getCateFirst())).toEqual(['own', 'shared'])
    expect((await todoMessage.getCateFirst())[0]).toMatchObject({ totalCount: 2 })
    expect((await todoMessage.getCateFirst({ status: 1 }))[0]).toMatchObject({ visible: 1 })
    expect(cidsOf(await todoMessage.getCateByCode({ code: 'shared' }))).toEqual(['1', '2'])
    // The exact comparison shows that `totalCount` is absent when the view is not to do.
    expect(await todoMessage.getCateByCode({ code: 'own', status: 1 })).toEqual([{ id: 'id3', cid: '3' }])
  })

  // Cid 1 has no items itself but qualifies through 11 below it, which has 3. Cid 2 does not,
  // because 21 below it has none.
  test.each([
    ['first level, to do: itself or one below has items', { code: 'shared', source: 's' }, ['1']],
    ['first level, done', { code: 'shared', source: 's', status: 1 }, ['1', '2']],
    ['an entry without a source', { code: 'own', source: null as never }, ['3']],
    ['second level, to do', { code: 'below', source: 's', cateType: 2, pcids: [1, 2] }, ['11']],
    ['second level, done', { code: 'below', source: 's', cateType: 2, pcids: ['2'], status: 1 }, ['21']],
    ['second level of nothing', { code: 'below', source: 's', cateType: 2 }, []],
  ])('behind one entry: %s', async (_what, given, expected) => {
    expect(cidsOf(await database.DBManager.todoMessage.getCateByCodeSource(given))).toEqual(expected)
  })

  test('below others show those with items, or all', async () => {
    const { todoMessage } = database.DBManager
    expect(await todoMessage.getCateSecond({ pcid: ['1', '2'] })).toMatchObject([{ cid: '11', num: 1 }])
    // 11 and 21 share code and source, so they form one row with `num` 2 once the empty one is let
    // in.
    expect(await todoMessage.getCateSecond({ pcid: [1, 2], status: 1 })).toMatchObject([{ num: 2 }])
    expect(await todoMessage.getCateSecond({ pcid: [] })).toEqual([])
  })

  test('are found from the items filed under them', async () => {
    const { todoMessage } = database.DBManager
    const filed = (primaryId: string, catid1st: string, catid2nd: string, doneStatus: number) => ({
      primaryId,
      catid1st,
      catid2nd,
      doneStatus,
    })
    // Category 11 was stored without `visible`, and the queries that start from items skip hidden
    // categories.
    await todoMessage.updateTodoCate({ id: 'id11', visible: true })
    await todoMessage.insertTodo([
      filed('a', '1', '11', 0),
      filed('b', '3', '0', 1),
      filed('c', '4', '21', 0),
    ])
    // Item c is to do as well, but its first category 4 is hidden.
    expect(cidsOf(await todoMessage.getCateFromList())).toEqual(['1'])
    expect(cidsOf(await todoMessage.getCateFromList({ status: 1 }))).toEqual(['3'])
    // Item c names 21, which is still hidden, so 11 alone remains.
    expect(cidsOf(await todoMessage.getTodoCateSecond({ pcid: ['1', '4'] }))).toEqual(['11'])
    expect(await todoMessage.getTodoCateSecond({ pcid: ['1'], status: 1 })).toEqual([])
  })

  test('count their items, never below none, and keep the order of the user', async () => {
    const { todoMessage } = database.DBManager
    const counts = () => {
      // `cid` is text; adding 0 sorts it as a number, otherwise '11' would come before '2'.
      const rows = database.rows('SELECT totalCount FROM todoCategory ORDER BY cid + 0')
      return (rows as { totalCount: number }[]).map(({ totalCount }) => totalCount)
    }
    // Starts from 0 and has to stay there. Without a `type`, as in the next call, one is added.
    await todoMessage.caluInitiateCate({ cid: '1', type: 'minus' })
    await todoMessage.caluInitiateCate({ cid: 2 })
    await todoMessage.caluInitiateCate({ cid: '3', type: 'minus' })
    await todoMessage.updateInitiateCate({ cid: '4', totalCount: 8 })
    await todoMessage.updateCateTodoCount([{ id: 'id21', totalCount: 6 }])
    // In the order of the cids 1, 2, 3, 4, 11, 21: category 3 went from 2 to 1, and 11 was left
    // alone at 3.
    expect(counts()).toEqual([0, 1, 1, 8, 3, 6])
    await todoMessage.updateAllCateCount()
    expect(counts()).toEqual([0, 0, 0, 0, 0, 0])

    await todoMessage.updateTodoCate([
      { id: 'id4', sortNum: 10, visible: true },
      { id: 'id3', sortNum: 1, visible: false },
    ])
    // Category 4 is now shown and leads with 10, while 'own' has been hidden.
    expect(codesOf(await todoMessage.getCateFirst())).toEqual(['hidden', 'shared'])
  })

  test('of initiated items have a table of their own', async () => {
    const { todoMessage } = database.DBManager
    await todoMessage.insertTodoCate(categories.slice(0, 2), 'initiateCategory')
    await todoMessage.insertTodoCate({ ...categories[4]!, cid: 12 }, 'initiateCategory')
    // A record with an id alone is stored without `visible`, so it must not show up in the first
    // level below.
    await todoMessage.insertTodoCate({ id: 'none' } as never, 'initiateCategory')
    expect(await todoMessage.getInitiateCate1st()).toMatchObject([{ code: 'shared', num: 2 }])
    expect(cidsOf(await todoMessage.getInitiateCate2end({ pcid: ['1'] }))).toEqual(['12'])
    expect(cidsOf(await todoMessage.getInitiateCateByCode({ code: 'shared', source: 's' }))).toEqual([
      '1',
      '2',
    ])
    // The to-do table still has its own four first-level rows, so nothing written to the other
    // table ended up here.
    expect(await todoMessage.getTodoCate()).toHaveLength(4)
  })
})
