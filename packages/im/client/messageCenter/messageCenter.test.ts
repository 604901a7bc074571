import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { apiDomains } from '#http/domains'
import { type OperationName, type ServiceClient, startServiceClient } from '../testing/serviceClient'
import type { ParsedMessage, WireMessage } from '../types'

let client: ServiceClient
beforeAll(async () => {
  client = await startServiceClient()
  const multidataUrl = { home: `${client.service.url}/home`, branch: `${client.service.url}/branch` }
  apiDomains.multidata = { multidataCode: ['ombra-apcom-messagecenter', 'sorrel-ec-base'], multidataUrl }
})
afterAll(async () => {
  apiDomains.multidata = undefined
  await client.service.stop()
})
beforeEach(() => {
  client.takeRequests()
  client.service.answer = () => ({ body: {} })
})

/** Where the services of the message centre begin, in the data centre of the signed-in tenant. */
const places = [
  ['/home/ombra-apcom-messagecenter/work-notify-support/rest/v1/notify/', 'notify/'],
  ['/home/ombra-apcom-messagecenter/work-notify-support/rest/v1/event/', 'event/'],
  ['/home/ombra-apcom-messagecenter/message-template/rest/v1/', 'template/'],
  ['/home/ombra-apcom-messagecenter/todocenter/rest/user/todo/', 'todo/'],
  ['/home/ombra-apcom-messagecenter/todocenter/rest/v2/', 'v2/'],
  ['/home/ombra-apcom-messagecenter/todocenter/user/todo/', 'user/'],
] as const
const takeRequests = () =>
  client.takeRequests().map(line => places.reduce((short, [long, name]) => short.replace(long, name), line))

const user = { accessToken: 'A', sessionId: 'S' }
const todo = { qz_id: 'q', appId: 'a/b', businessKey: 'k', tenantId: 'home' }
const as = 'accessToken=A'
const im = 'token&userId=1001'
const page = 'withUnreadCount=true&offset=0&limit=0'
const items = 'memberId=1001&beforeTs=&limit=10&skip=0&accessToken=access-token'

test.each<[OperationName, object, string]>([
  ['getNotifyUnread', user, `GET notify/status/unread?${as}`],
  ['getNotifyUnread', { sessionId: 'S', alarm: true }, 'GET notify/alarm/status/unread?sessionId=S'],
  ['getNotifyHistoryByVersion', { endVersion: 9 }, `GET notify/status/history/version/0/9?${im}&${page}`],
  ['getNotifyHistoryByTs', { status: 'unread' }, `GET notify/status/web/1001/unread/before/0?${im}&${page}`],
  ['getNotifyHistoryByTs', { ts: 5 }, `GET notify/status/web/1001/read/before/5?${im}&${page}`],
  ['getNotifyHistoryRecently', {}, `GET notify/status/history/timestamp/recently?${im}&${page}`],
  ['getMessageTemplate', { ts: 0 }, `GET template/template/mirrel/incremental/-1?${im}`],
  ['getNotifyTemplate', { ts: 5, ...user }, `GET template/tab/incremental/5?${as}`],
  ['getTodoTypeTemplate', user, `GET todo/types/i18n?${as}`],
  ['getTodoDigest', {}, `GET v2/client/items/1001/digest?${im}`],
  ['getHistoryTodo', { beforeTs: 5 }, `GET user/items?${im}&beforeTs=5&todoState=&pageSize=10`],
  ['getHistoryTodo2', {}, `GET v2/client/web/items/list/done?${items}`],
  ['getHistoryTodo2', { status: 'todo', type: 'T' }, `GET v2/client/web/items/list/todo?${items}&typeName=T`],
  ['sendToDoReceipts', {}, `POST user/read/latest?${im} {"latestReadTs":0}`],
  ['sendToDoReadedReceipts', todo, `POST v2/client/items/q/a%2Fb/1001/k/read?${im}&tenantId=home`],
  ['ignoreAllTodoMessage', user, `POST todo/item/mackAsIgnored?${as}`],
])('%s with %j', async (name, options, request) => {
  const [callback] = await client.call(name, options)
  expect([callback, ...takeRequests()]).toEqual(['success', request])
})

test('asks for everything new with one record', async () => {
  await client.call('getAllNotifyHistoryRecently', { accessToken: 'A', notifyTs: 7 })
  const [request = ''] = takeRequests()
  expect(request).toMatch(/^POST event\/send\?accessToken=A /)
  expect(JSON.parse(request.slice(request.indexOf('{')))).toEqual({
    accessToken: 'A',
    notifyTs: 7,
    action: 'startup',
    memberId: '1001',
    business_sync: { todo_center: { ts: 0 }, work_notify: { his: 7, ts: 7 }, alarm_notify: { his: -1 } },
  })
})

