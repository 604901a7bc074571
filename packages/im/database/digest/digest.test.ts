/*
 * Drives the conversation, group, member, search, account and follower calls of
 * `database.DBManager` and checks what they leave in the tables. Each test gets a database opened
 * just before it and closed after it, and expectations on whole tables count on starting without
 * rows. Data is mostly written through the calls under test and then read either through their own
 * readers or by plain SQL, which shows the raw columns. The `updateCachedGroup` mock is shared by
 * all tests, so it is reset after each one.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { openDatabase } from '../testing/openDatabase'

/**
 * Handed to every database opened here. Without the reset in `afterEach`, exact call counts such
 * as the two in the member test would include calls from earlier tests.
 */
const updateCachedGroup = vi.fn()
let database: ReturnType<typeof openDatabase>
// `void` keeps the hook from returning the assigned value, because Vitest treats a function
// returned from `beforeEach` as a cleanup step.
beforeEach(() => void (database = openDatabase({ updateCachedGroup })))
afterEach(() => {
  updateCachedGroup.mockReset()
  database.close()
})

/**
 * The default turns an undefined result into an empty list, so a missing answer fails as a
 * difference in ids and not as a TypeError.
 */
const idsOf = (rows: readonly { id?: string }[] = []) => rows.map(({ id }) => id)
/**
 * Makes later statements on the table fail with a real SQL error, which is how the failure paths
 * are reached without mocking the database.
 */
const breakTable = (table: string) => database.engine.connection.exec(`DROP TABLE ${table}`)

