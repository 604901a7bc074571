/*
 * Runs a real service on a clock that the tests move by hand, and talks to it over HTTP as two
 * members do. The first test puts work items straight into the service, then follows them through
 * list, filters, batch approval, the starter's own list and urging. The second stores a setting
 * for one member and reads it back for two. Both share the service and its clock, so what one test
 * stores is still there for the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../service'

const day = Date.parse('2026-12-26T09:00:00')
let service: Service
/**
 * The service reads this variable anew at each call, so raising it lets time pass there without
 * waiting.
 */
let now = day

beforeAll(async () => {
  service = await startService({ now: () => now, conversations: false })
})
afterAll(() => service.stop())

const centre = '/ombra-apcom-messagecenter'

/** A request of a member, as a client sends it, without a signature: these routes ask for none. */
async function ask(member: number, path: string, body?: object) {
  const { accessToken } = service.control.tokens(member)
  const address = `${service.url}${centre}${path}${path.includes('?') ? '&' : '?'}accessToken=${accessToken}`
  // Without a body this stays undefined and fetch sends a GET; an empty object still makes a POST.
  const sent = body && {
    method: 'POST',
    body: JSON.stringify(body),
    headers: { 'content-type': 'application/json' },
  }
  return (await fetch(address, sent)).json() as Promise<{
    flag: number
    result: Record<string, unknown> | unknown[]
    [field: string]: unknown
  }>
}

const todos = (filters: object = {}) =>
  ask(2001, '/client/mobile/todo/items/PC/query', { itemStatus: 'todo', ...filters }).then(({ result }) =>
    (result as { title: string }[]).map(({ title }) => title),
  )

test('what one member starts is the to-do of another, until he decides', async () => {
  const give = (title: string, category: string, more: object = {}) => {
    // Lists are sorted by creation time and then by id, which is random here. A second between
    // items keeps their order certain.
    now += 1000
    return service.control.workItem({ starter: '1001', handler: '2001', category, title, content: '', more })
      .id
  }
  const trip = give('出差', 'travel')
  const bill = give('报销', 'expense', { refusal: '预算已用完' })
  give('合同', 'sales', { tagIds: ['-1'] })

  expect(await todos()).toEqual(['合同', '报销', '出差'])
  // Oldest first gives 出差, 报销, 合同; with two on a page, the second page holds just 合同.
  expect(await todos({ sortType: 'asc', pageSize: 2, pageNo: 2 })).toEqual(['合同'])
  expect(await todos({ catid1st: ['approval'] })).toEqual(['报销', '出差'])
  expect(await todos({ catid2nd: ['travel'] })).toEqual(['出差'])
  expect(await todos({ tagIds: ['-1'] })).toEqual(['合同'])

  // The refusal stored with the second item makes its approval fail, so one batch shows both
  // outcomes.
  const approve = { primaryIds: [trip, bill], callBackExecType: 'agree' }
  const { result } = await ask(2001, '/rest/client/patch/batch/async/approve', approve)
  const { requestId } = result as { requestId: string }
  const outcome = () => ask(2001, `/rest/client/patch/batch/async/result?requestId=${requestId}`)
  expect((await outcome()).result).toMatchObject({ is_finish: false })
  // Asked at the same instant, the batch was still unfinished; three seconds on the service's
  // clock complete it.
  now += 3000
  expect((await outcome()).result).toEqual({
    is_finish: true,
    success: { [trip]: { success: true } },
    fail: { [bill]: { message: '预算已用完' } },
  })
  expect(await todos()).toEqual(['合同', '报销'])

  const started = await ask(1001, '/client/mobile/initiate/PC/list', {})
  expect(started.result).toMatchObject([
    { title: '合同', status: 'IN_PROGRESS', handlerUserName: ['李四'] },
    { title: '报销', status: 'IN_PROGRESS' },
    { title: '出差', status: 'END', urge: 0 },
  ])
  const urge = (id: string) => ask(1001, '/v5/initiate/push/urgeByBusiness', { id, content: '请尽快' })
  // The trip is decided and can't be urged any more; the refused bill is still open, so its
  // handler gets the notice checked below.
  expect([(await urge(trip)).success, (await urge(bill)).success]).toEqual([false, true])
  const notices = await ask(2001, '/client/mobile/notify/NOTIFY/PC/query?readStatus=UNREAD')
  expect(notices.result).toMatchObject([{ title: '张三催办：报销', content: '请尽快' }])
})

test('the order of categories is kept with the member', async () => {
  const path = '/client/mobile/todo/category'
  const places = [{ id: 'todo-people', sortNum: 9, visible: false }]
  expect(await ask(2001, `${path}/update/setting`, places)).toMatchObject({ flag: 0 })
  const visible = async (member: number) =>
    ((await ask(member, `${path}/PC/queryAll`)).result as { cid: string; visible: number }[]).find(
      ({ cid }) => cid === 'people',
    )?.visible
  expect([await visible(2001), await visible(1001)]).toEqual([0, 1])
})
