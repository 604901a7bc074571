import { expect, test, vi } from 'vitest'
import { KWIMCache } from '..'
import { eventHandlers } from '../intake/events'
import { createTestCache } from '../testing/testCache'

const HOUR = 3_600_000

const named = (id: string, name?: string) => ({ id, name, photo: `p${id}` })

test('a person has the id for a name until the card is there, which is then stored', async () => {
  const { cache, chat, askedFor, callsOf, pass, changed, clock } = createTestCache()
  const rosters = cache.getRosterManager()
  const [first, second] = [vi.fn(), vi.fn()]
  const person = rosters.updateCache({ id: '1002', infoLoaded: first })!
  rosters.updateCache({ id: '1002', infoLoaded: second, force: true })
  expect(person).toMatchObject({ name: '1002', rosterType: 'none', loadedInfo: false })
  await pass()
  expect([callsOf('roster.getRosterInfo'), askedFor('getBatchVCards').length]).toEqual([['1002'], 1])

  askedFor('getBatchVCards')[0]!.success!({ ...named('1002', '王小美'), vltUserId: 'v2' })
  const photo = `${chat.getFileUrl('p1002')}.thumb.jpg`
  expect(person).toMatchObject({ name: '王小美', photo, initial: 'wxm', integrated: 'wangxiaomei' })
  expect([first.mock.calls, second.mock.calls]).toEqual([[[person]], [[person]]])
  expect(callsOf('roster.insertRoster')).toEqual([
    expect.objectContaining({
      id: '1002',
      name: '王小美',
      photo: 'p1002',
      vltUserId: 'v2',
      dateline: clock.now(),
    }),
  ])

  await pass(16)
  changed.length = 0
  rosters.updateCache({ id: '1002', name: '别人' })
  await pass(HOUR)
  expect([person.name, changed, askedFor('getBatchVCards').length]).toEqual(['王小美', [], 1])
  clock.advance(1)
  rosters.updateCache({ id: '1002' })
  await pass()
  expect(askedFor('getBatchVCards').length).toBe(2)
})

test('a stored card of the last hour needs no request, and says nothing that is known better', async () => {
  let age = HOUR
  const getRosterInfo = async (id: string | number) =>
    ({ ...named(String(id), '李雷'), dateline: clock.now() - age, workStatus: '{"icon":"old"}' }) as never
  const { cache, chat, clock, askedFor, pass } = createTestCache({ database: { roster: { getRosterInfo } } })
  const rosters = cache.getRosterManager()
  const heard = vi.fn()
  const person = rosters.updateCache({
    id: '2',
    workStatus: { icon: 'new', description: 'R&amp;D' },
    infoLoaded: heard,
  })!
  await pass()
  expect(heard).toHaveBeenCalledWith(person)
  expect(person).toMatchObject({
    name: '李雷',
    loadedInfo: true,
    workStatus: { icon: 'new', description: 'R&D' },
  })
  expect(person.photo).toContain(chat.getFileUrl('p2'))
  expect(askedFor('getBatchVCards')).toEqual([])

  age++
  rosters.updateCache({ id: '3' })
  await pass()
  expect(askedFor('getBatchVCards').map(({ id }) => id)).toEqual(['3'])
})

test('a card that does not come is asked for again', async () => {
  const { cache, askedFor, pass } = createTestCache({
    database: { roster: { getRosterInfo: () => Promise.reject(new Error('locked')) } },
  })
  const rosters = cache.getRosterManager()
  const heard = vi.fn()
  rosters.updateCache({ id: '2', infoLoaded: heard })
  await pass(4999)
  expect(askedFor('getBatchVCards').length).toBe(1)
  await pass(1)
  const [, again] = askedFor('getBatchVCards')
  again!.success!(undefined)
  await pass(HOUR)
  expect([askedFor('getBatchVCards').length, rosters.get('2')!.querying]).toEqual([2, false])

  rosters.updateCache({ id: '2' })
  await pass()
  askedFor('getBatchVCards')[2]!.success!(named('2', '李雷'))
  expect(heard).toHaveBeenCalledOnce()
})

test('photos are small ones, but for those of robots and pictures in the text', () => {
  const rosters = createTestCache().cache.getRosterManager()
  const photoOf = (id: string, photo: string) => rosters.updateCache({ id, photo })!.photo
  const [web, inline] = ['https://img.test/a.jpg', 'data:image/png;base64,AA==']
  expect([
    photoOf('1', web),
    photoOf('1', `${web}.thumb.jpg`),
    photoOf('robot7', web),
    photoOf('2', inline),
    photoOf('pemmo_ai_bot_pre', web),
  ]).toEqual([`${web}.thumb.jpg`, `${web}.thumb.jpg`, web, inline, cacheConfig().AI.photo])
})
const cacheConfig = () => KWIMCache.getConfig()