describe('conversations', () => {
  // `given` is spread last, so even an explicit `undefined` wins over a default: `{ lastMsg:
  // undefined }` yields a conversation without a last message.
  const conversation = (id: string, given = {}) => ({
    id,
    type: 'chat',
    state: 'exists',
    lastMsg: `last of ${id}`,
    lastContactTime: 1,
    readedVersion: 3,
    ...given,
  })
  // Reads past the digest calls, so JSON columns show up as text. It is undefined when no row has
  // the id.
  const row = (id: string) => database.rows('SELECT * FROM digest WHERE id = ?', id)[0]

  test('are stored whole, without access tokens, and listed latest first', async () => {
    const { digest } = database.DBManager
    const stored = vi.fn()
    // The token sits inside a nested object. Its key must survive with an empty value, as the
    // stored JSON below shows.
    const lastMsg = { content: '你好', robotBusiness: { vlt_access_token: 'secret' } }
    // Of these six, three are listed later: 1003 with contact time 2, 1002 with time 1, and `old`
    // last because it has no time. A removed state, a missing last message or an empty id keeps
    // the others out, while a missing state does not.
    await digest.insertDigest(
      [
        conversation('1002', { lastMsg, lastMessage: { dateline: 7 }, dateline: 5, jid: '1002.a.b' }),
        conversation('1003', { lastContactTime: 2, dateline: 5, unreadNotVisibleMsgIds: { m1: 4 } }),
        conversation('gone', { state: 'remove' }),
        conversation('silent', { lastMsg: undefined }),
        conversation('old', { state: undefined, lastContactTime: undefined }),
        conversation(''),
      ],
      stored,
    )
    // One call for the whole batch, with the first conversation given and not the list.
    expect(stored).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ id: '1002' }))
    // `lastMsg` supplies the stored text even though `lastMessage` is given too, but the date
    // comes from `lastMessage`: 7 wins over the conversation's own 5. Conversation 1003 has no
    // `lastMessage` and keeps its 5.
    expect(row('1002')).toEqual({
      id: '1002',
      jid: '1002.a.b',
      rosterId: null,
      lastMessage: '{"content":"你好","robotBusiness":{"vlt_access_token":""}}',
      type: 'chat',
      lastContactTime: 1,
      sessionVersion: null,
      readedVersion: 3,
      state: 'exists',
      contactReadedVersion: null,
      contentType: null,
      dateline: 7,
      unreadNotVisibleMsgIds: '{}',
    })
    expect(row('1003')).toMatchObject({ dateline: 5, unreadNotVisibleMsgIds: '{"m1":4}' })

    const success = vi.fn()
    // The rows arrive through the `success` callback, so they are read from the first argument of
    // its first call.
    await digest.getDigest({ success })
    expect(idsOf(success.mock.calls[0]![0])).toEqual(['1003', '1002', 'old'])
  })

  test('keep which unread messages are hidden when the service tells of them again', async () => {
    const { digest } = database.DBManager
    await digest.insertDigest(conversation('g1', { unreadNotVisibleMsgIds: { m1: 4 } }))
    // as a damaged disk leaves them
    const lost = { id: 'g3', unreadNotVisibleMsgIds: '\0\0' }
    // Written through the manager directly, to get text into the column that is not JSON.
    await database.DBManager.manager.insert({ tableName: 'digest', data: [lost] })
    // None of the three brings hidden ids this time. g1 must keep `m1`, g2 is new and starts with
    // `{}`, and the unreadable value of g3 is replaced by `{}` without failing the batch.
    await digest.insertDigest([conversation('g1'), conversation('g2'), conversation('g3')])
    // New ids are merged with the stored ones, so `m2` joins `m1` and does not push it out.
    await digest.insertDigest(conversation('g1', { unreadNotVisibleMsgIds: { m2: 5 } }))
    const hidden = ['g1', 'g2', 'g3'].map(
      id => (row(id) as { unreadNotVisibleMsgIds: string }).unreadNotVisibleMsgIds,
    )
    expect(hidden).toEqual(['{"m1":4,"m2":5}', '{}', '{}'])
  })

  test('of a new message take its summary, and keep all else', async () => {
    const { digest } = database.DBManager
    const message = { lastMsg: 'new', sessionVersion: 9, contentType: 2, dateline: 8 }
    await digest.insertDigest(conversation('1002'))
    const before = row('1002')
    // `state` and `readedVersion` are passed with other values on purpose. The row must still hold
    // `exists` and 3 afterwards, since only the four summary columns may change.
    await digest.insertOrUpdateDigest(conversation('1002', { ...message, state: 'remove', readedVersion: 0 }))
    expect(row('1002')).toEqual({
      ...(before as object),
      lastMessage: 'new',
      sessionVersion: 9,
      contentType: 2,
      dateline: 8,
    })
    // With no stored row the same call inserts one, whose state stays null. The empty id after it
    // adds nothing, which leaves the two rows counted at the end.
    await digest.insertOrUpdateDigest({ id: 'first', ...message })
    expect(row('first')).toMatchObject({ lastMessage: 'new', state: null })
    await digest.insertOrUpdateDigest({ id: '', ...message })
    expect(database.rows('SELECT id FROM digest')).toHaveLength(2)
  })

  test('change by columns of their own table alone', async () => {
    const { digest } = database.DBManager
    const error = vi.fn()
    const success = vi.fn()
    await digest.insertDigest([conversation('1002'), conversation('ipa_1')])
    // Kept as a snapshot to prove later that updates to 1002 never touched this neighbour.
    const others = row('ipa_1')

    await digest.updateDigestInfo({ id: '1002', sessionVersion: 5, lastMessage: { data: 1 }, success })
    await digest.updateDigestUnreadNotVisibleMsgIds({ room: '1002', unreadNotVisibleMsgIds: { m: 1 } })
    expect(success).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ changes: 1 }))
    expect(row('1002')).toMatchObject({
      sessionVersion: 5,
      lastMessage: '{"data":1}',
      unreadNotVisibleMsgIds: '{"m":1}',
    })
    // The next three calls must not reach the database, so the number of recorded calls stays the
    // same. The first has no column to set, the second has no id, and the third has a key that is
    // no column of the table. Only the third is given `error`, hence the single call.
    const sent = database.calls.length
    await digest.updateDigestInfo({ id: '1002' })
    await digest.updateDigestInfo({ state: 'remove' })
    await digest.updateDigestInfo({ id: '1002', ["state='remove' --"]: 1, error } as object)
    expect(error).toHaveBeenCalledOnce()
    expect(database.calls).toHaveLength(sent)

    const message = { content: 'edited', sessionVersion: 6, dateline: 7, contentType: 18 }
    // The conversation is addressed by `room` here and not by `id`, and `content` ends up in the
    // `lastMessage` column.
    await digest.updateDigest({ room: '1002', ...message })
    expect(row('1002')).toMatchObject({
      lastMessage: 'edited',
      sessionVersion: 6,
      dateline: 7,
      contentType: 18,
    })
    expect(row('ipa_1')).toEqual(others)
    // Only the `ipa_1` conversation counts as a secretary's; 1002 is stored as well but is not
    // returned.
    expect(idsOf(await digest.getSecretaryDigestList())).toEqual(['ipa_1'])

    // An empty id is told as an error and removes nothing: both rows are still there for the next
    // call, which deletes 1002 alone.
    await digest.deleteDigest({ id: '', error })
    expect(error).toHaveBeenLastCalledWith('ID 不能为空')
    await digest.deleteDigest({ id: '1002' })
    expect(database.rows('SELECT id FROM digest')).toEqual([{ id: 'ipa_1' }])
  })

  // The read version only moves forward: 3 then 5 gives 5, while 3 then 2 stays at 3. A row stored
  // without a version stays null even when 5 arrives.
  test.each([
    [3, 5, 5],
    [3, 2, 3],
    [undefined, 5, null],
  ])('are read up to %s, then up to %s: %s holds', async (readedVersion, next, expected) => {
    const { digest } = database.DBManager
    await digest.insertDigest(conversation('1002', { readedVersion }))
    await digest.updateReadVersion({ room: '1002', readedVersion: next })
    expect(row('1002')).toMatchObject({ readedVersion: expected })
  })

  test('that cannot be stored or read are told as a failure', async () => {
    const { digest } = database.DBManager
    const [success, error] = [vi.fn(), vi.fn()]
    // From here on every digest call meets a missing table. The awaited calls must still resolve,
    // each telling `error` once, which makes four. The secretary list takes no callbacks here and
    // answers with an empty list.
    breakTable('digest')
    await digest.insertDigest(conversation('1002'), success, error)
    await digest.getDigest({ success, error })
    await digest.deleteDigest({ id: '1002', success, error })
    await digest.updateReadVersion({ room: '1002', readedVersion: 1, success, error })
    expect(success).not.toHaveBeenCalled()
    expect(error).toHaveBeenCalledTimes(4)
    expect(await digest.getSecretaryDigestList()).toEqual([])
  })
})

