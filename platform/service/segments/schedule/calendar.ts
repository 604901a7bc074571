import { spaces } from '../../company/people'
import { tenantOf } from '../../company/tenantOf'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import type { Appointment } from '../../work/appointments'
import { answerOf } from './answers'
import { cancel, change } from './changes'
import { groupIn, isInGroup, peopleOf } from './groupCalendar'
import { invite, refreshCalendars } from './invitations'

const numbersIn = (call: Call, name: string) => call.texts(name).map(Number).filter(Number.isSafeInteger)

/** In the calendar of one company, what another one has arranged only takes its time. */
function veiled(call: Call, appointment: Appointment) {
  const elsewhere = spaces.find(({ tenant }) => tenant === appointment.tenant)!.shortName
  return { ...describe(call, appointment), title: '', place: elsewhere, notes: '', elsewhere }
}

/** With everybody's name and answer, as it stands for the one who asks. */
function describe({ backend, member }: Call, appointment: Appointment) {
  const { id, creator, members } = appointment
  const people = [creator, ...members].map(one => {
    const { name = '', photo = '' } = backend.people.get(one) ?? {}
    return { id: one, name, photo, answer: one === creator ? 1 : answerOf(backend, one, id) }
  })
  return {
    ...appointment,
    isOwn: creator === member,
    /** None where he is not invited, and sees it in the calendar of a group. */
    answer: people.find(one => one.id === member)?.answer,
    people,
  }
}

function find(call: Call) {
  const found = call.backend.appointments.get(call.text('id'))
  const isThere =
    found && ([found.creator, ...found.members].includes(call.member) || isInGroup(call, found.groupId))
  if (!isThere) throw new Refusal(404, '该日程不存在或已取消')
  return found
}

function ownIn(call: Call) {
  const found = find(call)
  if (found.creator !== call.member) throw new Refusal(403, '只有发起人可以修改该日程')
  return found
}

function save(call: Call) {
  const { backend, member } = call
  const { appointments, people, meetings } = backend
  const known = call.text('id') ? ownIn(call) : undefined
  const [title, startTime, endTime] = [
    call.text('title').trim(),
    ...['startTime', 'endTime'].map(name => Number(call.text(name))),
  ]
  if (!title) throw new Refusal(400, '请输入日程标题')
  if (!(startTime! > 0 && endTime! > startTime!)) throw new Refusal(400, '结束时间必须晚于开始时间')
  const members = [...new Set(numbersIn(call, 'members'))].filter(id => id !== member && people.get(id))
  const given = {
    tenant: tenantOf(call),
    groupId: !known && call.text('groupId') ? groupIn(call).gid : 0,
    ...known,
    creator: member,
    title,
    startTime: startTime!,
    endTime: endTime!,
    members,
    place: call.text('place'),
    notes: call.text('notes'),
    ...(call.text('reminder') && { reminder: Number(call.text('reminder')) }),
    allDay: call.text('allDay') === 'true',
    weekly: call.text('weekly') === 'true',
    meetingCode: call.text('hasMeeting') === 'true' ? known?.meetingCode || meetings.newCode() : '',
  }
  const stored = known ? change(call, known, { ...known, ...given }) : appointments.store(given)
  invite(
    backend,
    stored,
    members.filter(id => !known?.members.includes(id)),
  )
  refreshCalendars(backend, { ...stored, members: [...new Set([...members, ...(known?.members ?? [])])] })
  return { id: stored.id }
}

/** What the calendar's own pages ask for. */
export const calendarRoutes: Routes = {
  'GET /zul-wh/schedule/appointments': call => {
    const [from, to] = [Number(call.text('from')), Number(call.text('to'))]
    const { appointments } = call.backend
    // what its members have arranged elsewhere is theirs
    if (call.text('groupId'))
      return appointments.ofGroup(groupIn(call).gid, from, to).map(found => describe(call, found))
    const tenant = tenantOf(call)
    return appointments
      .between(call.member, from, to)
      .map(found => (found.tenant === tenant ? describe : veiled)(call, found))
  },
  'GET /zul-wh/schedule/group': call =>
    peopleOf(call, groupIn(call))
      .filter(({ id }) => id !== call.member)
      .map(({ id, name }) => ({ id, name })),
  'GET /zul-wh/schedule/appointment': call => describe(call, find(call)),
  'POST /zul-wh/schedule/save': save,
  'POST /zul-wh/schedule/cancel': call => {
    const found = ownIn(call)
    const members = cancel(call, found, Number(call.text('time')))
    refreshCalendars(call.backend, { ...found, members })
    return {}
  },
  /** Colleagues learn when somebody is busy, and not with what. */
  'GET /zul-wh/schedule/busy': ({ backend, query }) => {
    const member = Number(query.member)
    const today = new Date(backend.now()).setHours(0, 0, 0, 0) / 1000
    return backend.appointments
      .between(member, today, today + 86_400)
      .filter(({ id }) => answerOf(backend, member, id) !== 2)
      .map(({ startTime, endTime, allDay }) => ({ startTime, endTime, allDay }))
  },
}
