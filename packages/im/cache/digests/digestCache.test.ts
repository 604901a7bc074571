/*
 * Checks the conversation list as its callers use it, through the digest manager of a test cache
 * whose clock, service answers and recorded calls are held by `world`. World, manager and the set
 * of groups put aside are made ready before each test, so nothing is carried over. The helpers
 * tell the peer's manager first and then the list, which picks an entry's fold by its peer. Where
 * folds and totals are recounted with a delay, a test has to advance the clock before it looks.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { KWIMCache } from '..'
import { createTestCache } from '../testing/testCache'
import type { Digest, DigestUpdate } from '../types'
import type { IMDigest } from './digest'
import type { IMFoldDigest } from './foldDigest'

let world: ReturnType<typeof createTestCache>
let digests: ReturnType<typeof KWIMCache.getDigestManager>
/** The groups that the user has put aside. */
const aside = new Set<string>()
beforeEach(() => {
  world = createTestCache()
  digests = KWIMCache.getDigestManager()
  aside.clear()
  // The set is looked up at the time of the call, so a test can move a group in or out later by
  // adding it again with another flag.
  vi.spyOn(KWIMCache.getProfileManager(), 'isGroupAssistant').mockImplementation(id => aside.has(id))
})

/**
 * What is given comes last and replaces the defaults. Version 1 with nothing read makes one unread
 * message.
 */
const add = (id: string, dateline: number, given: DigestUpdate = {}) =>
  digests.updateCache({ id, type: 'chat', dateline, sessionVersion: 1, ...given }) as IMDigest

function addGroup(id: string, dateline: number, groupAssistant = false) {
  if (groupAssistant) aside.add(id)
  else aside.delete(id)
  // The name has to be there before the entry is built: `readPeer` calls `initInfo` on a group
  // without one.
  KWIMCache.getGroupManager().updateCache({ id, name: id })
  return add(id, dateline, { type: 'groupchat' })
}

function addAccount(id: string, dateline: number, group?: string) {
  KWIMCache.getPubAccountManager().updateCache({ id, name: id, group })
  return add(id, dateline, { type: 'pubaccount' })
}

/**
 * The id of a fold is its name in URI encoding. Decoding makes it readable here and leaves the
 * plain ids as they are.
 */
const idsOf = (list: readonly Digest[] = []) => list.map(({ id }) => decodeURIComponent(id))
const listed = () => idsOf(digests.getAll())

describe('the list', () => {
  test('has notifications and to-dos first, then what is pinned, then the rest, the newest first', () => {
    // The positions serve as times, from 0 for a to 3 for d. The next entry, also at 2, ties with
    // c and is expected behind it.
    for (const [position, id] of ['a', 'b', 'c', 'd'].entries()) add(id, position)
    add('same', 2)
    for (const id of ['todo_digest', 'notify_app', 'notify_alarm']) digests.updateCache({ id })
    digests.updateStickCache('b', true)
    digests.updateStickCache('a', true)
    const shown = ['notify_alarm', 'notify_app', 'todo_digest', 'b', 'a', 'd', 'c', 'same']
    expect(idsOf(digests.digestList)).toEqual(shown)
    add('a', 9)
    digests.updateStickCache('b', false)
    // `digestList` has the two notification entries, `getAll` does not, so the to-dos lead here.
    // The pinned a comes before d, and b, no longer pinned, falls to the end with its time of 1.
    expect(listed()).toEqual(['todo_digest', 'a', 'd', 'c', 'same', 'b'])
    expect([digests.getPrev('d')?.id, digests.getNext('d')?.id]).toEqual(['a', 'c'])
    // There is nothing before the first and after the last one, and an unknown id has no
    // neighbours.
    expect([digests.getPrev('todo_digest'), digests.getNext('b'), digests.getNext('x')]).toEqual(
      Array(3).fill(undefined),
    )
  })

  test('refuses nobody, and the built-in assistant while it is off', () => {
    const { AI, RESET_BY_CONFIG } = KWIMCache.getConfig()
    expect([digests.updateCache({ type: 'chat' }), digests.updateCache({ id: AI.id })]).toEqual([
      undefined,
      undefined,
    ])
    // To-dos may come without an id: the type alone is enough to find the configured one.
    expect(digests.updateCache({ type: 'todo' })?.id).toBe('todo_digest')
    RESET_BY_CONFIG({ isAiOpened: true })
    expect(digests.updateCache({ id: AI.id })?.id).toBe(AI.id)
  })

  test('changes once for a burst', () => {
    // Lets what is still waiting from the setup run out, so that only the burst is counted: a
    // hundred updates of seven conversations.
    world.clock.advance(1000)
    world.changedLists.length = 0
    for (let version = 1; version <= 100; version++) add(String(version % 7), version)
    world.clock.advance(20)
    expect(world.changedLists.filter(list => list === digests)).toHaveLength(1)
  })

  test('is emptied at the sign-out', () => {
    addGroup('g', 1, true)
    digests.updateSpaceCache([{ id: 's1' }])
    // Had this mark outlived the sign-out, the last `add` would be refused and give undefined.
    digests.needToRemove.add('1002')
    digests.destory()
    world.clock.advance(1000)
    expect([digests.length, digests.digestList, digests.getSpace('s1')]).toEqual([0, [], undefined])
    expect(add('1002', 1)?.id).toBe('1002')
  })
})

