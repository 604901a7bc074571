/*
 * Checks how the settings of conversations get from the service, from pushes and from the local
 * table to the peers and the list, and which of them wins when they arrive out of order. The tests
 * play the service themselves: a manager is called, its request is looked up with world.askedFor,
 * and the request's success or error is called by hand at the moment that matters. The clock is
 * moved by hand too, so a repeated question comes when a test wants it. Two shorter tests at the
 * end cover the search for assistants and the names of devices.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Profile } from '#im/client/profileManager'
import { openDatabase } from '#im/database/testing/openDatabase'
import { KWIMCache } from '..'
import { createTestCache } from '../testing/testCache'

/**
 * Builds a table as the service sends it, keyed by id: table('chat', '1002') gives { '1002': { id:
 * '1002', type: 'chat' } }. The keys matter, because a conversation whose key is absent from an
 * answer loses its setting.
 */
const table = (type: string, ...ids: string[]) =>
  Object.fromEntries(ids.map(id => [id, { id, type }])) as never

describe('the settings of conversations', () => {
  let database: ReturnType<typeof openDatabase>
  let world: ReturnType<typeof createTestCache>
  let profiles: ReturnType<typeof KWIMCache.getProfileManager>

  // A new cache on the same database, like a second start of the page. The profile manager has to
  // be fetched again, or a test would go on asking the one from before. The turns that order the
  // answers are counted per module and outlive this; they only rise, so a new request still ranks
  // above what earlier tests left.
  function restart() {
    world = createTestCache({ DBManager: database.DBManager })
    profiles = KWIMCache.getProfileManager()
  }
  beforeEach(() => {
    database = openDatabase()
    restart()
  })
  afterEach(() => database.close())

  // Answers the latest request, which matters where a question has been asked twice.
  const answer = (profile: Profile) => world.askedFor('getProfile').at(-1)!.success!(profile)
  const group = (id: string) => KWIMCache.getGroupManager().updateCache({ id, name: id, loadedInfo: true })!

  test('come from the service, also what was changed elsewhere meanwhile', () => {
    const success = vi.fn()
    const [muted, aside] = [group('g1'), group('g2')]
    profiles.getProfile({ success })
    // Nothing is muted and no answer has come, so it isn't yet known what is muted.
    expect(profiles.getMuteInfo()).toBe(false)
    answer({
      muteItems: table('groupchat', 'g1', 'g2'),
      stickItems: table('chat', '1002'),
      groupAssistantItems: table('groupchat', 'g2'),
      profile: { todoNodisturb: true },
    })
    // g2 is both muted and in the group assistant. That holds because the muted table is applied
    // first: muting clears the peer's groupAssistant flag, and the later table sets it again.
    expect([muted.mute, muted.groupAssistant, aside.mute, aside.groupAssistant]).toEqual([
      true,
      false,
      true,
      true,
    ])
    expect(KWIMCache.getRosterManager().get('1002')!.stick).toBe(true)
    expect(KWIMCache.getDigestManager().getTodoDigest()).toMatchObject({ mute: true })
    expect([profiles.getMuteInfo(), success.mock.calls.length]).toEqual([true, 1])

    profiles.getProfile({})
    // g1 is missing from the muted table and the stick table is missing altogether: both count as
    // switched off elsewhere. The string 'false' is truthy, so the manager has to compare it by
    // itself to unmute the to-dos.
    answer({ userId: '1001', muteItems: table('groupchat', 'g2'), profile: { todoNodisturb: 'false' } })
    expect([muted.mute, aside.mute, KWIMCache.getRosterManager().get('1002')!.stick]).toEqual([
      false,
      true,
      false,
    ])
    expect(KWIMCache.getDigestManager().getTodoDigest()).toMatchObject({ mute: false })
  })

  test('are those of last, though an older answer comes after them', () => {
    KWIMCache.getAssistantManager().updateCache({ id: 'ai', isDigitalAiAssistant: true })
    profiles.getProfile({})
    // This type isn't part of the profile, so the change doesn't make the pending answer out of
    // date; the mute on the next line does.
    profiles.setStickCache({ id: 'ai', type: 'digitalAiAssistantDigest', isStick: true })
    profiles.setMuteCache({ id: '1002', type: 'chat', isMute: true })
    answer({ userId: '1001' })
    // The first answer was dropped, since taking it would have unmuted 1002. After the wait the
    // question is asked a second time.
    world.clock.advance(500)
    expect([profiles.isMute('1002'), world.askedFor('getProfile').length]).toEqual([true, 2])
    answer({ userId: '1001', muteItems: table('chat', '1003') })
    // the profile says nothing of assistants
    expect(['1002', '1003'].map(id => profiles.isMute(id))).toEqual([false, true])
    expect([profiles.isStick('ai'), world.askedFor('getProfile').length]).toEqual([true, 2])

    profiles.getProfile({})
    profiles.muteTodos(true)
    answer({ userId: '1001', profile: {} })
    world.clock.advance(500)
    expect(KWIMCache.getDigestManager().getTodoDigest()).toMatchObject({ mute: true })
    expect(world.askedFor('getProfile').length).toBe(4)
  })

  test('come from the local table when the service fails', async () => {
    profiles.getProfile({})
    answer({ muteItems: table('chat', '1002'), stickItems: table('chat', '1003') })
    // two pushes in one moment
    void profiles.changeMuteCache({ id: '1004', type: 'chat' }, true)
    // Both changes read the table, add an entry and write it back. Queued one after the other, the
    // second finds 1004 already stored; side by side it could overwrite it. Awaiting the last
    // change below waits for these as well.
    void profiles.changeMuteCache({ id: '1005', type: 'chat' }, true)
    await profiles.changeStickCache({ id: '1003', type: 'chat' }, false)

    restart()
    const error = vi.fn()
    profiles.getProfile({ error })
    world.askedFor('getProfile')[0]!.error!('offline')
    // The stored tables are read before the error is passed on, so it arrives some time after the
    // request has failed.
    await vi.waitFor(() => expect(error.mock.calls).toEqual([['offline']]))
    expect(['1002', '1004', '1005', '1003'].map(id => profiles.isMute(id))).toEqual([true, true, true, false])
    expect([profiles.isStick('1003'), profiles.getMuteInfo()]).toEqual([false, true])
  })

  test('change here once the service has agreed', () => {
    const digests = KWIMCache.getDigestManager()
    const cases = [
      ['mute', 'cancelMute', 'mute'],
      ['stick', 'cancelStick', 'stick'],
      ['setGroupAssistant', 'cancelGroupAssistant', 'groupAssistant'],
    ] as const
    const peer = group('g1')
    digests.updateCache({ id: 'g1', type: 'groupchat' })
    const request = { to: 'g1', type: 'groupchat' as const }
    for (const [set, clear, field] of cases) {
      for (const [name, before, after] of [
        [set, false, true],
        [clear, true, false],
      ] as const) {
        const [success, error] = [vi.fn(), vi.fn()]
        profiles[name]({ to: '', error })
        profiles[name]({ ...request, success, error })
        // The single call without arguments comes from the request with the empty `to`, which
        // never reaches the service. The peer still has its old value, as the valid request is
        // unanswered.
        expect([name, peer[field], error.mock.calls]).toEqual([name, before, [[]]])
        world.askedFor(name)[0]!.success!({ id: 'g1', type: 'groupchat' })
        expect([name, peer[field], success.mock.calls]).toEqual([name, after, [[peer, request]]])
      }
    }
    const error = vi.fn()
    // Sticking needs a type, so this fails at once, and the one request counted is that of the
    // loop above.
    profiles.stick({ to: 'g1', error })
    expect([error.mock.calls.length, world.askedFor('stick').length]).toEqual([1, 1])
  })

  test('stay as they were chosen last, though the answer to an earlier choice comes after', () => {
    const peer = group('g1')
    const request = { to: 'g1', type: 'groupchat' as const }
    const success = vi.fn()
    profiles.mute({ ...request, success })
    // the service has told all devices before it answers
    profiles.setMuteCache({ id: 'g1', type: 'groupchat', isMute: true })
    profiles.cancelMute(request)
    // With turns counted from 1 in this test, mute took 1, the push 2 and cancelMute 3. The answer
    // to cancelMute raises the agreed turn to 3, so the answer to mute, with 1, changes nothing.
    // Its success is called all the same, with the peer as it is now.
    world.askedFor('cancelMute')[0]!.success!({ id: 'g1', type: 'groupchat' })
    world.askedFor('mute')[0]!.success!({ id: 'g1', type: 'groupchat' })
    expect([peer.mute, success.mock.calls]).toEqual([false, [[peer, request]]])

    profiles.mute(request)
    profiles.setMuteCache({ id: 'g1', type: 'groupchat', isMute: true })
    // on the phone
    profiles.setMuteCache({ id: 'g1', type: 'groupchat', isMute: false })
    // This request took turn 4 and the two pushes 5 and 6. As 4 is below 6, the answer keeps what
    // the phone chose.
    world.askedFor('mute')[1]!.success!({ id: 'g1', type: 'groupchat' })
    expect(peer.mute).toBe(false)
  })

  test('move a conversation in the list', () => {
    const digests = KWIMCache.getDigestManager()
    group('g1')
    digests.updateCache({ id: '1002', type: 'chat', dateline: 9 })
    digests.updateCache({ id: 'g1', type: 'groupchat', dateline: 5 })
    const listed = () => digests.getAll().map(({ id }) => id)
    profiles.setStickCache({ id: 'g1', type: 'groupchat', isStick: true })
    // g1 has the smaller dateline, 5 against 9, and yet comes first once it is stuck.
    expect(listed()).toEqual(['g1', '1002'])
    profiles.setStickCache({ id: 'g1', type: 'groupchat', isStick: false })
    profiles.setGroupAssistantCache({ id: 'g1', type: 'groupchat', isGroupAssistant: true })
    expect(digests.get('g1')!.parent).toMatchObject({ name: '群助手' })
    expect(profiles.setMuteCache({ id: 'g1', type: 'groupchat', isMute: true })).toMatchObject({
      groupAssistant: false,
    })
    // Muting clears the flag on the peer alone; the manager still remembers the setting.
    expect(profiles.isGroupAssistant('g1')).toBe(true)
  })

  test('belong to a person, an account, an assistant or the chat with oneself', () => {
    const accounts = KWIMCache.getPubAccountManager()
    accounts.updateCache({ id: 'news' })
    KWIMCache.getAssistantManager().updateCache({ id: 'ai', isDigitalAiAssistant: true })
    const stick = (id: string, type: 'chat' | 'pubaccount' | 'digitalAiAssistantDigest') =>
      profiles.setStickCache({ id, type, isStick: true })
    expect(stick('news', 'pubaccount')).toBe(accounts.get('news'))
    expect(stick('1001', 'chat')).toMatchObject({ name: '文件传输助手', stick: true })
    expect(stick('ai', 'digitalAiAssistantDigest')).toMatchObject({ type: 'digitalAiAssistant', stick: true })
    // An unknown account gives no peer and isn't created by the setting.
    expect([stick('unknown', 'pubaccount'), accounts.get('unknown')]).toEqual([undefined, undefined])
    profiles.setMuteCache({ id: 'notify_app', type: 'pubaccount', isMute: true })
    expect(KWIMCache.getDigestManager().get('notify_app')).toMatchObject({ mute: true })
  })
})

