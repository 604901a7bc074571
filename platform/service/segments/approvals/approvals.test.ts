/*
 * Plays requests through from submission to decision, as different members, against one service
 * that is started for the whole file. What one test submits is still there for the next, so each
 * takes dates of its own. The first test expects an exact waiting list for member 2004 and
 * therefore has to run before others add to it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../../index'
import { TestClient } from '../../testing/client'

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(() => service.stop())

/**
 * Any body, even an empty object, makes this a POST. The token in the cookie decides who is
 * asking.
 */
function request(member: number, path: string, body?: object) {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(member).accessToken}`
  return client.request(body ? 'POST' : 'GET', path, body)
}

async function ask(member: number, path: string, body?: object) {
  const { code, data } = await request(member, `/sorrel-ec-iform/approvals${path}`, body)
  // A value of type never fits everywhere, so each test can name the shape it expects.
  return { code, data: data as never }
}

test('a request goes to the manager, who alone decides once, and its maker reads why', async () => {
  const values = { 类型: '年假', 开始日期: '2027-01-04', 结束日期: '2027-01-05', 事由: '回家 <b>探亲</b>' }
  // This and the reversed dates below must leave nothing behind: the waiting list checked
  // afterwards holds one request only.
  expect((await ask(2001, '/submit', { form: 'leave', values: { 类型: '年假' } })).code).toBe(400)
  const backwards = { ...values, 结束日期: '2027-01-03' }
  expect((await ask(2001, '/submit', { form: 'leave', values: backwards })).code).toBe(400)
  const { data } = await ask(2001, '/submit', { form: 'leave', values })
  const { id } = data as { id: string }
  const waiting = async (member: number) =>
    ((await ask(member, '/lists')).data as { waiting: { title: string; content: string }[] }).waiting.map(
      ({ title, content }) => [title, content],
    )
  // In the list the opening bracket of a tag comes back full-width, while the document read at the
  // end still has the reason as it was typed.
  const line = '年假，1 月 4 日至 1 月 5 日，回家 ＜b>探亲＜/b>'
  expect([await waiting(2004), await waiting(1001)]).toEqual([[['李四提交的休假申请', line]], []])
  const { data: read } = await ask(2004, '/lists?locale=en_US')
  expect(read).toMatchObject({
    waiting: [
      { title: '李四’s request: Leave', content: expect.stringMatching(/^Annual leave, Jan 4 – Jan 5, /) },
    ],
  })
  expect((await ask(1001, `/document?id=${id}`)).code).toBe(404)

  const decide = (member: number, outcome: string, opinion = '') =>
    ask(member, '/decide', { id, outcome, opinion })
  // The order matters. The starter is not the handler, a rejection without a reason leaves the
  // request open, the next one closes it, and only then is agreeing too late.
  expect((await decide(2001, 'agree')).code).toBe(409)
  expect((await decide(2004, 'reject')).code).toBe(400)
  expect((await decide(2004, 'reject', '那周要发布')).code).toBe(0)
  expect((await decide(2004, 'agree')).code).toBe(409)
  expect((await ask(2001, `/document?id=${id}`)).data).toMatchObject({
    state: 'reject',
    opinion: '那周要发布',
    fields: expect.arrayContaining([['事由', '回家 <b>探亲</b>']]),
  })
})

test('who has asked may take it back until it is decided', async () => {
  const values = { 类型: '事假', 开始日期: '2027-02-01', 结束日期: '2027-02-01', 事由: '搬家' }
  const { data } = await ask(2001, '/submit', { form: 'leave', values })
  const { id } = data as { id: string }
  const withdraw = async (member: number) => (await ask(member, '/withdraw', { id })).code
  // The calls run from left to right: the manager may not withdraw, the starter may, and a second
  // time is refused.
  expect([await withdraw(2004), await withdraw(2001), await withdraw(2001)]).toEqual([409, 0, 409])
  expect((await ask(2004, '/decide', { id, outcome: 'agree' })).code).toBe(409)
  expect((await ask(2001, `/document?id=${id}`)).data).toMatchObject({
    state: 'withdrawn',
    mayWithdraw: false,
  })
  // This list answers in result and lies outside the approvals prefix, so ask cannot be used.
  const { result } = await request(2001, '/ombra-apcom-messagecenter/client/mobile/initiate/PC/list', {})
  expect(result).toContainEqual(
    expect.objectContaining({ id, title: '李四提交的休假申请 · 已撤回', urge: 0, handlerUserName: [] }),
  )
})

test('leave is asked for once, and no more of it than there is', async () => {
  const leave = async (from: string, to: string, kind = '年假') => {
    const values = { 类型: kind, 开始日期: from, 结束日期: to, 事由: '旅行' }
    return (await ask(2002, '/submit', { form: 'leave', values })).code
  }
  // 3 March 2031 is a Monday. Up to the 10th there are six weekdays, more 年假 than member 2002 has,
  // while the five up to Friday are granted.
  expect(await leave('2031-03-03', '2031-03-10')).toBe(409)
  expect(await leave('2031-03-03', '2031-03-07')).toBe(0)
  // The 7th is already taken, and another kind of leave does not change that. The last request
  // starts on the 10th, which shows that the refused one reserved nothing.
  expect(await leave('2031-03-07', '2031-03-07', '事假')).toBe(409)
  expect(await leave('2031-03-10', '2031-03-21', '事假')).toBe(0)
})