describe('a fold', () => {
  test('holds the groups that were put aside, until the last one leaves', () => {
    const [one, two] = [addGroup('g1', 5, true), addGroup('g2', 3, true)]
    add('1002', 4)
    // The fold takes the time of its newest member, 5, and so stands before 1002 with 4.
    expect(listed()).toEqual(['群助手', '1002'])
    expect(idsOf(digests.getFoldCache(one.parent!.id))).toEqual(['g1', 'g2'])
    expect(digests.getNext('g1')).toBe(two)
    // Without the flag the group leaves the fold. Only g2 with its time of 3 is left there, which
    // moves the fold below 1002 once the clock has run.
    addGroup('g1', 5)
    world.clock.advance(100)
    expect(listed()).toEqual(['g1', '1002', '群助手'])
    digests.removeCache('g2')
    expect([listed(), digests.get(encodeURIComponent('群助手'))]).toEqual([['g1', '1002'], undefined])
  })

  test('holds the accounts of one group name, and counts those that are not muted', () => {
    const fold = addAccount('p1', 5, '新闻').parent!
    addAccount('p2', 8, '新闻')
    world.clock.advance(100)
    expect(fold.unreadNum).toBe(2)
    KWIMCache.getProfileManager().setMuteCache({ id: 'p1', type: 'pubaccount', isMute: true })
    world.clock.advance(100)
    expect(fold).toMatchObject({
      name: '新闻',
      unreadNum: 1,
      unreadItem: 1,
      dateline: 8,
      recent: { id: 'p2' },
    })

    // Reading the fold brings its count to 0, and the same version told again does not raise it.
    // Version 2 of p2 then gives 2, not 1: the messages from before the reset count again, while
    // the muted p1 adds nothing.
    fold.resetReadedVersion()
    add('p2', 8, { type: 'pubaccount' })
    world.clock.advance(100)
    expect(fold.unreadNum).toBe(0)
    add('p2', 9, { type: 'pubaccount', sessionVersion: 2 })
    world.clock.advance(100)
    expect(fold.unreadNum).toBe(2)
  })

  test('of groups counts the muted ones too', () => {
    const { from, parent } = addGroup('g1', 5, true) as { from: { mute: boolean }; parent: IMFoldDigest }
    from.mute = true
    world.clock.advance(100)
    expect(parent.unreadNum).toBe(1)
  })
})