describe('groups', () => {
  // Both true and false occur, so a flag that is lost or always set would show.
  const flags = { memberAtAll: false, banned: true, safeModel: true, superLarge: false, collected: true }

  test('come back as they were stored', async () => {
    const { digest } = database.DBManager
    const announcement = { content: '通知', creator: '1002', ts: 5, showTop: true, operateUser: '1003' }
    const members = [{ id: '1002', name: '张三', jid: '1002.a.b' }]
    const lists = { members, whiteList: ['1002'], blackList: [] }
    const stored = vi.fn()
    const numbers = { maxUsers: 500, numberOfMembers: 1, ts: 6, robotNum: 0 }
    const group = { id: 'g1', jid: 'g1.a.b', name: 'Sales', ...numbers, ...flags, ...lists }
    // g1 fills nearly everything and g2 almost nothing, so the second shows the defaults. Both go
    // in as one batch, and `success` is expected once and not once for each group.
    await digest.insertGropinfo(
      [
        { ...group, announcement, roomSetting: { isPrivate: true }, manualCustomer: 'open' },
        { id: 'g2', roomSetting: '' },
      ],
      { success: stored },
    )
    expect(stored).toHaveBeenCalledOnce()
    // `superLarge` is taken out because reading a group turns the other four flags back into
    // booleans but leaves this one as the stored number. `showTop` in the announcement likewise
    // comes back as 1.
    const { superLarge: _number, ...booleans } = flags
    // `gid` is null because storing a group does not write that column.
    expect(await digest.getGroupById({ id: 'g1' })).toMatchObject({
      ...numbers,
      ...booleans,
      ...lists,
      superLarge: 0,
      announcement: { ...announcement, showTop: 1 },
      roomSetting: { isPrivate: true },
      manualCustomer: 'open',
      integrated: 'sales',
      photo: '',
      gid: null,
    })
    // The empty `roomSetting` is read as `{}` and the empty `manualCustomer` as `end`. Members
    // that were not given come back as null, not as an empty list.
    expect(await digest.getGroupById({ id: 'g2' })).toMatchObject({
      roomSetting: {},
      manualCustomer: 'end',
      members: null,
      banned: false,
      announcement: { content: '', creator: '', ts: 0, showTop: 0, operateUser: '' },
    })
    // An unknown id gives an empty object, so callers cannot tell it by checking for undefined.
    expect(await digest.getGroupById({ id: 'none' })).toEqual({})
    // The list hands out raw rows, so flags are 0, 1 or null here, unlike the booleans from
    // `getGroupById`.
    expect(await digest.getGroupList()).toMatchObject([{ memberAtAll: 0, banned: 1 }, { memberAtAll: null }])
  })

  test('are named after their members, change, and go', async () => {
    const { digest } = database.DBManager
    // Of the three members only A and B appear in the generated name; 1001 is left out of it.
    const members = [1001, 'A', 'B'].map(id => ({ id, name: String(id) }))
    await digest.insertGropinfo({ id: 'g1', members })
    expect(await digest.getGroupById({ id: 'g1' })).toMatchObject({ name: 'A、B', initial: 'a、b' })

    // Only the given columns change, so the generated name stays. The settings object must survive
    // its way through a text column, and `NaN` ends up as null.
    await digest.updateGroupInfo({ id: 'g1', safeModel: true, roomSetting: { isPrivate: 1 }, robotNum: NaN })
    expect(await digest.getGroupById({ id: 'g1' })).toMatchObject({
      name: 'A、B',
      safeModel: true,
      roomSetting: { isPrivate: 1 },
      robotNum: null,
    })
    const error = vi.fn()
    await digest.deleteGroupById({ id: '', error })
    expect(error).toHaveBeenCalledExactlyOnceWith('群组ID不能为空')
    // The second argument is a reason for the log and has no effect on what is deleted.
    await digest.deleteGroupById({ id: 'g1' }, 'left')
    expect(await digest.getGroupList()).toEqual([])
  })

  test('get what the business service knows, until they are stored again', async () => {
    const { digest, groupDBManager } = database.DBManager
    await digest.insertGropinfo([{ id: 'g1' }, { id: 'g2' }, { id: 'g3' }])
    const business = { groupType: 2, ytenantId: 't1', businessId: 'b1', groupLabelId: 'l1' }
    // The group is found by `imGroupId`, and `qzId` is stored as `spaceId`. The entry for
    // `missing` matches no row and must not create one, which the lookup of gid 78 confirms.
    await groupDBManager.updateGroupCate([
      { imGroupId: 'g1', gid: 77, qzId: 5, ...business },
      { imGroupId: 'missing', gid: 78 },
    ])
    await groupDBManager.updateGroupSuperFlag({ ids: ['g2', 'g3'] })
    // Numeric ids come back as text, 77 as `'77'` and 5 as `'5'`, yet a lookup with the number 77
    // still finds the row.
    const known = { gid: '77', spaceId: '5', superFlag: 0, ...business }
    expect(await groupDBManager.getGroupByGid({ gid: 77 })).toMatchObject({ id: 'g1', ...known })
    expect(await groupDBManager.getGroupByGid({ gid: '78' })).toEqual({})
    // `arrayContaining` leaves the order open. Groups without a label contribute a null entry.
    expect(await groupDBManager.getGroupLabel()).toEqual(
      expect.arrayContaining([{ groupLabelId: 'l1' }, { groupLabelId: null }]),
    )
    expect(database.rows('SELECT superFlag FROM groupInfo ORDER BY id')).toEqual(
      [0, 1, 1].map(superFlag => ({ superFlag })),
    )

    // Storing replaces the whole row, so the columns filled in by the business service are null
    // again until it is asked anew.
    await digest.insertGropinfo({ id: 'g1' })
    expect(database.rows("SELECT gid, spaceId, superFlag FROM groupInfo WHERE id = 'g1'")).toEqual([
      { gid: null, spaceId: null, superFlag: null },
    ])
    // `[` is broken JSON. The two readers differ here: the lookup by gid answers with an empty
    // object, while `getGroupById` rejects.
    await digest.updateGroupInfo({ id: 'g1', gid: 'broken', members: '[' })
    expect(await groupDBManager.getGroupByGid({ gid: 'broken' })).toEqual({})
    await expect(digest.getGroupById({ id: 'g1' })).rejects.toThrow(SyntaxError)
  })
})

