/*
 * Checks the requests that the message operations make and the outcomes that their callers get,
 * against a service started for the tests. Tables pair an operation and its options with the one
 * request expected, or with none where something needed is missing. The last test changes the
 * service's answer step by step and looks at how results and failures are handed over. All tests
 * share one client, so its answer and its recorded requests are reset before each of them.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { isRefused } from '#http/serviceError'
import { type OperationName, type ServiceClient, startServiceClient } from '../testing/serviceClient'

/**
 * Started once for all tests, and stopped after the last one.
 */
let client: ServiceClient
beforeAll(async () => {
  client = await startServiceClient()
})
afterAll(() => client.service.stop())
beforeEach(() => {
  // An empty record with no error status is enough for the operations in the first table to
  // succeed; tests that need more replace the answer themselves.
  client.service.answer = () => ({ body: {} })
  // Taking the requests empties the record, so that whatever an earlier test left does not count
  // in the next.
  client.takeRequests()
})

/**
 * A full address. Operations that name a chat by chatId shorten it on the wire: this one becomes
 * 2003@user, and the group below becomes g1@group.
 */
const person = '2003.zeq.drumlet@im.test'
const group = 'g1.zeq.drumlet@conference.im.test'
/**
 * Complete but for its type, which the rows add, since the type decides between the userPacket and
 * the mucPacket path.
 */
const failed = {
  id: 'm1',
  from: '1001',
  to: '2003',
  content: '{}',
  contentType: 2,
  dateline: 1,
  deviceType: 'pc-v2.8',
}
/**
 * The ids in dingUserIds go out for a group only; the expected body for a person lacks them.
 */
const urgent = { packetId: 'm1', sessionVersion: 7, dingUserIds: ['2003'] }
const later = { token: 'T' }
const live = '/ombra-apcom-messagecenter/message-center-web/client/cardmessage'

// Each row holds the operation, its options and the request as one text: method, path with query,
// then the JSON body if there is one. The order of query parameters and body fields counts,
// because the texts are compared whole. Ids are given short and must come out in the form that the
// path needs, such as g1 as g1.zeq.drumlet, and the slash of m/1 must be escaped as m%2F1 to stay
// within its segment.
test.each<[OperationName, object, string]>([
  [
    'getMessageStatRead',
    { id: 'g1', endVersion: 5 },
    'GET ~/rooms/msgStatRead/g1?startVersion=0&endVersion=5&token',
  ],
  ['getMessageReadMem', { id: 'm1', to: 'g1' }, 'GET ~/rooms/msgStatRead/g1/readMem/m1?token'],
  ['getMessageReplyMem', { packetId: 'm1', mucid: 'g1' }, 'GET ~/rooms/msgStatRead/g1/replyMem/m1?token'],
  [
    'getMessageReplyMemList',
    { mucid: 'g1', endVersion: 5 },
    'GET ~/rooms/msgStatRead/g1/replyBatch?startVersion=0&endVersion=5&token',
  ],
  [
    'getNormalMessageReadMem',
    { to: 'g1', packetId: 'm1', sessionVersion: 7 },
    'POST ~/rooms/msgStatRead/g1.zeq.drumlet/nonAt/readMem {"packetId":"m1","sessionVersion":7}',
  ],
  [
    'getGroupMsgVisibles',
    { list: [{ chatId: group }] },
    'POST ~/msghistory/visibles/groupchat {"list":[{"chatId":"g1@group"}]}',
  ],
  [
    'revokeMessage',
    { id: 'm/1', to: 'g1', type: 'groupchat' },
    'POST /revokeservice/groupmessage/m%2F1?userid=1001.zeq.drumlet&mucid=g1.zeq.drumlet&token',
  ],
  [
    'revokeMessage',
    { id: 'm1', to: 'p1', type: 'pubaccount' },
    'POST /revokeservice/personalmessage/m1?fromuserid=1001.zeq.drumlet&touserid=p1.zeq.drumlet&token',
  ],
  [
    'revokeMessageByOther',
    { id: 'm1', to: 'g1', sender: '2003' },
    'POST /revokeservice/1001/groupmessage/m1?sender=2003.zeq.drumlet&mucid=g1.zeq.drumlet&token',
  ],
  [
    'removeMessage',
    { chatId: person, packetIds: [{ packetId: 'm1', version: 7 }] },
    'POST ~/remove/userChat/message?token {"chatId":"2003@user","packetIds":[{"packetId":"m1","version":7}]}',
  ],
  [
    'urgentMessage',
    { ...urgent, chatId: person, type: 'chat' },
    'POST ~/ding/userChat/message {"chatId":"2003@user","packetId":"m1","sessionVersion":7}',
  ],
  [
    'urgentMessage',
    { ...urgent, chatId: group, type: 'groupchat' },
    'POST ~/ding/mucChat/message {"chatId":"g1@group","packetId":"m1","sessionVersion":7,"dingUserIds":["2003"]}',
  ],
  [
    'markUrgentMessageRead',
    { chatId: person, dingPackets: ['m1'] },
    'POST ~/read/ding/message {"chatId":"2003@user","dingPackets":["m1"]}',
  ],
  [
    'getUrgentMessageReadState',
    { dingPackets: ['m1'] },
    'POST ~/ding/messages/read/member {"dingPackets":["m1"]}',
  ],
  [
    'sendOnlineDeliverPacketByHttp',
    { userIds: ['2003'], category: 'x', attributes: {} },
    'POST ~/onlineDeliverPacket {"userIds":["2003"],"category":"x","attributes":{}}',
  ],
  [
    'reSendMessage',
    { ...failed, type: 'chat' },
    `POST ~/temp/send/userPacket ${JSON.stringify({ ...failed, type: 'chat' })}`,
  ],
  [
    'reSendMessage',
    { ...failed, type: 'groupchat' },
    `POST ~/temp/send/mucPacket ${JSON.stringify({ ...failed, type: 'groupchat' })}`,
  ],
  [
    'processLiveCard',
    { id: 'c1', buttonId: 'b1', content: 'x' },
    `POST ${live}/process?userId=1001 {"id":"c1","buttonId":"b1","content":"x"}`,
  ],
  [
    'getFileDigest',
    { fids: ['f1'], ytenantId: 'home' },
    'POST //sorrel-ec-file/rest/v3/pc/file/summary/query {"fidList":["f1"]}',
  ],
  ['getLaterMessageIds', later, 'GET /sorrel-ec-link/postMessage/pc/getAllIdList?accessToken=T'],
  [
    'addLaterMessage',
    { ...later, data: { messageId: 'm1' } },
    'POST /sorrel-ec-link/postMessage/pc/add?accessToken=T {"messageId":"m1"}',
  ],
  ['finishLaterMessage', { ...later, id: 3 }, 'POST /sorrel-ec-link/postMessage/pc/edit/3?accessToken=T'],
  [
    'getLaterMessageList',
    later,
    'GET /sorrel-ec-link/postMessage/pc/getList?pageNum=1&pageSize=10&status=0&accessToken=T',
  ],
  ['getLaterCount', later, 'GET /sorrel-ec-link/postMessage/pc/count?accessToken=T'],
  ['handleAllLaterMessage', later, 'POST /sorrel-ec-link/postMessage/pc/handleAll?accessToken=T'],
])('%s asks the service', async (name, options, request) => {
  // The first element tells which way the call ended; what follows is the value handed over.
  expect((await client.call(name, options))[0]).toBe('success')
  expect(client.takeRequests()).toEqual([request])
})

