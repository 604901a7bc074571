import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { type OperationName, type ServiceClient, startServiceClient } from '../testing/serviceClient'

let client: ServiceClient
beforeAll(async () => void (client = await startServiceClient()))
afterAll(() => client.service.stop())
beforeEach(() => {
  client.service.answer = () => ({ body: { done: true } })
  client.takeRequests()
})

const address = (id: string) => `${id}.zeq.drumlet@conference.im.test`
const person = (id: string) => `${id}.zeq.drumlet@im.test/pc`
const [to, mucid] = ['g1', 'g/1']
const body = { type: 'addBlackList', usernames: ['2'] }

test.each<[OperationName, object, string]>([
  ['getChatGroupInfo', { id: to }, 'GET ~/room/info?membersLimit=20&mucId=g1@group&token'],
  ['getQRCodeCode', { mucid, userid: '7' }, 'GET /qrcode/group?userid=7&mucid=g/1&token'],
  ['modifyGroupNickName', { to, nickName: 'N' }, 'POST ~/room/g1/nickname?token {"nickname":"N"}'],
  ['modifyGroupNickName', { to, isOwner: true }, 'POST ~/room/g1/owner/nickname?token {"nickname":""}'],
  ['assignmentAdministrator', { to }, 'POST ~/rooms/g1/administrator/assignment?token {"adminIds":[]}'],
  ['cancelAdministrator', { to }, 'POST ~/rooms/g1/administrator/cancel?token {"adminIds":[]}'],
  ['setGroupAnnouncement', { to, content: 'C' }, 'POST ~/rooms/g1@group/announcement?token {"content":"C"}'],
  [
    'topPublishAnnounce',
    { to },
    'POST ~/rooms/g1@group/topPublishAnnounce?token {"content":"","showTop":false}',
  ],
  ['topAnnounce', { to }, 'POST ~/rooms/g1@group/topAnnounce?token'],
  ['cancelTopAnnounce', { to }, 'POST ~/remove/rooms/g1@group/cancel/cancelTopAnnounce?token'],
  ['queryAnnouncePage', { to, page: 2 }, 'GET ~/rooms/g1@group/queryAnnouncePage?start=2&size=20&token'],
  ['delAnnounce', { to, announceId: 'a' }, 'POST ~/rooms/g1@group/delAnnounce?token {"announceId":"a"}'],
  [
    'addAnnounce',
    { to },
    'POST ~/rooms/g1@group/addAnnounce?token {"content":"","showTop":false,"atAllUser":true}',
  ],
  [
    'updAnnounce',
    { to },
    'POST ~/rooms/g1@group/updAnnounce?token {"content":"","showTop":false,"announceId":""}',
  ],
  ['setGroupSafeModel', { mucid }, 'POST ~/rooms/g%2F1/safeModel'],
  ['cancleGroupSafeModel', { mucid }, 'POST ~/remove/rooms/g%2F1/safeModel'],
  ['setGroupMemAtAll', { mucid }, 'POST ~/mucmemberatall/g%2F1'],
  ['cancelGroupMemAtAll', { mucid }, 'POST ~/remove/mucmemberatall/g%2F1'],
  ['switchGroupBanned', { mucid, type: 'post' }, 'POST ~/mucbanned/g%2F1'],
  ['switchGroupBanned', { mucid, type: 'delete' }, 'POST ~/remove/mucbanned/g%2F1'],
  ['setGroupIsolateMode', { mucid, private: true }, 'POST /roomsetting/1001/g%2F1/private {"private":true}'],
  ['modifyGroupBlackMems', { mucid, body }, `POST ~/mucbanned/g%2F1/blackList ${JSON.stringify(body)}`],
])('%s with %j', async (name, options, request) => {
  expect(await client.call(name, options)).toEqual(['success', expect.anything()])
  expect(client.takeRequests()).toEqual([request])
})

test('tells what has changed, and why a request failed', async () => {
  expect(await client.call('topPublishAnnounce', { to, content: 'C' })).toEqual([
    'success',
    { id: address('g1'), content: 'C', showTop: false },
  ])
  expect(await client.call('assignmentAdministrator', { to })).toEqual(['success', { id: 'g1' }])
  client.service.answer = () => ({ status: 500 })
  expect(await client.call('topAnnounce', { to })).toEqual(['error', '服务异常(500)'])
  expect(await client.call('setGroupSafeModel', { mucid })).toEqual(['error', '服务异常(500)'])
  expect(await client.call('assignmentAdministrator', { to })).toEqual(['error'])
})

test('sends nothing without a group, and tells only those who were promised an answer', async () => {
  for (const name of ['topAnnounce', 'getChatGroupInfo', 'getQRCodeCode', 'getSharedFiles'] as const) {
    expect(await client.call(name)).toEqual(['error'])
  }
  const [success, error] = [vi.fn(), vi.fn()]
  client.chat.setGroupSafeModel({ mucid: '', success, error })
  client.chat.getGroupMembers({ id: ' ', success, error })
  await new Promise(setImmediate)
  expect([success, error].flatMap(callback => callback.mock.calls)).toEqual([])
  expect(client.takeRequests()).toEqual([])
})

