/*
 * Checks the roster operations and hooks against a played connection and a recording HTTP service.
 * All tests share one signed-in client and one set of mocked hooks, whose calls add up over the
 * file, so a test that provokes a hook affects the exact call lists expected elsewhere. Packets
 * are taken and answered by hand, and time moves only when a test advances the clock or replaces
 * its `after`.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { OPCODE } from '../opcode'
import { type OperationName, type ServiceClient, startServiceClient } from '../testing/serviceClient'

const hooks = {
  onPresence: vi.fn(),
  onSubscribe: vi.fn(),
  onRosterUpdated: vi.fn(),
  onRosterFavorited: vi.fn(),
}
let client: ServiceClient
// `void` keeps the client from becoming the return value of the setup.
beforeAll(async () => void (client = await startServiceClient(hooks)))
afterAll(() => client.service.stop())
// Empties the record, so that each test sees its own requests only. It throws if a request came
// without the IM token.
beforeEach(() => client.takeRequests())

/**
 * Hooks and results show this address in full, while packets taken from the client show it
 * shortened to "2@user".
 */
const jid = '2.zeq.drumlet@im.test'
const from = '1001@user/pc-v2.8'

test('sends what contacts and presences need', () => {
  const { chat } = client
  // Each row holds a call, the code of the packet it must send, and the content without its random
  // id.
  const calls: [() => void, number, object][] = [
    [() => chat.setPresence(), 12289, {}],
    [() => chat.setPresence({ show: 'Away', status: '' }), 12289, { show: 'Away', status: '' }],
    [() => chat.setPresence({ show: 'busy' }), 12289, {}],
    [() => chat.addRosterItem('2'), 12289, { type: 'subscribe', to: '2@user' }],
    [
      () => chat.addRosterItem('2', '小王'),
      12289,
      { type: 'subscribe', to: '2@user', attributes: { rosterRemark: '小王' } },
    ],
    [() => chat.approveSubscribe('2'), 12289, { type: 'subscribed', to: '2@user' }],
    [() => chat.favoriteRoster('2'), 12289, { type: 'collect', to: '2@user' }],
    [
      () => chat.favoriteRoster('2', 'remove'),
      9505,
      { favoritedRosterItem: { jid: '2@user', subscription: 'remove' }, from },
    ],
    [
      () => chat.updateFavoriteRoster('2', 'N'),
      9505,
      { favoritedRosterItem: { jid: '2@user', name: 'N', subscription: 'favorite' }, from },
    ],
  ]
  for (const [call, opcode, content] of calls) {
    call()
    // The list has exactly one entry, so a call that sends a second packet fails here too.
    expect(client.takePackets()).toEqual([[opcode, content]])
  }
  // A blank id counts as empty, just like "".
  chat.addRosterItem(' ')
  // An unusable id must end without a callback, hence the `error` that fails the test.
  chat.updateRosterItem({ roster: { id: '' }, error: () => expect.unreachable() })
  expect(client.takePackets()).toEqual([])
})

test('changes contacts, and tells of a refusal', async () => {
  const roster = { id: '2', name: 'N', groups: ['', '同事'] }
  // Not awaited yet, because the promise settles only after the packet is answered below. The
  // packet has to be taken first: `takePackets` remembers the id that `answerPacket` puts into the
  // reply.
  const changed = client.call('updateRosterItem', { roster })
  expect(client.takePackets()).toEqual([[9504, { item: { jid: '2@user', name: 'N', groups: ['同事'] } }]])
  // A reply without a code is a success, since Number(undefined) is NaN and NaN >= 400 is false.
  client.answerPacket(9504, { to: jid })
  expect(await changed).toMatchObject(['success', { to: '2' }])

  const removed = client.call('deleteRosterItem', { id: '2' })
  const item = { jid: '2@user', subscription: 'remove' }
  expect(client.takePackets()).toEqual([[9504, { type: 'set', ns: 'jabber:iq:roster', item }]])
  client.answerPacket(9504, {})
  expect(await removed).toEqual(['success', '2'])

  const refused = client.call('updateRosterItem', { roster })
  // Called only for the id it remembers. Without it the answer would carry the id of the packet
  // before.
  client.takePackets()
  // 400 is the lowest code that counts as a refusal, and `error` receives the reply itself.
  client.answerPacket(9504, { code: 400 })
  expect(await refused).toMatchObject(['error', { code: 400 }])
})

