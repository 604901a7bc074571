import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { OwnnessInfo } from '#http/workStatus'
import { autoReplyOf, sourceOf, statusToChoose } from './statusCards'
import { draftOf, faultOf, isPastDay, savedStatus } from './statusDraft'

const at = (day: number, hour: number, minute = 0) => new Date(2025, 2, day, hour, minute)
beforeEach(() => void vi.useFakeTimers({ now: at(14, 10) }))
afterEach(() => void vi.useRealTimers())

const status = (change: Partial<OwnnessInfo> = {}): OwnnessInfo => ({
  id: 's',
  type: 0,
  icon: 'i.png',
  description: '休假',
  ...change,
})

it('sends back what the editor does not show, and an end time only while that is on', () => {
  const replies = [{ id: 'r', message: '晚点回复', isDefault: true }]
  const given = status({ autoReplies: replies, ustateInfo: { id: 'u', endTime: at(15, 9).getTime() } })
  const draft = draftOf(given)
  expect(draft).toMatchObject({ hasEndTime: true, endTime: '2025-03-15 09:00' })
  const saved = { id: 's', icon: 'i.png', description: '休假', autoReplies: replies }
  expect(savedStatus({ ...draft, endTime: '2025-03-15 18:30' }, given)).toEqual({
    ...saved,
    ustateInfo: { id: 'u', endTime: at(15, 18, 30).getTime(), immersion: false },
  })
  expect(savedStatus({ ...draft, hasEndTime: false }, given).ustateInfo.endTime).toBe('')
  expect(savedStatus(draftOf())).toMatchObject({ id: '', autoReplies: [], ustateInfo: { id: '' } })
})

it.each([
  [{ description: '' }, '请填写状态描述'],
  [{ description: ' \n' }, '请填写状态描述'],
  [{ hasEndTime: true, endTime: '2025-03-14 09:59' }, '截止时间应晚于当前时间'],
  [{ hasEndTime: true, endTime: '' }, '截止时间应晚于当前时间'],
  [{ hasEndTime: true, endTime: '2025-03-14 10:01' }, ''],
  [{ hasEndTime: false, endTime: '2025-03-14 09:59' }, ''],
])('refuses %o with "%s"', (change, fault) => {
  expect(faultOf({ ...draftOf(status()), ...change })).toBe(fault)
})

it('lets a status end today at any hour', () => {
  expect([13, 14, 15].map(day => isPastDay(at(day, 0)))).toEqual([true, false, false])
})

it('finds the status to mark', () => {
  const [own, busy, away] = [
    status({ id: 7 }),
    status({ id: 8, isCurrent: true }),
    status({ id: 9, isCurrent: true }),
  ]
  const choose = (hint?: string | number) => statusToChoose([own, busy, away], hint)
  expect([choose(), choose('add'), choose('8'), choose('gone')]).toEqual([away, own, busy, undefined])
  expect(statusToChoose([own, busy, away], 'add', [own, away])).toBe(busy)
})

it('tells where a status comes from and what it answers', () => {
  expect(sourceOf(status({ associateId: 5, code: '21' }))).toBe('【日程会议】')
  expect(sourceOf(status({ associateId: 5, code: '24' }))).toBe('【人力系统】')
  expect([sourceOf(status({ code: '21' })), sourceOf(status({ associateId: 5 }))]).toEqual(['', ''])
  const reply = (message: string, isDefault: boolean) => ({ id: 1, message, isDefault })
  const autoReplies = [reply('a', true), reply('b', true), reply('c', false)]
  expect([autoReplyOf(status({ autoReplies })), autoReplyOf(status())]).toEqual(['b', undefined])
})