describe('the list of groups', () => {
  test('is complete at once, with ids in place of addresses', async () => {
    const room = {
      jid: address('g1'),
      roomname: 'old',
      naturalLanguageName: '产品组',
      operator: person('2'),
      owners: [person('2')],
      whiteList: { a: person('3') },
      members: [{ jid: person('2') }, { name: 'guest' }],
      superFlag: 1,
    }
    client.service.answer = () => ({
      body: { completed: true, roomItems: [room], roomNames: [address('g1')], leftRooms: null, ts: 5 },
    })
    const [, list] = await client.call('getChatGroups', { startDate: -1 })
    expect(client.takeRequests()).toEqual(['POST ~/room/items/batch?token {"first":true}'])
    expect(list).toEqual({
      completed: true,
      roomNames: ['g1'],
      leftRooms: [],
      ts: 5,
      roomItems: [
        {
          ...room,
          id: 'g1',
          name: '产品组',
          creater: '2',
          owners: ['2'],
          whiteList: { a: '3' },
          members: [{ jid: person('2'), id: '2' }, { name: 'guest' }],
        },
      ],
    })
  })

  test('is fetched in batches where the service only names the groups', async () => {
    const names = Array.from({ length: 450 }, (_, index) => address(`g${index}`))
    client.service.answer = ({ body: asked }) => {
      const { rooms, first } = asked as { rooms: string[]; first?: boolean }
      if (first) return { body: { completed: false, roomNames: names, leftRooms: ['x'], ts: 99 } }
      const roomItems = rooms.map(id => ({ jid: address(id) }))
      return { body: { roomItems, leftRooms: ['y'], ts: rooms.length } }
    }
    const [, list] = await client.call('getChatGroups', { membersLimit: 30 })
    const sizes = client.service.requests
      .slice(1)
      .map(({ body: asked }) => (asked as { rooms: string[] }).rooms.length)
    expect(sizes.toSorted((a, b) => a - b)).toEqual([50, 200, 200])
    expect(client.service.requests[1]?.body).toMatchObject({ membersLimit: 30, rooms: { 0: 'g0' } })
    expect(list).toMatchObject({ leftRooms: [], ts: 200, roomItems: { length: 450 } })

    client.service.answer = ({ body: asked }) =>
      'first' in (asked as object) ? { body: { completed: false, roomNames: names } } : { status: 503 }
    const error = vi.fn()
    client.chat.getChatGroups({ error })
    await vi.waitFor(() => expect(error).toHaveBeenCalledTimes(3))
    expect(error).toHaveBeenCalledWith(expect.objectContaining({ code: 503 }))
  })

  test('tells later only what has changed', async () => {
    client.service.answer = ({ method }) =>
      method === 'GET'
        ? { body: { leftRooms: [address('g1')], otherIncRooms: [address('g2')], ts: 7 } }
        : { body: { roomItems: [{ jid: address('g2') }], leftRooms: [address('g3')], ts: 9 } }
    const [, list] = await client.call('getChatGroups', { startDate: 5 })
    expect(client.takeRequests()).toEqual([
      'GET ~/room/increAndLeave?timestamp=5&membersLimit=20&token',
      'POST ~/room/items/batch?token {"rooms":["g2"],"membersLimit":20}',
    ])
    expect(list).toMatchObject({ roomItems: [{ id: 'g2' }], leftRooms: ['g1', 'g3'], ts: 9 })
  })
})

test.each([
  // members that the service has, the page that fails; pages asked for, members told
  [0, 0, 1, 0],
  [1000, 0, 2, 1000],
  [12_000, 0, 10, 10_000],
  [5000, 3, 3, 2000],
])('of %i members, page %i failing, reads %i pages', async (count, broken, pages, told) => {
  client.service.answer = ({ query }) => {
    const page = Number(query.page)
    const length = Math.min(1000, count - (page - 1) * 1000)
    return page === broken ? { status: 500 } : { body: Array(length).fill({ jid: person('2') }) }
  }
  const [, members] = await client.call('getGroupMembers', { to })
  const requests = client.takeRequests()
  expect(requests[0]).toBe('GET ~/room/members/page?mucId=g1&page=1&size=1000&token')
  expect([requests.length, (members as unknown[]).length]).toEqual([pages, told])
  if (told) expect(members).toMatchObject({ 0: { id: '2' } })
})

test('finds the files that were sent in a conversation', async () => {
  const file = { packetId: 'p1', creator: person('2'), name: 'a.txt' }
  client.service.answer = () => ({
    body: { total: 2, list: [{ ...file, ownerId: `${person('1001')}::${person('2')}` }, file] },
  })
  const [, personal] = await client.call('getSharedFiles', { id: 'a1', type: 'pubaccount', creator: ['2'] })
  const type = 'pubaccount'
  expect(personal).toEqual({
    total: 2,
    list: [
      {
        ...file,
        id: 'p1',
        creator: '2',
        owner: [
          { id: '1001', type },
          { id: '2', type },
        ],
      },
      {
        ...file,
        id: 'p1',
        creator: '2',
        owner: [
          { id: '', type },
          { id: '', type },
        ],
      },
    ],
  })
  client.service.answer = () => ({ body: { list: [{ ...file, ownerId: address('g1') }] } })
  const options = {
    id: 'g1',
    type: 'groupchat',
    fileType: 'image',
    creator: ['2', '3'],
    startDate: 1,
    endDate: 2,
  }
  const [, inGroup] = await client.call('getSharedFiles', options)
  expect(inGroup).toMatchObject({ list: [{ owner: [{ id: 'g1', type: 'groupchat' }] }] })

  const asked = { username: '1001', fileType: 'file', start: 0, size: 20 }
  expect(client.takeRequests()).toEqual([
    `POST /shareattachment/persional/attachment/1001/a1 ${JSON.stringify({ mucName: 'a1', ...asked, creator: '2' })}`,
    `POST /shareattachment/room/attachment/g1/1001 ${JSON.stringify({
      mucName: 'g1',
      ...asked,
      fileType: 'image',
      creators: ['2', '3'],
      startDate: 1,
      endDate: 2,
    })}`,
  ])
})