test('keeps each contact in the list of what they are to the user', () => {
  const rosters = createTestCache().cache.getRosterManager()
  const received = rosters.getRostersList('recv')
  const relationOf = (update: object) => rosters.updateCache({ id: '2', ...update })!.rosterType
  expect(relationOf({ ask: 0, recv: '1', subscription: 'none' })).toBe('recv')
  expect(received).toEqual([rosters.get('2')])
  expect([
    relationOf({ recv: 0, subscription: 'both' }),
    relationOf({}),
    relationOf({ ask: 1, subscription: 'none' }),
    relationOf({ ask: 0 }),
    rosters.updateCache({ id: '1001', subscription: 'both' })!.rosterType,
  ]).toEqual(['friend', 'friend', 'ask', 'none', 'myself'])
  const listed = ['RECV', 'none', 'myself', 'colleague'].map(type =>
    rosters.getRostersList(type).map(({ id }) => id),
  )
  expect(listed).toEqual([[], ['2'], ['1001'], []])
  expect(rosters.getRostersList('recv')).toBe(received)
})

test('sends what the user does to a contact, but only where it makes sense', () => {
  const friend = { ask: 0, recv: 0, subscription: 'both' }
  const request = { ask: 0, recv: 1, subscription: 'none' }
  const star = { favoriteType: 'favorite' }
  const cases: [name: string, before: object | undefined, asked: string | undefined, after?: object][] = [
    ['addRoster', undefined, 'addRosterItem', { rosterType: 'ask' }],
    ['addRoster', friend, undefined],
    ['approveRoster', request, 'approveSubscribe', { rosterType: 'friend' }],
    ['approveRoster', friend, undefined],
    ['deleteRoster', friend, 'deleteRosterItem', { rosterType: 'none' }],
    ['deleteRoster', undefined, undefined],
    ['setRemark', friend, 'updateRosterItem', { name: '老王' }],
    ['favoriteRoster', undefined, 'favoriteRoster', { favorite: true }],
    ['favoriteRoster', star, undefined],
    ['cancelFavoriteRoster', star, 'favoriteRoster', { favorite: false, favoriteType: 'none' }],
    ['cancelFavoriteRoster', friend, undefined],
    ['updateFavoriteRoster', star, 'updateFavoriteRoster', { name: '老王' }],
    ['updateFavoriteRoster', friend, undefined],
  ]
  const reply = ({ success }: { success?: (reply: never) => void }) => success?.({} as never)
  for (const [name, before, sent, after] of cases) {
    const { cache, asked } = createTestCache({ chat: { deleteRosterItem: reply, updateRosterItem: reply } })
    const rosters = cache.getRosterManager()
    if (before) rosters.updateCache({ id: '2', ...before })
    const [success, error] = [vi.fn(), vi.fn()]
    const operations = rosters as unknown as Record<string, (options: object) => void>
    operations[name]!({ id: '2', name: '老王', success, error })
    const requests = asked.map(call => call.name).filter(call => call !== 'getBatchVCards')
    expect([name, requests]).toEqual([name, sent ? [sent] : []])
    if (after) expect(success.mock.calls).toEqual([[expect.objectContaining({ id: '2', ...after })]])
    else expect(error.mock.calls).toEqual([[]])
  }
})

test('remembers who shares no tenant with the user and is no friend', () => {
  const { cache } = createTestCache()
  const rosters = cache.getRosterManager()
  const stored = () => cache.storage.get('noCommonTenantRosterId_1001')
  cache.storage.set('noCommonTenantRosterId_1001', { 9: true })
  for (const id of ['2', '3', '4']) rosters.updateCache({ id, subscription: id === '3' ? 'both' : 'none' })

  rosters.updateCommonTenantByBatch('', { 2: true, 3: false, 5: false })
  expect([stored(), rosters.get('3')!.hasCommonTenant]).toEqual([undefined, false])
  rosters.updateCommonTenant({ id: '4', hasCommonTenant: false })
  expect([stored(), { ...rosters.noCommonTenantRosterId }]).toEqual([{ 4: true }, { 4: true }])
})

