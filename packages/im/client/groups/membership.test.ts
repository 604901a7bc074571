import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { OPCODE } from '../opcode'
import { type OperationName, type ServiceClient, startServiceClient } from '../testing/serviceClient'

const hooks = { onGroupUpdate: vi.fn(), onTransferGroupOwner: vi.fn(), onKickedOutGroup: vi.fn() }
let client: ServiceClient
beforeAll(async () => void (client = await startServiceClient(hooks)))
afterAll(() => client.service.stop())

const group = 'g1.zeq.drumlet@conference.im.test'
const person = '2.zeq.drumlet@im.test/pc'
const [to, from, members] = ['g1', '1001@user', ['2']]
const sent = { to: 'g1@group', from }
const record = { id: 'g1', creater: '2' }
const end = { from: 'g1', to: '2' }

test.each<[OperationName, object, number, object, number, object]>([
  // operation, its options, the packet, the reply's code, what `success` gets of it
  ['queryChatGroup', { keyword: 'G' }, 8496, { start: 0, size: 20, search: 'G' }, 8497, { total: 1 }],
  ['joinChatGroup', { id: to }, 13057, { to: 'g1@group/1001.zeq.drumlet' }, 13058, { id: 'g1' }],
  [
    'createChatGroup',
    { name: 'N', members },
    9522,
    { naturalLanguageName: 'N', from, invitees: members },
    9012,
    record,
  ],
  [
    'transferChatGroup',
    { to, newOwner: '2' },
    9529,
    { ...sent, newOwner: '2' },
    9529,
    { members: [{ id: '2' }] },
  ],
  ['dismissChatGroup', { to }, 9528, sent, 9013, end],
  ['inviteGroupMember', { to, members }, 9523, { ...sent, invitees: members }, 9012, record],
  ['modifyChatGroupInfo', { to, name: 'N' }, 9524, { ...sent, naturalLanguageName: 'N' }, 9012, record],
  ['kickGroupMember', { to, member: '2' }, 9525, { ...sent, member: '2' }, 9012, record],
  ['exitChatGroup', { to }, 9526, sent, 9013, end],
  ['collectGroup', { to }, 9527, { ...sent, type: 'add' }, 9527, { from: 'g1', to: '1001' }],
  ['removeCollectGroup', { to }, 9527, { ...sent, type: 'remove' }, 9527, { from: 'g1', to: '1001' }],
])('%s with %j sends its packet and reads the reply', async (name, options, code, content, reply, result) => {
  const outcome = client.call(name, options)
  expect(client.takePackets()).toEqual([[code, content]])
  const answer = { from: group, to: person, operator: person, total: 1, memberItems: [{ jid: person }] }
  client.answerPacket(reply, answer)
  expect(await outcome).toMatchObject(['success', result])
  expect(hooks.onGroupUpdate).not.toHaveBeenCalled()
})

test('a refused change is no success', async () => {
  const calls: string[] = []
  const tell = (name: string) => (value?: unknown) => void calls.push(`${name} ${JSON.stringify(value)}`)
  const callbacks = { complete: tell('complete'), success: tell('success'), error: tell('error') }
  const refuse = (code: number | string) => {
    client.takePackets()
    client.answerPacket(OPCODE.CHATGROUP.RECV, { code, message: 'no' })
    return calls.splice(0)
  }
  client.chat.joinChatGroup({ id: to, ...callbacks })
  expect(refuse('40301')).toEqual(['error {"code":"40301","message":"no"}'])
  client.chat.exitChatGroup({ to, ...callbacks })
  expect(refuse('40301')).toEqual(['complete undefined', expect.stringContaining('error {')])
  client.chat.collectGroup({ to, ...callbacks })
  expect(refuse(403)).toEqual(['complete undefined', expect.stringContaining('"code":403')])
})

test('refuses what it cannot send', async () => {
  const wrong: [OperationName, object][] = [
    ['queryChatGroup', { keyword: ' ' }],
    ['createChatGroup', { members: '2' }],
    ['inviteGroupMember', { to, members: [] }],
    ['transferChatGroup', { newOwner: '2' }],
    ['kickGroupMember', { to }],
  ]
  for (const [name, options] of wrong) expect(await client.call(name, options)).toEqual(['error'])
  const [reason] = (await client.call('exitChatGroup', { to: '@' })).slice(1)
  expect(reason).toContain('start with')
  expect(client.takePackets()).toEqual([])
})

test('tells of changes that others make', () => {
  const { link } = client.server
  link.deliver(OPCODE.ON_GROUP_UPDATE.RECV, {
    type: 'kickmember',
    from: group,
    operhand: [person],
    announcement: 1,
  })
  link.deliver(OPCODE.ON_GROUP_TRANSFER.RECV, { from: group, memberItems: [{ jid: person }] })
  link.deliver(OPCODE.KICKED_GROUP.RECV, { id: 'k1', from: group, to: person })
  expect(hooks.onGroupUpdate.mock.calls).toEqual([
    [expect.objectContaining({ id: 'g1', type: 'kickmember', operhand: ['2'], announcement: null })],
  ])
  expect(hooks.onTransferGroupOwner.mock.calls).toEqual([
    [{ id: 'g1', from: group, members: [{ jid: person, id: '2' }] }],
  ])
  expect(hooks.onKickedOutGroup.mock.calls).toEqual([[{ id: 'k1', from: 'g1', to: '2' }]])
})
