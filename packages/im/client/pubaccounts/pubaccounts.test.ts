import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { type OperationName, type ServiceClient, startServiceClient } from '../testing/serviceClient'

const onPubaccountUpdate = vi.fn()
let client: ServiceClient
beforeAll(async () => void (client = await startServiceClient({ onPubaccountUpdate })))
afterAll(() => client.service.stop())
beforeEach(() => {
  client.takeRequests()
  client.service.answer = ({ body }) => {
    const { bareJIDs = [] } = body as { bareJIDs?: string[] }
    return { body: { list: bareJIDs.filter(id => id !== 'gone').map(id => ({ jid: jidOf(id) })) } }
  }
})

const jidOf = (id: string) => `${id}.zeq.drumlet@pubaccount.im.test`
const jid = jidOf('a1')
const me = '1001.zeq.drumlet@im.test/pc'
const search = { start: 0, size: 20, fields: ['Accountname', 'Name'], search: 'A' }
const list = { type: 'get', ns: 'jabber:iq:pubaccount', to: 'pubaccount.im.test' }
const found = { total: 2, items: [{ id: 'a1', name: 'a1' }, { name: '公告' }] }

test.each<[OperationName, object, number, object, number, unknown]>([
  [
    'addPubaccount',
    { id: 'a1' },
    12289,
    { type: 'subscribe', to: 'a1@account' },
    12289,
    { from: 'a1', to: '1001' },
  ],
  ['removePubaccount', { id: 'a1' }, 12289, { type: 'unsubscribe', to: 'a1@account' }, 12289, { to: '1001' }],
  ['queryPubaccount', { keyword: 'A' }, 8528, search, 8529, found],
  ['getPubAccount', {}, 8784, list, 8785, expect.stringContaining('"id":"a1"')],
])('%s sends its packet and reads the reply', async (name, options, opcode, content, reply, result) => {
  const outcome = client.call(name, options)
  expect(client.takePackets()).toEqual([[opcode, content]])
  const to = name === 'removePubaccount' ? '' : me
  client.answerPacket(reply, { from: jid, to, total: 2, items: [{ jid }, { jid, name: '公告' }] })
  expect(await outcome).toMatchObject(['success', result])
})

test('tells of the accounts that the service pushes', () => {
  client.server.link.deliver(8785, { items: [] })
  client.server.link.deliver(8785, { items: [{ jid }] })
  expect(onPubaccountUpdate.mock.calls).toEqual([[[{ jid, id: 'a1' }]]])
})

test('fetches accounts', async () => {
  const account = { jid, id: 'a1' }
  expect(await client.call('getPubAccounts', { ids: ['a1', 'gone'] })).toEqual([
    'success',
    [account],
    { a1: account },
  ])
  expect(await client.call('getPubAccounts', {})).toEqual(['error'])
  client.service.answer = () => ({ body: { data: { jid } } })
  expect(await client.call('getPubAccountInfo', { id: 'a1' })).toEqual(['success', account])
  client.service.answer = () => ({ body: {} })
  const callbacks = { success: vi.fn(), error: vi.fn() }
  client.chat.getPubAccountInfo({ id: 'gone', ...callbacks })
  await vi.waitFor(() => expect(client.service.requests).toHaveLength(3))
  expect(client.takeRequests()).toEqual([
    'POST /pubaccount/1001/items/new {"bareJIDs":["a1","gone"]}',
    'POST /a1/1001/pubaccount/info {"token":"im-token"}',
    'POST /gone/1001/pubaccount/info {"token":"im-token"}',
  ])
  expect([callbacks.success, callbacks.error].flatMap(({ mock }) => mock.calls)).toEqual([])
})

test('looks accounts up together, and asks again for what failed', async () => {
  const sizes = () =>
    client.service.requests.splice(0).map(({ body }) => (body as { bareJIDs: string[] }).bareJIDs.length)
  const many = Array.from({ length: 250 }, (_, index) => client.call('getBatchPubInfos', { id: `b${index}` }))
  expect(await client.call('getBatchPubInfos', { id: 'b249' })).toEqual(['error'])
  client.clock.advance(400)
  expect(await many[249]).toEqual(['success', { id: 'b249', jid: jidOf('b249') }])
  await Promise.all(many)
  expect(sizes().toSorted()).toEqual([200, 50])

  client.service.answer = () => ({ status: 503 })
  const [success, error] = [vi.fn(), vi.fn()]
  client.chat.getBatchPubInfos({ id: 'a1', success, error })
  client.clock.advance(400)
  await vi.waitFor(() => expect(error).toHaveBeenCalledWith('服务不可用(503)'))
  client.clock.advance(500)
  await vi.waitFor(() => expect(error).toHaveBeenCalledTimes(2))
  expect(sizes()).toEqual([1, 1])

  client.service.answer = () => ({ body: { list: [{ jid }] } })
  client.chat.getBatchInfosWhileOnline()
  await vi.waitFor(() => expect(success).toHaveBeenCalledWith({ jid, id: 'a1' }))
  client.chat.getBatchInfosWhileOnline()
  expect(sizes()).toEqual([1])
  expect(client.lines.at(-1)).toMatchObject({ message: '重连后获取订阅号信息', extra: { length: 0 } })
})