test('follows whom the user follows, and who is online', () => {
  const { cache, askedFor } = createTestCache()
  const rosters = cache.getRosterManager()
  const followed = () => rosters.filter(({ isFollow }) => isFollow).map(({ id }) => id)
  rosters.updateFollowCache(['2', '3'])
  rosters.updateFollowCache(['3', '4'])
  expect([followed(), rosters.follows.keys()]).toEqual([
    ['3', '4'],
    ['3', '4'],
  ])

  const success = vi.fn()
  rosters.getRostersPresence({ success })
  const [{ username, ...request }] = askedFor('getRostersPresence') as [
    { username: string[]; success: (reports: object[]) => void; error: () => void },
  ]
  expect(username).toEqual(['2', '3', '4'])
  const presence = (...available: number[]) => available.map(value => ({ available: value }))
  request.success([
    { userid: '2', presence: presence(0, 1) },
    { userid: '3', presence: presence(0) },
  ])
  expect(success).toHaveBeenCalledWith([rosters.get('2')])
  request.error()
  expect(rosters.getOnlineRosterList()).toEqual([])
})

test('who the friends are is asked for until the service says it', async () => {
  const { cache, askedFor, pass } = createTestCache()
  const rosters = cache.getRosterManager()
  const loaded = vi.fn()
  rosters.getRosters({ success: loaded })
  askedFor('getRosterItems')[0]!.error!()
  expect([rosters.areFriendsKnown, loaded.mock.calls.length]).toEqual([false, 0])
  await pass(10_000)
  askedFor('getRosterItems')[1]!.success!([{ id: '2', subscription: 'both' }] as never)
  expect([rosters.areFriendsKnown, rosters.getRostersList('friend').length]).toEqual([true, 1])
  expect(loaded).toHaveBeenCalledOnce()
})

test('a friend who has a new name since keeps it when his stored card and that of the service come', async () => {
  const getRosterInfo = async () => named('2', '旧名') as never
  const { cache, askedFor, pass } = createTestCache({ database: { roster: { getRosterInfo } } })
  const friend = cache.getRosterManager().updateCache({ id: '2' })!
  const rename = (name: string) => eventHandlers.onRosterUpdated({ id: '2', name, subscription: 'both' })
  rename('新名')
  await pass()
  expect(friend.name).toBe('新名')
  rename('更新的名')
  askedFor('getBatchVCards')[0]!.success!(named('2', '新名'))
  expect(friend.name).toBe('更新的名')
})

test('what has become of a contact while the service was asked is not taken back by its answer', () => {
  const { cache, askedFor, callsOf } = createTestCache({ chat: { isOnline: () => true } })
  const rosters = cache.getRosterManager()
  const answer = (question: 'getRosterItems' | 'getFavoriteRosterList', entries: object[]) =>
    askedFor(question)[0]!.success!(entries as never)
  const about = (id: string) => {
    const { rosterType, name, favorite, workStatus } = rosters.get(id)!
    return [rosterType, name, favorite, workStatus.icon]
  }
  const friend = (id: string) => ({ id, name: `名${id}`, subscription: 'both' })

  rosters.getRosters({})
  rosters.getFavoriteRosterList({})
  const withLaterChanges = rosters.changes.begin()
  eventHandlers.onRosterUpdated({ id: '2', subscription: 'none', ask: 0, recv: 0 })
  eventHandlers.onSubscribe({ from: '3', type: 'subscribed' })
  rosters.setRemark({ id: '4', name: '老四' })
  askedFor('updateRosterItem')[0]!.success!({ to: '4' })
  rosters.favoriteRoster({ id: '4' })
  rosters.cancelFavoriteRoster({ id: '4' })
  rosters.takeWorkStatuses([{ memberId: '4', icon: 'new' }])

  answer('getRosterItems', [
    friend('2'),
    { ...friend('3'), subscription: 'none', recv: 1 },
    friend('4'),
    friend('5'),
  ])
  answer(
    'getFavoriteRosterList',
    ['4', '5'].map(id => ({ id, subscription: 'favorite' })),
  )
  rosters.takeWorkStatuses(
    ['4', '5'].map(memberId => ({ memberId, icon: 'old' })),
    withLaterChanges,
  )
  expect(['2', '3', '4', '5'].map(about)).toEqual([
    ['none', '名2', false, undefined],
    ['friend', '名3', false, undefined],
    ['friend', '老四', false, 'new'],
    ['friend', '名5', true, 'old'],
  ])
  expect(callsOf('roster.insertFriends').at(-1)).toMatchObject([
    { id: '2', subscription: 'none' },
    { id: '3', subscription: 'both' },
    { id: '4', name: '老四' },
    { id: '5' },
  ])
})
