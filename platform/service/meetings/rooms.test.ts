import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Member, People } from '../account/people'
import type { Messenger } from '../im/messenger'
import type { Appointment } from '../work/appointments'
import { MeetingRooms } from './rooms'

const zhang = { id: 1001, name: '张三' } as Member
const li = { id: 2001, name: '李四' } as Member
let told: [to: string | undefined, category: string, message?: string][]
let meetings: MeetingRooms

beforeEach(() => {
  vi.useFakeTimers()
  told = []
  const people = { get: (id: string | number) => [zhang, li].find(member => member.id === Number(id)) }
  const push: Messenger['push'] = ([to], { category, attributes }) => {
    if ('message' in attributes) told.push([to, category, String(attributes.message)])
    else told.push([to, category])
  }
  const appointments = {
    heldIn: (meetingCode: string) =>
      meetingCode === '731' ? ({ title: '产品周会' } as Appointment) : undefined,
  }
  const records = { list: () => [] }
  meetings = new MeetingRooms(
    people as People,
    { push } as Messenger,
    'http://service',
    appointments,
    records,
  )
})
afterEach(() => void vi.useRealTimers())

it('holds an appointment under its title', () => {
  expect(meetings.enter(li, '731')?.room).toMatchObject({ title: '产品周会' })
  expect(meetings.enter(li, code())?.room).toMatchObject({ title: '', host: '张三' })
})

const code = () => meetings.personalCode(zhang.id)

it('rings until somebody answers, the caller gives up, or nobody comes', async () => {
  const call = () => {
    told = []
    const seat = meetings.enter(zhang, code())!
    meetings.call(zhang.id, code(), ['1001', '2001'])
    return seat
  }
  const endings: [end: (seat: ReturnType<typeof call>) => unknown, ...told: typeof told][] = [
    [({ room }) => meetings.answer(room.id, '2001')],
    [
      ({ room }) => meetings.answer(room.id, '2001', 'Refuse'),
      ['1001', 'desktopMessageRefuse', '李四拒绝了您的视频会议邀请'],
    ],
    [seat => meetings.leave(seat)],
    [
      seat => {
        vi.advanceTimersByTime(30_000)
        void meetings.look(seat)
        vi.advanceTimersByTime(15_000)
      },
      ['1001', 'desktopMessageNoResponse', '李四无人接听'],
    ],
  ]
  for (const [end, ...answer] of endings) {
    const seat = call()
    end(seat)
    expect(told).toEqual([['2001', 'desktopMessage'], ['2001', 'desktopMessageRemove'], ...answer])
    meetings.leave(seat)
  }
})

it('ends for the last one, and for whoever nobody looks after', async () => {
  const first = meetings.enter(zhang, code())!
  meetings.call(zhang.id, first.room.code, [String(li.id)])
  expect(await meetings.look(first)).toMatchObject({ people: ['张三'], ringing: ['李四'] })
  meetings.answer(first.room.id, String(li.id))
  meetings.expect(code(), [String(li.id)])
  expect(await meetings.look(first)).toMatchObject({ ringing: [], invited: ['李四'] })
  const second = meetings.enter(li, code())!
  const { version, people, ringing, invited } = await meetings.look(second)
  expect([people, ringing, invited]).toEqual([['张三', '李四'], [], []])
  const news = meetings.look(second, version)
  meetings.leave(first)
  expect(await news).toMatchObject({ hasLeft: true })
  expect(told.at(-1)).toEqual([String(li.id), 'desktopMessageNoResponse', '张三已离开，会议已结束'])
  expect(meetings.enter(li, '123')).toBeUndefined()

  const lost = meetings.enter(li)!
  vi.advanceTimersByTime(60_000)
  expect(lost.hasLeft).toBe(true)
})