describe('group members', () => {
  // The member id is the part of the jid before the first dot, so `member('1')` is stored as
  // member `1`.
  const member = (id: string, given = {}) => ({ jid: `${id}.app.ent`, name: `name ${id}`, ...given })

  test('replace the list before, and their robots are counted', async () => {
    const { digest } = database.DBManager
    await digest.insertGropinfo({ id: 'g1' })
    await digest.insertGroupMemeber([member('1'), member('2')], 'g1')
    // Deliberately not awaited: the deletion is issued before the insert that follows, and that
    // order alone must keep the new rows from being deleted.
    void digest.deleteGroupMembers({ groupId: 'g1' })
    // The entry with only a name has no id and is dropped. The robot joined at 3 and is therefore
    // listed before 1002, who joined at 5.
    await digest.insertGroupMemeber(
      [
        member('1002', { joinDate: 5, hidden: true, avatar: 'a.png', nickname: 'nick' }),
        { member_id: 'robot1', affiliation: 'none', joinDate: 3 },
        { name: 'nobody' },
      ],
      'g1',
    )
    // Values nobody gave: `dateline` is written as the number 0 but read back as text, and
    // `messageVersionWhenJoin` is null because the insert does not set it.
    const absent = { assignAdminTime: 0, dateline: '0', role: '', messageVersionWhenJoin: null }
    const row = { groupId: 'g1', photo: '', nickname: '', hidden: 0, ...absent }
    expect(await digest.getGroupMembers({ id: 'g1' })).toEqual([
      {
        ...row,
        id: 'g1_robot1',
        memberId: 'robot1',
        jid: null,
        name: null,
        affiliation: 'none',
        joinDate: 3,
      },
      {
        ...row,
        id: 'g1_1002',
        memberId: '1002',
        jid: '1002.app.ent',
        name: 'name 1002',
        affiliation: '',
        joinDate: 5,
        hidden: 1,
        photo: 'a.png',
        nickname: 'nick',
      },
    ])
    expect(updateCachedGroup).toHaveBeenLastCalledWith({ id: 'g1', robotNum: 1 })
    // A robot passed alone and not in a list leaves the count at 1. The cache was told twice, once
    // for each of the two lists before.
    await digest.insertGroupMemeber(member('robot2', { affiliation: 'none' }), 'g1')
    expect(await digest.getGroupById({ id: 'g1' })).toMatchObject({ robotNum: 1 })
    expect(updateCachedGroup).toHaveBeenCalledTimes(2)
  })

  test('change and go one by one', async () => {
    const { digest } = database.DBManager
    // Member 1 is in both groups, so the untouched `g2_1` row below proves that changes stay
    // within the group named.
    await digest.insertGroupMemeber([member('1'), member('2'), member('3')], 'g1')
    await digest.insertGroupMemeber([member('1')], 'g2')
    await digest.updateMemberInfo({ groupId: 'g1', id: '1', nickname: 'new' })
    const admins = { id: ['1', '2'], affiliation: 'admin', assignAdminTime: 5 }
    await digest.updateMemberAffiliation({ groupId: 'g1', ...admins })
    await digest.deleteMemberById({ groupId: 'g1', memberId: '3' })
    expect(
      database.rows('SELECT id, nickname, affiliation, assignAdminTime ts FROM groupMember ORDER BY id'),
    ).toEqual([
      { id: 'g1_1', nickname: 'new', affiliation: 'admin', ts: 5 },
      { id: 'g1_2', nickname: '', affiliation: 'admin', ts: 5 },
      { id: 'g2_1', nickname: '', affiliation: '', ts: 0 },
    ])

    // The first three calls share one message, even the one where only the member id is missing.
    // The last two use the message that names members as well.
    const error = vi.fn()
    await digest.getGroupMembers({ id: '', error })
    await digest.deleteGroupMembers({ groupId: '', error })
    await digest.deleteMemberById({ groupId: 'g1', memberId: '', error })
    expect(error.mock.calls).toEqual([1, 2, 3].map(() => ['群组ID不能为空']))
    await digest.updateMemberInfo({ groupId: 'g1', id: '', nickname: '', error })
    await digest.updateMemberAffiliation({ groupId: 'g1', id: [], affiliation: '', error })
    expect(error).toHaveBeenLastCalledWith('群组ID、人员不能为空')
    expect(error).toHaveBeenCalledTimes(5)
  })
})