test('tells what others do', () => {
  const presence = (packet: object) => client.server.link.deliver(OPCODE.PRESENCE.RECV, packet)
  presence({ from: `${jid}/pc`, type: 'subscribe', attributes: { rosterRemark: '我是王五' } })
  // With neither type nor status this is reported as "chat" in both fields.
  presence({ from: `${jid}/pc` })
  presence({ from: `${jid}/pc`, show: 'away', status: '开会' })
  presence({ from: `${jid}/pc`, type: 'unavailable', show: 'chat', status: 'x' })
  // One call in all: the three presences after the first must not reach this hook.
  expect(hooks.onSubscribe.mock.calls).toEqual([[{ from: '2', type: 'subscribe', rosterRemark: '我是王五' }]])
  const device = { from: '2', resource: 'pc' }
  expect(hooks.onPresence.mock.calls).toEqual([
    [{ ...device, show: 'chat', status: 'chat' }],
    [{ ...device, show: 'away', status: '开会' }],
    [{ ...device, type: 'unavailable', show: 'unavailable', status: 'unavailable' }],
  ])
  // Has no item, so the single call expected below stems from the next packet.
  client.server.link.deliver(9504, {})
  client.server.link.deliver(9504, { item: { jid, name: 'N' } })
  expect(hooks.onRosterUpdated.mock.calls).toEqual([[{ jid, name: 'N', id: '2' }]])
  client.server.link.deliver(9505, { to: jid, favoritedRosterItem: { jid, subscription: 'none' } })
  expect(hooks.onRosterFavorited.mock.calls).toEqual([
    [{ to: '2', favoritedRosterItem: { jid, id: '2', subscription: 'none' } }],
  ])
})

test.each<[OperationName, object, string, unknown]>([
  [
    'getRostersPresence',
    { username: ['2'] },
    'POST ~/presence/detail?username=["2"]&token',
    { items: [{ jid }] },
  ],
  ['getFavoriteRosterList', {}, 'GET ~/favoritedRosters?token', [{ jid, id: '2' }]],
])('%s asks the service', async (name, options, request, result) => {
  // One answer serves both rows: the presence operation hands the body on as it is, the starred
  // list unwraps `items` and adds ids.
  client.service.answer = () => ({ body: { items: [{ jid }] } })
  expect(await client.call(name, options)).toEqual(['success', result])
  expect(client.takeRequests()).toEqual([request])
})

test('reads the roster page by page, and leaves out a page that cannot be had', async () => {
  // Page 1 is full with 500 entries, page 2 is an object instead of a list and is refused on every
  // try, and page 3 has 7 entries, fewer than a full page, which ends the reading.
  client.service.answer = ({ query }) => {
    if (query.page === '2') return { body: { list: [] } }
    return { body: Array(query.page === '3' ? 7 : 500).fill({ jid }) }
  }
  const pauses: number[] = []
  // Runs each retry at once and notes how long it would have waited.
  const clock = vi.spyOn(client.clock, 'after').mockImplementation((pause, run) => {
    pauses.push(pause)
    run()
    return () => {}
  })
  const [, entries] = await client.call('getRosterItems')
  clock.mockRestore()
  // The pause is 1000 times the number of the try. The third failure is the last and waits for
  // nothing.
  expect(pauses).toEqual([1000, 2000])
  // 500 from page 1 and 7 from page 3.
  expect(entries).toHaveLength(507)
  expect(entries).toMatchObject({ 506: { id: '2' } })
  expect(client.takeRequests()).toEqual(
    [1, 2, 2, 2, 3].map(page => `GET ~/roster/page?page=${page}&size=500`),
  )
})