test('marks notifications as read or unread, all or some', async () => {
  for (const options of [
    { notifyIds: [] },
    { notifyIds: ['1', '2'] },
    { notifyIds: '1', status: 'unread' },
  ]) {
    await client.call('notifyBatchStatus', { accessToken: 'A', ...options })
  }
  const forms = client.service.requests.map(({ body }) =>
    /name="(\w+)"\s+([\w,]+)/.exec(String(body))?.slice(1),
  )
  expect(forms).toEqual([undefined, ['notifyIds', '1,2'], ['notifyIds', '1']])
  expect(takeRequests().map(line => line.split(' ')[1])).toEqual([
    `notify/status/batch/all/read?${as}`,
    `notify/status/read?${as}`,
    `notify/status/unread?${as}`,
  ])
})

test('reads what to-dos there are', async () => {
  expect(await client.call('getTodoDigest')).toEqual(['success', { abstractItem: {} }])
  expect(await client.call('getHistoryTodo')).toEqual(['success', []])
  expect(await client.call('sendToDoReadedReceipts', { ...todo, appId: '' })).toEqual(['error'])
  client.service.answer = () => ({ body: { result: [{ id: 1 }] } })
  expect(await client.call('getHistoryTodo')).toEqual(['success', [{ id: 1 }]])
})

/** A message as its reader gives it, as far as notifications go. */
const parsed = (message: WireMessage, type?: string) =>
  ({ id: message.packetId, type, data: { content: message.content } }) as ParsedMessage

test('turns notifications into the messages that brought them', async () => {
  vi.spyOn(client.chat.managers.message, 'parseMessageBody').mockImplementation(parsed)
  const history = { packetId: 'p1', content: '审批' }
  client.service.answer = () => ({
    body: {
      unread: 3,
      data: [
        { notifyId: 'n1', tenantId: 't', status: 'READ', history },
        { notifyId: 'n2', title: 'T' },
        null,
      ],
    },
  })
  expect(await client.call('getNotifyHistoryRecently')).toMatchObject([
    'success',
    {
      unread: 3,
      list: [
        {
          id: 'p1',
          type: 'pubaccount',
          content: '审批',
          data: { content: '审批' },
          status: 'READ',
          tenant_id: 't',
        },
        { notifyId: 'n2', title: 'T' },
        null,
      ],
    },
  ])
})

test('looks notifications up together, for each source apart', async () => {
  client.service.answer = ({ query }) => ({
    body: { list: query.notifyIds?.split(',').map(notifyId => ({ notifyId, status: 'READ' })) },
  })
  const lookUp = (notifyId: string, from?: string, more?: object) =>
    client.call('getBatchNotifys', { notifyId, from, ...more })
  const many = Array.from({ length: 60 }, (_, index) => lookUp(`n${index}`, '', index === 1 ? user : {}))
  const alarm = lookUp('n1', 'notify_alarm')
  void lookUp('n59').then(() => expect.unreachable())
  client.clock.advance(1000)
  expect(await many[59]).toEqual(['success', { notifyId: 'n59', status: 'READ' }])
  await Promise.all([alarm, ...many])
  const requests = takeRequests().map(line =>
    line.replace(/(n\d+,)+/, ids => `${ids.split(',').length - 1} and `),
  )
  expect(requests.toSorted()).toEqual([
    `GET notify/alarm/status/web/1001/notify?${im}&notifyIds=n1`,
    `GET notify/status/web/1001/notify?${as}&notifyIds=49 and n49`,
    `GET notify/status/web/1001/notify?${im}&notifyIds=9 and n59`,
  ])
  expect(await lookUp('')).toEqual(['error'])
})

test('a lookup that comes while its source is asked gets an answer of its own', async () => {
  client.service.answer = ({ query }) => ({ body: { data: [{ notifyId: query.notifyIds }] } })
  const first = client.call('getBatchNotifys', { notifyId: 'n1' })
  client.clock.advance(1000)
  const late = client.call('getBatchNotifys', { notifyId: 'n2' })
  expect(await first).toEqual(['success', { notifyId: 'n1' }])
  client.clock.advance(1000)
  expect(await late).toEqual(['success', { notifyId: 'n2' }])
})