describe('a search for groups', () => {
  beforeEach(async () => {
    const { digest } = database.DBManager
    // Ids beginning with `group` fall to the inner search and the rest to the common one. The
    // names hold `%` and `_`, and `axb` would match `a_b` if the underscore acted as a wildcard.
    const names = { group1: '销售 50%', group2: 'a_b', g3: '研发 50', g4: 'axb' }
    await digest.insertGropinfo(Object.entries(names).map(([id, name]) => ({ id, name, numberOfMembers: 2 })))
    const members = { group1: ['A', 'B'], group2: ['B'], g3: ['A', 'B', 'C'], g4: ['50x'] }
    for (const [groupId, ids] of Object.entries(members))
      await digest.insertGroupMemeber(
        ids.map(id => ({ member_id: id, name: `member ${id}` })),
        groupId,
      )
  })

  // The last two columns map each group found to the member name shown with it, null when only the
  // group's name matched. For `50`, group1 and g3 match by name, but g4 only through its member
  // `50x`. With A and B asked for, group2 is left out because it lacks A.
  test.each([
    ['a member', { keyword: ' Member b ' }, { group1: 'member B', group2: 'member B' }, { g3: 'member B' }],
    ['a name or a member', { keyword: '50' }, { group1: null }, { g3: null, g4: 'member 50x' }],
    ['no wildcard', { keyword: '50%' }, { group1: null }, {}],
    ['nor this one', { keyword: 'a_b' }, { group2: null }, {}],
    ['all members', { memberIds: ['A', 'B'] }, { group1: 'member A' }, { g3: 'member A' }],
    ['both', { keyword: '研发', memberIds: ['A', ''] }, {}, { g3: null }],
    ['nothing', { keyword: ' ', memberIds: [] }, {}, {}],
  ])('by %s', async (_what, given, inner, common) => {
    const { digest } = database.DBManager
    // Turning rows into an object keyed by group id makes the comparison independent of their
    // order.
    const found = (rows: { id: string; containMemberName: string | null }[]) =>
      Object.fromEntries(rows.map(({ id, containMemberName }) => [id, containMemberName]))
    expect(found(await digest.searchInnerGroupsByKeywordAndMemberIds(given))).toEqual(inner)
    expect(found(await digest.searchCommonGroupsByKeywordAndMemberIds(given))).toEqual(common)
  })
})