// The first three rows fail on the version window: it is empty from 5 to 5, starts below 0, or
// ends in a text. The others lack a field or have it empty.
test.each<[OperationName, object]>([
  ['getMessageStatRead', { id: 'g1', startVersion: 5, endVersion: 5 }],
  ['getMessageStatRead', { id: 'g1', startVersion: -1, endVersion: 5 }],
  ['getMessageStatRead', { id: 'g1', endVersion: '5' }],
  ['getMessageReadMem', { id: 'm1' }],
  ['getMessageReplyMem', { packetId: 'm1' }],
  ['revokeMessage', { id: 'm1' }],
  ['revokeMessageByOther', { id: 'm1', to: 'g1' }],
  ['reSendMessage', { ...failed, from: '' }],
  ['getLaterCount', {}],
  ['addLaterMessage', { data: {} }],
])('%s without what it needs asks nothing', async (name, options) => {
  // The error comes without a reason, unlike a failure reported by the service, which carries a
  // second element.
  expect(await client.call(name, options)).toEqual(['error'])
  expect(client.takeRequests()).toEqual([])
})

test('answers name members by their ids, and failures as their callers know them', async () => {
  // One body serves two calls: list and readMem are for the readers, while flag and msg are for
  // the live cards, where flag 1 means failure and msg becomes the reason.
  client.service.answer = () => ({ body: { list: [person], readMem: [person], flag: 1, msg: '没有' } })
  expect(await client.call('getMessageReadMem', { id: 'm1', to: 'g1' })).toMatchObject([
    'success',
    { list: ['2003'], readMem: ['2003'] },
  ])
  expect(await client.call('getMessageLiveCardInfo', { ids: ['c1'] })).toEqual(['error', '没有'])
  client.service.answer = () => ({
    body: { flag: 0, result: [{ id: 'c1' }], list: [{ packetId: 'm1', readCount: 2 }] },
  })
  // With flag 0 the same operation succeeds and hands over result alone, without the record around
  // it.
  expect(await client.call('getMessageLiveCardInfo', { ids: ['c1'] })).toEqual(['success', [{ id: 'c1' }]])
  expect(await client.call('getMessageStatRead', { id: 'g1', endVersion: 5 })).toEqual([
    'success',
    [{ id: 'm1', readCount: 2 }],
  ])
  client.service.answer = () => ({ status: 500 })
  expect(await client.call('removeMessage', {})).toEqual(['error', '服务异常(500)'])
  // The same status reaches callers in two forms: removeMessage gives a readable text,
  // urgentMessage the error itself with its code. Callers depend on the difference.
  expect(await client.call('urgentMessage', urgent)).toEqual([
    'error',
    expect.objectContaining({ code: 500 }),
  ])
  // what is asked for by itself ends with a refusal
  client.service.answer = () => ({ status: 403 })
  for (const [name, options] of [
    ['getLaterMessageIds', later],
    ['getLaterCount', later],
    ['getMessageLiveCardInfo', { ids: ['c1'] }],
    ['getMessageByIdsFromServer', { packetIds: ['m1'] }],
  ] as const) {
    // The reason must still be one that isRefused recognises, so a ready-made text would not do
    // here.
    const [, reason] = await client.call(name, options)
    expect(isRefused(reason)).toBe(true)
  }
})
