/*
 * Gathers what the schedule portal answers: small requests of the client, the check for conflicts,
 * and the pages of the calendar. The pages are built from scripts imported as plain text and
 * joined into one, so those scripts share what they put on globalThis. Routes for answers and for
 * the calendar come from neighbouring modules and are joined with these at the end. The search
 * stands in a portal of its own because its reply is shaped differently. Appointments are stored
 * in seconds, while the conflict request speaks in milliseconds.
 */
import { companyPage } from '../../pages/companyPage'
import type { Call } from '../../http/call'
import { type Routes, portal } from '../../http/routes'
import { answerOf, answerRoutes } from './answers'
import busy from './busy.js?raw'
import { calendarRoutes } from './calendar'
import create from './create.js?raw'
import widget from './day.js?raw'
import detail from './detail.js?raw'
import entry from './entry.js?raw'
import form from './form.js?raw'
import hours from './hours.js?raw'
import month from './month.js?raw'
import page from './page.js?raw'
import style from './page.css?raw'

const day = 86_400

/** Of one's own appointments those that a new one would overlap. What takes a whole day leaves room for others. */
function conflicts(call: Call) {
  const { appointments } = call.backend
  // Milliseconds become seconds. If either is 0 or not a number, each person asked about still
  // gets an entry below, with an empty list.
  const [from, to] = ['startTimestamp', 'endTimestamp'].map(name => Number(call.text(name)) / 1000)
  // An appointment being edited is named here, so that it does not conflict with itself.
  const excluded = [...call.texts('excludedScheduleIds'), call.text('scheduleId')]
  // Indexed by answer: waiting gives 0, accepted 1, refused -1, and the last are filtered out. The
  // creator counts as accepted without a lookup.
  const states = [0, 1, -1]
  const of = (member: number) =>
    appointments
      .between(member, from!, to!)
      .filter(({ id, allDay }) => !allDay && !excluded.includes(id))
      .map(({ id, title, creator, startTime, endTime }) => ({
        title,
        status: states[creator === member ? 1 : answerOf(call.backend, member, id)],
        startTime: startTime * 1000,
        endTime: endTime * 1000,
      }))
      .filter(({ status }) => status !== -1)
  // These ids carry one letter before the number, so u12 is looked up as 12, while the reply stays
  // keyed by u12.
  const people = call.texts('vltUserIds')
  return {
    userConflictSchedules: Object.fromEntries(
      people.map(id => [id, from && to ? of(Number(id.slice(1))) : []]),
    ),
  }
}

/** Found by their titles: those of the last weeks and the next ones. */
function search(call: Call) {
  const { appointments, people, now } = call.backend
  // Midnight today in the server's local time, from which the search reaches 14 days either way.
  const today = new Date(now()).setHours(0, 0, 0, 0) / 1000
  const found = appointments
    .between(call.member, today - 14 * day, today + 14 * day)
    .filter(({ title }) => title.includes(call.text('title')))
  // The first from today on, which is the nearest one if the list is in order of start. It is
  // marked isTop by identity; when nothing lies ahead, no result is marked.
  const next = found.find(({ startTime }) => startTime >= today)
  const data = found.map(appointment => ({
    sid: appointment.id,
    title: appointment.title,
    startTime: appointment.startTime,
    endTime: appointment.endTime,
    allDay: appointment.allDay,
    createUserName: people.get(appointment.creator)?.name,
    viewTitle: '我的日程',
    isTop: appointment === next,
  }))
  return { data, color: '#588ce9', total: data.length }
}

function markRead(call: Call) {
  // Several ids come in one text, parted by commas. They are marked read under both accounts,
  // since the request does not say which one holds them.
  const ids = call.text('businessIds').split(',')
  for (const account of ['notify_app', 'notify_alarm'] as const) {
    call.backend.notices.mark(String(call.member), account, true, ids)
  }
  return {}
}

const requests: Routes = {
  'GET /api/v2/schedule/status/work/notify/read': markRead,
  // as the buttons of cards ask
  'POST /api/v2/schedule/status/work/notify/read': markRead,
  'GET /api/v2/setting/query': () => ({ userSetting: { popWin: true } }),
  'POST /api/v2/schedule/redirect/getH5Urls': ({ backend }) => ({
    pcUrl: { shortCutCreateUrl: `${backend.url}/sorrel-ec-schedule/zul-wh/schedule/add.html` },
  }),
  'POST /api/v2/view/conflict/schedule/list': conflicts,
}

/**
 * The order of joining matters. The form comes first because it defines the service address, and
 * the page last because it draws as soon as it runs and needs the others' functions. Each script
 * sits in a block, so names such as draw or cancel can recur without clashing.
 */
const pages: Routes = {
  'GET /zul-wh/schedule/index.html': companyPage(
    '日程',
    [form, entry, hours, month, detail, page].join(''),
    style,
  ),
  'GET /zul-wh/schedule/add.html': companyPage('新建日程', form + create),
  'GET /zul-wh/schedule/busy.html': companyPage('日程忙闲', form + busy),
  'GET /zul-wh/schedule/widgets-day': companyPage('今日日程', form + widget),
}

export const schedule = portal('/sorrel-ec-schedule', requests, answerRoutes, calendarRoutes, pages)

/** Its answer has an envelope of its own. */
export const scheduleSearch = portal('', { 'POST /sorrel-ec-schedule/api/v2/search/list': search })
