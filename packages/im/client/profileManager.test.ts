import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type OperationName, type ServiceClient, startServiceClient } from './testing/serviceClient'

let client: ServiceClient
beforeAll(async () => void (client = await startServiceClient()))
afterAll(() => client.service.stop())
beforeEach(() => {
  client.takeRequests()
  client.service.answer = () => ({ body: {} })
})

const [to, id] = ['7', '7']
const inGroup = { to, type: 'groupchat' }
const group = { bareJID: '7@group' }

test.each<[OperationName, object, [path: string, body: object][], object]>([
  ['mute', { to, type: 'pubaccount' }, [['mute', { bareJID: '7@account' }]], { id, type: 'pubaccount' }],
  ['stick', { to, type: 'chat' }, [['stick', { bareJID: '7@user' }]], { id, type: 'chat' }],
  ['setGroupAssistant', inGroup, [['groupassistant', group]], { id, type: 'groupchat' }],
  ['cancelMute', { to, type: 'chat' }, [['remove/mute', { bareJID: '7@user' }]], { id, type: 'chat' }],
  [
    'cancelMute',
    inGroup,
    [
      ['remove/mute', group],
      ['remove/groupassistant', group],
    ],
    inGroup,
  ],
  ['cancelStick', inGroup, [['remove/stick', group]], { id, type: 'groupchat' }],
  ['cancelGroupAssistant', { to }, [['remove/groupassistant', group]], { id }],
  ['removeGroupAssistant', { id }, [['remove/groupassistant', group]], { id }],
])('%s with %j', async (name, options, requests, result) => {
  expect(await client.call(name, options)).toEqual(['success', result])
  expect(client.takeRequests()).toEqual(
    requests.map(([path, body]) => `POST ~/profile/${path}?token ${JSON.stringify(body)}`),
  )
  expect(await client.call(name)).toEqual(['error'])
})

test('reads the settings of all conversations', async () => {
  client.service.answer = () => ({
    body: {
      muteItems: ['g1.zeq.drumlet@conference.im.test', '2.zeq.drumlet@im.test'],
      stickItems: [],
      userId: '1001.zeq.drumlet@im.test',
      profile: { todoNodisturb: 1 },
    },
  })
  expect(await client.call('getProfile')).toEqual([
    'success',
    {
      muteItems: { g1: { id: 'g1', type: 'groupchat' }, 2: { id: '2', type: 'chat' } },
      stickItems: {},
      userId: '1001',
      profile: { todoNodisturb: 1 },
    },
  ])
  expect(client.takeRequests()).toEqual(['GET ~/profile?token'])
})

test('a group whose sound could not be turned on stays in the assistant', async () => {
  client.service.answer = () => ({ status: 500 })
  expect(await client.call('cancelMute', inGroup)).toEqual(['error', '服务异常(500)'])
  expect(client.takeRequests()).toHaveLength(1)
})