test('assistants are found by their names, in every language', () => {
  const { cache } = createTestCache()
  const assistants = cache.getAssistantManager()
  cache.initCache()
  cache.updateLanguage({ 文件传输助手: 'File Transfer' } as never)
  const spaceInfo = { spaceId: 's1', tenantId: 't1', spaceName: '空间' }
  const given = { id: 'ai', isDigitalAiAssistant: true, labels: { name: '客服' }, avatar: 'a.png', spaceInfo }
  const assistant = assistants.updateCache({ ...given, name: '小美', defaultName: '默认' })!
  // Without the flag the id is still known as a digital assistant. The name and its spellings
  // change, while photo, label and space stay.
  assistants.updateCache({ id: 'ai', name: '小丽' })
  expect(assistant).toMatchObject({
    name: '小丽',
    initial: 'xl',
    photo: 'a.png',
    labelName: '客服',
    spaceInfo,
  })
  const found = (keyword: string) => assistants.queryAssistants(keyword).map(({ id }) => id)
  // 'wjcs' are the initials of the Chinese name, which still work beside the translated 'File'.
  // 'xiaoli' matches the full spelling of the new name; the old name 小美 finds nothing, but the
  // default name does.
  expect(['wjcs', 'File', 'xiaoli', '客服', '默认', '小美', ''].map(found)).toEqual([
    ['1001'],
    ['1001'],
    ['ai'],
    ['ai'],
    ['ai'],
    [],
    [],
  ])
})

test('only known devices have names', () => {
  const { cache } = createTestCache({ surroundings: { pictures: { device: 'd.png' } } })
  const devices = cache.getDevicerManager()
  expect(devices.updateCache({ id: 'web' })).toMatchObject({ name: 'WEB', photo: 'd.png' })
  // The id is looked up in capitals among the configured devices. One that isn't there still gets
  // an entry, just without a name.
  expect(devices.updateCache({ id: 'watch' })).toMatchObject({ name: undefined })
})