test('public accounts are read one by one, and assistants by their ids', async () => {
  const { digest } = database.DBManager
  // Neither insert is awaited, so the test polls until all three rows are there before it reads.
  digest.insertPubaccount([
    { id: 'ipa_1', name: '助手', group: 'g', noRemind: true, menu: [{ name: 'm' }], type: 1, ts: 2 },
    { id: 'pub1', name: '公告' },
  ])
  digest.insertPubaccount({ id: 'ipa_2' })
  await vi.waitFor(() => expect(database.rows('SELECT id FROM pubaccount')).toHaveLength(3))
  // The missing description is filled from the name, the group is given under both `groups` and
  // `group`, and the menu stays JSON text.
  expect(await digest.getPubaccountById({ id: 'ipa_1' })).toEqual({
    id: 'ipa_1',
    jid: null,
    name: '助手',
    description: '助手',
    type: 1,
    groups: 'g',
    group: 'g',
    messageModel: null,
    noRemind: 1,
    photo: '',
    ts: 2,
    menu: '[{"name":"m"}]',
  })
  expect(await digest.getPubaccountById({ id: 'none' })).toEqual({})
  // `pub1` is stored but is no assistant, and `ipa_3` was never stored, so both drop out. `ipa_2`
  // is stored but was not asked for.
  expect(idsOf(await digest.getSecretaryList(['ipa_1', 'pub1', 'ipa_3']))).toEqual(['ipa_1'])
})

test('a new list of followed members takes the place of the old one', async () => {
  const { digest } = database.DBManager
  // The insert and the deletion run without waiting; the order in which they are issued must leave
  // only the last list. The numeric id 1003 is stored as text.
  void digest.insertFollowMember([{ memberId: 1 }, { memberId: 2 }])
  void digest.deleteFollowMember()
  await digest.insertFollowMember({ memberId: 1003, userName: '李四', avatar: 'a.png' })
  expect(database.rows('SELECT * FROM followMember')).toEqual([
    { memberId: '1003', userName: '李四', avatar: 'a.png' },
  ])
})
