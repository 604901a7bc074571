/*
 * Tests the applications through a running service, mostly that what is done in one place shows in
 * the others and stays within its company. signIn gives a client that has switched to one company,
 * with helpers to read an application and submit a form. The service and its clock are shared, so
 * what one test saves, and how far it moves the time, remain for the tests after it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { applications } from '../../company/applications'
import type { Row } from '../../company/sheets/read'
import { type Service, startService } from '../../index'
import { TestClient } from '../../testing/client'

let service: Service
/**
 * The dates and hours below depend on this moment: at 8:40 a booking for 8:00 that day is past,
 * and one for 14:00 is not. Without a zone the text is read as local time.
 */
let now = new Date('2026-12-29T08:40:00').getTime()
beforeAll(async () => {
  service = await startService({ now: () => now })
})
afterAll(() => service.stop())

interface Contents {
  title: string
  columns?: string[]
  rows?: Row[]
  entries?: { text: string; ts: number }[]
  next?: string | boolean
  rooms?: { name: string; taken: { who: string }[] }[]
}

async function signIn(member: number, space = 810001) {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(member).accessToken}`
  // The company is chosen for this client, so the same member can be signed in to both companies
  // side by side, as 1001 is below.
  await client.request('GET', `/sorrel-ec-base/tenant/pc/qz/info/switchSpace?qzId=${space}`)
  return {
    client,
    read: async (code: string, query = '') =>
      (await client.request('GET', `/static/apps/${code}/contents${query}`)).data as Contents,
    submit: (form: string, values: object, more: object = {}) =>
      client.request('POST', '/sorrel-ec-iform/approvals/submit', { form, values, ...more }),
  }
}
const firstCells = ({ rows = [] }: Contents) => rows.map(({ cells }) => cells[0])

test.each([810001, 810002])('every line of every list in company %i leads to something', async space => {
  const { read } = await signIn(1001, space)
  let lines = 0
  for (const { serviceCode } of applications('')) {
    const { title, columns, rows = [] } = await read(serviceCode)
    // Only lists with column names are checked; a line is dead when it has no facts, no text and
    // no link.
    const dead = rows.filter(({ facts, text, href }) => columns && !facts && !text && !href)
    // The title stands on both sides so that a failure tells which application it was.
    expect([title, dead]).toEqual([title, []])
    // Finds a word left in braces, with or without an offset, as in {day-3}. The braces of JSON
    // objects do not match, since a quote follows them.
    expect(JSON.stringify(rows), title).not.toMatch(/[{]\w+[-+\d]*}/)
    lines += rows.length
  }
  // Without this the test would also pass if the lists came back empty.
  expect(lines).toBeGreaterThan(5)
})

test('what was decided is known wherever it matters', async () => {
  const zhang = await signIn(1001)
  // Reads the list afresh at each call, so that the same line can be compared before and after the
  // decision.
  const stage = async () => (await zhang.read('sales')).rows![0]!.cells
  expect(await stage()).toEqual(['远山物流有限公司', '860,000 元', '合同审批'])
  const [contract] = (await zhang.read('contracts')).rows!
  const id = contract!.href!.split('todo=')[1]
  await zhang.client.request('POST', '/sorrel-ec-iform/approvals/decide', { id, outcome: 'agree' })
  expect((await stage())[2]).toBe('已签约')
  expect((await zhang.read('contracts')).rows![0]!.cells[3]).toBe('已同意')

  const [invoice] = (await zhang.read('invoices')).rows!
  // The invoice's link holds the fields of a claim as its query. The invoice itself is taken out,
  // because it is sent beside the values and not among them.
  const { invoice: name, ...values } = Object.fromEntries(
    new URL(invoice!.act!.href!, service.url).searchParams,
  )
  await zhang.submit('expenses', values, { invoice: name })
  const [claimed] = (await zhang.read('invoices')).rows!
  // Once claimed, the invoice no longer offers the link that starts a claim.
  expect([claimed!.cells[2], claimed!.act]).toEqual(['报销中', undefined])
})

test('each company has its own papers, requests and rooms', async () => {
  const [zhang, atPartner] = [await signIn(1001), await signIn(1001, 810002)]
  const [own, others] = [await zhang.read('documents'), await atPartner.read('documents')]
  expect(firstCells(own).filter(cell => firstCells(others).includes(cell))).toEqual([])
  // The partner has no salary list at all, so rows is missing and not merely empty.
  expect((await atPartner.read('salary')).rows).toBeUndefined()
  const today = async ({ client }: typeof zhang) =>
    (await client.request('GET', '/workbench/today')).data as { todos: object[]; appointments: object[] }
  expect((await today(zhang)).todos.length).toBeGreaterThan(0)
  expect(await today(atPartner)).toMatchObject({ todos: [], appointments: [], tasks: 0, news: 0 })

  // The clock counts milliseconds and the query seconds; 86,400 of them make the one day asked
  // for.
  const [from, to] = [now / 1000, now / 1000 + 86_400]
  const path = `/sorrel-ec-schedule/zul-wh/schedule/appointments?from=${from}&to=${to}`
  const busy = (await atPartner.client.request('GET', path)).data as { title: string; place: string }[]
  // Title and place together give nothing but the other company's name: the partner's calendar
  // shows that he is busy, not with what.
  expect(new Set(busy.map(({ title, place }) => title + place))).toEqual(new Set(['星河科技']))

  const values = { 类型: '交通费', 金额: '30', 日期: '2026-12-28', 事由: '去实验室' }
  await atPartner.submit('expenses', values)
  expect((await atPartner.read('expenses')).entries).toHaveLength(1)
  // The same member made the claim, so this shows that his requests are kept apart by company.
  expect(JSON.stringify((await zhang.read('expenses')).entries)).not.toContain('去实验室')
  const names = async ({ read }: typeof zhang) => (await read('meeting-rooms')).rooms!.map(({ name }) => name)
  expect(await names(atPartner)).not.toEqual(await names(zhang))
})

test('a room has one booking at a time, whoever asks for it and wherever', async () => {
  const [zhang, li] = [await signIn(1001), await signIn(2001)]
  // Returns the message of the reply, which is empty when the booking is accepted.
  const book = async ({ submit }: typeof li, 会议室: string, 开始时间: string, 结束时间: string) => {
    const values = { 会议室, 日期: '2026-12-29', 开始时间, 结束时间, 事由: '评审' }
    return (await submit('meeting-rooms', values)).message
  }
  expect(await book(zhang, '三楼小会议室', '14:00', '15:00')).toBe('')
  expect(await book(li, '三楼小会议室', '14:30', '16:00')).toContain('14:00–15:00 已被张三预订')
  // Only a real overlap is refused: a booking may begin at 15:00, when the one before it ends.
  expect(await book(li, '三楼小会议室', '15:00', '16:00')).toBe('')
  // held there each week by an appointment
  expect(await book(li, '四楼会议室', '10:30', '12:00')).toContain('10:00–11:00 已被钱思远预订')
  expect(await book(li, '四楼会议室', '15:00', '14:00')).toContain('晚于')
  expect(await book(li, '四楼会议室', '08:00', '08:30')).toContain('已经过去')
  const { rooms } = await li.read('meeting-rooms', '?date=2026-12-29')
  // The refused attempt at 14:30 has left no trace among the bookings.
  expect(rooms![0]!.taken.map(({ who }) => who)).toEqual(['张三', '李四'])
})

test('a day has one mark at each end, and a survey one answer of each member', async () => {
  const { client, read } = await signIn(2002)
  const note = async (code: string, values = {}) =>
    (await client.request('POST', `/static/apps/${code}/notes`, { values })).code
  // The first mark is for coming, the second for leaving, and a third on the same day gives 409.
  expect([await note('attendance'), await note('attendance'), await note('attendance')]).toEqual([0, 0, 409])
  expect((await read('attendance')).entries!.map(({ text }) => text)).toEqual(['下班', '上班'])
  // Moves the clock one day on, in milliseconds, after which the next mark is for coming again.
  now += 86_400_000
  expect((await read('attendance')).next).toBe('上班')

  const { journal } = (await read('survey')) as Contents & {
    journal: { fields: { name: string; options?: string[] }[] }
  }
  // Questions with options get their first option, and the others a fixed text.
  const answers = journal.fields.map(({ name, options }) => [name, options?.[0] ?? '多一些蔬菜'])
  // The first answer is left out here. The refusal does not use up the member's one answer, as the
  // complete set is accepted next.
  expect(await note('survey', Object.fromEntries(answers.slice(1)))).toBe(400)
  expect(await note('survey', Object.fromEntries(answers))).toBe(0)
  expect(await note('survey', Object.fromEntries(answers))).toBe(409)
})

test('a member signs up for a course, and takes it back', async () => {
  const { client, read } = await signIn(2003)
  const state = async () => (await read('training')).rows![1]!.cells[3]
  const join = async (course: string) =>
    (await client.request('POST', '/static/apps/training/join', { course })).code
  expect(await join('没有的课')).toBe(404)
  await join('写好一份需求文档')
  expect(await state()).toBe('已报名')
  // The same request a second time takes the sign-up back.
  await join('写好一份需求文档')
  expect(await state()).toBe('可报名')
})