describe('unread messages', () => {
  // Stands for mute settings that have arrived. Until then the totals stay at 0.
  const known = () => vi.spyOn(KWIMCache.getProfileManager(), 'getMuteInfo').mockReturnValue(true)
  const totals = () => [digests.unreadTotalNum, digests.unreadAiTotalNum]
  function fill() {
    add('1002', 1)
    add('muted', 1)
    KWIMCache.getRosterManager().updateCache({ id: 'muted', mute: true })
    add('EC', 1)
    addGroup('g1', 1)
    addGroup('aside', 1, true)
    addAccount('p1', 1)
    addAccount('grouped', 1, '新闻')
    addAccount('ipa_7', 1)
    addAccount('ipa_8', 1)
    // Tens, hundreds and thousands keep the sources apart in a sum: each digit of a total tells
    // which entry went into it.
    digests.updateCache({ id: 'todo_digest', unReadCount: 10 })
    digests.updateCache({ id: 'notify_app', unreadNum: 100 })
    digests.updateCache({ id: 'notify_alarm', unreadNum: 1000, mute: true })
  }

  test('are nobody’s business until it is known what is muted', () => {
    const heard = vi.spyOn(KWIMCache, 'onUnReadedNumChanged')
    fill()
    world.clock.advance(499)
    expect(heard).not.toHaveBeenCalled()
    world.clock.advance(1)
    expect([heard.mock.calls, digests.getUnreadListNum()]).toEqual([
      [[{ unreadTotalNum: 0, unreadAiTotalNum: 0 }]],
      0,
    ])
    known()
    // No time has to pass: the number is worked out when asked for. The four are 1002, EC, g1 and
    // p1.
    expect(digests.getUnreadListNum()).toBe(4)
  })

  test('count outside of folds and mutes, and of secretaries those that are the user’s', () => {
    known()
    fill()
    digests.updateCommonSecretaryList([{ staffId: '8' }])
    world.clock.advance(500)
    // 113 is 100 of the app, 10 to-dos and 3 single messages; the muted alarm's 1000 stays out.
    // Being on the common list does not make a secretary count, while the user's own list adds
    // both below, for 115.
    expect(totals()).toEqual([113, 1])
    digests.updateSecretaryList(['ipa_7', 'ipa_8'])
    world.clock.advance(500)
    expect(totals()).toEqual([115, 1])
    expect(idsOf(digests.getUnreadList())).toEqual(['1002', 'EC', 'g1', 'p1', 'ipa_7', 'ipa_8'])
    const heard = vi.spyOn(KWIMCache, 'onUnReadedNumChanged')
    // The same ids in another order leave the totals as they were, so nobody is told.
    digests.updateSecretaryList(['ipa_8', 'ipa_7'])
    world.clock.advance(500)
    expect(heard).not.toHaveBeenCalled()
  })

  test('of the tabs', () => {
    fill()
    KWIMCache.getGroupManager().get('aside')!.groupLabelId = '5'
    expect(idsOf(digests.getAllList())).toEqual(['1002', 'muted', 'EC', 'g1', '群助手', 'p1', '新闻'])
    expect(idsOf(digests.getChatList())).toEqual(['1002', 'muted', 'EC'])
    expect(idsOf(digests.getPubaccountList())).toEqual(['p1', 'grouped', 'ipa_7', 'ipa_8'])
    // A group inside a fold can be picked by its id, but a secretary's account is left out. The
    // order is not that of the keys, since JavaScript puts 1002 first.
    expect(idsOf(digests.getCustomList({ aside: true, 1002: true, ipa_7: true }))).toEqual(['aside', '1002'])
    // The label is held as text and is found by number and by text.
    expect([idsOf(digests.getListByLabel(5)), digests.getUnreadByLabels('5')]).toEqual([['aside'], 1])
  })
})