test('takes nobody for a user without contacts while the service is away', async () => {
  client.service.answer = () => ({ status: 503 })
  const clock = vi.spyOn(client.clock, 'after').mockImplementation((_pause, run) => (run(), () => {}))
  expect(await client.call('getRosterItems')).toEqual(['error', 'no contacts could be had'])
  // two pages, three times each, and not all ten of them
  expect(client.takeRequests()).toHaveLength(6)
  // An empty first page is an answer, not a failure: it is shorter than 500 and ends the loop with
  // no page missing.
  client.service.answer = () => ({ body: [] })
  expect(await client.call('getRosterItems')).toEqual(['success', []])
  clock.mockRestore()
  client.takeRequests()
})

test('fetches profiles together', async () => {
  // Knows everybody but "7", to show what becomes of a user without a profile.
  client.service.answer = ({ body }) => {
    const { userids } = body as { userids: string[] }
    const known = userids.filter(id => id !== '7')
    return { body: { list: known.map(id => ({ username: `${id}.zeq.drumlet`, name: `N${id}` })) } }
  }
  const cards = Array.from({ length: 250 }, (_, index) =>
    client.call('getBatchVCards', { id: String(index) }),
  )
  // "249" is still waiting in the queue, so asking again is turned down at once, with no reason
  // given.
  expect(await client.call('getBatchVCards', { id: '249' })).toEqual(['error'])
  // One millisecond short of the pause of 1000. The first 200 lookups were sent without waiting
  // for it, because they filled a batch.
  client.clock.advance(999)
  expect(await cards[0]).toEqual(['success', { id: '0', username: '0.zeq.drumlet', name: 'N0' }])
  // A profile the service does not know is a success with nothing in it.
  expect(await cards[7]).toEqual(['success', undefined])
  expect(client.service.requests).toHaveLength(1)
  // Completes the pause, which sends the remaining 50.
  client.clock.advance(1)
  expect(await cards[249]).toMatchObject(['success', { id: '249' }])
  expect(client.service.requests.map(({ body }) => (body as { userids: string[] }).userids.length)).toEqual([
    200, 50,
  ])

  // A callback that fails costs the others nothing, and a failure reaches everybody.
  client.service.answer = () => ({ status: 502 })
  // Throws from inside an `error` callback; the lookup of "2" in the same batch must still hear of
  // the failure.
  const broken = vi.fn(() => {
    throw new Error('broken')
  })
  client.chat.getBatchVCards({ id: '1', error: broken })
  const other = client.call('getBatchVCards', { id: '2' })
  client.clock.advance(1000)
  expect(await other).toEqual(['error', '服务未即时响应(502)'])
  expect(broken).toHaveBeenCalledOnce()
  // The exception of the callback ends up in the log instead of reaching the queue.
  expect(client.lines).toContainEqual({ level: 'error', message: 'ErrorHandleBatchVCardsError.' })
})

test('a profile that could not be had comes once the service answers', async () => {
  const names = (ids: string[]) => ids.map(id => ({ username: `${id}.zeq.drumlet`, name: `N${id}` }))
  client.service.answer = () => ({ status: 503 })
  const [success, error] = [vi.fn(), vi.fn()]
  client.chat.getBatchVCards({ id: '8', success, error })
  client.clock.advance(1000)
  // `error` is heard at the first failure, although the lookup stays in line for another try.
  await vi.waitFor(() => expect(error).toHaveBeenCalled())
  client.service.answer = ({ body }) => ({ body: { list: names((body as { userids: string[] }).userids) } })
  // Long enough for the next try, which now finds the service answering.
  client.clock.advance(60_000)
  await vi.waitFor(() => expect(success).toHaveBeenCalledOnce())
  expect(success.mock.lastCall).toMatchObject([{ id: '8', name: 'N8' }])
  // Empties the recorder's own array, so that only later requests count.
  client.service.requests.length = 0
  // Ten more minutes bring no request: a lookup that was answered is not asked again.
  client.clock.advance(600_000)
  expect(client.service.requests).toEqual([])
})
