/*
 * Tells when meeting rooms are taken and refuses a booking that collides. Requests and calendar
 * appointments are brought into one shape, in epoch milliseconds and sorted by start. Both the
 * overview of a day and the check of a new request read from that merged list, so they agree on
 * what is taken.
 */
import { roomsOf } from '../../company/rooms'
import { tenantOf } from '../../company/tenantOf'
import type { Backend } from '../../backend'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { translatorFor } from '../../pages/language'
import { open } from '../../work/workItems'

interface Booking {
  room: string
  /** Epoch milliseconds. */
  from: number
  to: number
  who: string
}

/**
 * Date and clock are joined without a zone and so read as the server's local time. A missing or
 * unreadable part gives NaN, which checkRoom refuses.
 */
function read(fields: readonly (readonly [string, string])[], who = ''): Booking {
  const { 会议室: room = '', 日期: date, 开始时间: start, 结束时间: end } = Object.fromEntries(fields)
  const at = (clock?: string) => new Date(`${date}T${clock}`).getTime()
  return { room, from: at(start), to: at(end), who }
}

/** When the company's rooms are taken: by requests, and by appointments that are held there. */
function bookings({ appointments, people, workItems }: Backend, tenant: string, from: number, to: number) {
  const nameOf = (id: number | string) => people.get(id)?.name
  // Undecided requests hold a room as well as agreed ones. The comparison is strict, so a request
  // for 10:00 to 11:00 leaves the room free from 11:00.
  const asked = workItems
    .askedIn('meeting-rooms', tenant)
    .filter(({ state, outcome }) => state === open || outcome === 'agree')
    .map(({ id, starter }) => read(workItems.moreOf(id).document?.fields ?? [], nameOf(starter)))
    .filter(booking => booking.from < to && booking.to > from)
  // Appointments count in seconds: the range is divided by 1000 on the way in, and the times are
  // multiplied on the way out.
  const arranged = appointments
    .at(roomsOf(tenant), from / 1000, to / 1000)
    .map(({ place, startTime, endTime, creator }): Booking => ({
      room: place,
      from: startTime * 1000,
      to: endTime * 1000,
      who: nameOf(creator) ?? '',
    }))
  return [...asked, ...arranged].toSorted((one, other) => one.from - other.from)
}

/** Colleagues learn when a room is taken and by whom, and not for what. Epoch milliseconds. */
export function roomsBetween(company: Backend, tenant: string, from: number, to: number) {
  const taken = bookings(company, tenant, from, to)
  return roomsOf(tenant).map(name => ({ name, taken: taken.filter(({ room }) => room === name) }))
}

/**
 * The end is the next local midnight, found by the calendar and not by adding 24 hours, so a day
 * on which the clocks change is still covered exactly.
 */
export function roomsOn(call: Call, date: string) {
  const start = new Date(`${date}T00:00`)
  const end = new Date(start).setDate(start.getDate() + 1)
  return roomsBetween(call.backend, tenantOf(call), start.getTime(), end)
}

export const clock = (time: number) => new Date(time).toTimeString().slice(0, 5)

/** Refuses what cannot be, and what somebody else has. */
export function checkRoom(call: Call, fields: [string, string][]): void {
  const { room, from, to } = read(fields)
  // Written as a negation so that NaN is refused too; `to <= from` would let it through.
  if (!(to > from)) throw new Refusal(400, '结束时间必须晚于开始时间')
  if (to <= call.backend.now()) throw new Refusal(400, '该时间已经过去，请选择其他时间')
  // The list is sorted by start, so the message names the earliest booking in the way.
  const taken = bookings(call.backend, tenantOf(call), from, to).find(booking => booking.room === room)
  if (!taken) return
  const times = `${clock(taken.from)}–${clock(taken.to)}`
  const t = translatorFor(call)
  const values = { room: t(room), times, who: taken.who }
  throw new Refusal(409, t('{room} {times} 已被{who}预订，请选择其他时间或会议室', values))
}