describe('a conversation is removed', () => {
  test('here, with its row', () => {
    const [entry, callback] = [add('1002', 1), vi.fn()]
    expect(digests.removeCache('1002')).toBe(entry)
    expect(digests.removeCache('1002', { callback })).toBeUndefined()
    expect(callback).toHaveBeenCalledExactlyOnceWith('1002')
    // The row is deleted once: the second call finds no entry and only tells the callback.
    expect([listed(), world.callsOf('digest.deleteDigest')]).toEqual([[], [{ id: '1002' }]])
  })

  test('by the service, which names the one to show instead', () => {
    add('a', 1)
    add('b', 2)
    const [success, error] = [vi.fn(), vi.fn()]
    digests.removeRecentDigest({ id: '', error })
    digests.removeRecentDigest({ id: 'a', type: 'chat', success, error })
    // An empty id fails at once, without arguments and without asking the service. The other
    // removal leaves the list alone until the answer is there.
    expect([error.mock.calls, listed()]).toEqual([[[]], ['b', 'a']])
    world.askedFor('removeRecentDigest')[0]!.success!(true)
    expect(success).toHaveBeenCalledExactlyOnceWith(
      expect.objectContaining({ id: 'a', type: 'chat', target: digests.get('b') }),
    )
    // From here on the service refuses at once: `success` is not called again, and b stays.
    world.answers.chat.removeRecentDigest = ({ success: done }) => done?.(false)
    digests.removeRecentDigest({ id: 'b', success })
    expect([success.mock.calls.length, listed()]).toEqual([1, ['b']])
  })

  test('by the service, whose push may come before its answer', () => {
    const [entry, other] = [add('a', 1), add('b', 2)]
    const success = vi.fn()
    digests.removeRecentDigest({ id: 'a', type: 'chat', success })
    // The push takes the entry away while the question is still open. The answer must nevertheless
    // name the removed entry and the one to show instead.
    digests.removeCache('a')
    world.askedFor('removeRecentDigest')[0]!.success!(true)
    expect(success).toHaveBeenCalledExactlyOnceWith({ id: 'a', type: 'chat', removed: entry, target: other })
  })

  test('with all that its fold holds', () => {
    addGroup('g1', 1, true)
    const { parent } = addGroup('g2', 1, true)
    world.answers.chat.removeRecentDigest = ({ success }) => success?.(true)
    digests.removeRecentDigest({ id: parent!.id, type: 'fold' })
    // The fold is asked for first, then its members. `removeCache` does not take a fold itself; it
    // goes with its last member.
    expect(world.askedFor('removeRecentDigest').map(({ id }) => id)).toEqual([parent!.id, 'g1', 'g2'])
    expect(digests.length).toBe(0)
  })
})

test('knows the user’s spaces, and their tenants for other screens', () => {
  KWIMCache.getSpaceList = done => done([{ qz_id: '7', qz_name: '研发', tenantId: 't7' }])
  digests.updateSpaceCache()
  expect(digests.getSpace('7')).toMatchObject({ id: '7', name: '研发', tenantId: 't7' })
  // Without a tenant the answer is an empty object, not undefined, so its fields can be read
  // without a check.
  expect([digests.getSpaceByTenantId('t7')?.qz_id, digests.getSpaceByTenantId()]).toEqual(['7', {}])
  expect(KWIMCache.storage.get('QZ_TID')).toEqual({ 7: 't7' })
})

test('knows the labels that groups have', async () => {
  const labels = [
    { id: 1, categoryCode: 'work' },
    { id: 2, categoryCode: 'unused' },
  ]
  vi.spyOn(KWIMCache.getGroupManager(), 'getGroupLabels').mockResolvedValue(['1'])
  const readCache = vi.fn(async () => JSON.stringify(labels))
  world.answers.database.manager = { readCache }
  // The group's label is the text 1 and the stored id a number, and still they match. Label 2 is
  // dropped because no group has it.
  expect(await digests.updateGroupLabel()).toEqual({ work: labels[0] })
  readCache.mockResolvedValue('{broken')
  // Broken JSON gives no labels and does not throw; the label found before is not kept either.
  expect(await digests.updateGroupLabel()).toEqual({})
})
