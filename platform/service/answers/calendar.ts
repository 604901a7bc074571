/*
 * Answers questions about time: what a day or week holds, when one appointment takes place,
 * whether a colleague or a meeting room is free. Each skill tests the text against its patterns
 * and returns undefined when the question is not its own, so that the caller can try the next one.
 * Phrases such as 下周五 become a span of days counted from today, which secondsAt turns into
 * local-time bounds. company.now() is in milliseconds while appointments carry seconds, so
 * comparing the two needs the factor 1000.
 */
import type { Appointment } from '../work/appointments'
import { clock, roomsBetween } from '../segments/approvals/rooms'
import { answerOf } from '../segments/schedule/answers'
import { likeness, termsOf } from './likeness'
import { type Question, type Skill, listed } from './question'

const nearDays: Record<string, number> = { 昨天: -1, 今天: 0, 今日: 0, 明天: 1, 后天: 2 }
const weekdays = '一二三四五六日'
const partsOfDay: Record<string, [from: number, to: number]> = {
  上午: [0, 12],
  下午: [12, 18],
  晚上: [18, 24],
}

interface Span {
  name: string
  /** In days from today. */
  first: number
  days: number
}

/** The day or the week that somebody speaks of. */
function spanIn(text: string, today: Date): Span | undefined {
  // Offset of this week's Monday, zero or negative. getDay() counts Sunday as 0, hence the shift
  // by 6: a Wednesday gives (3 + 6) % 7 = 2, so -2, and a Sunday gives -6.
  const monday = -((today.getDay() + 6) % 7)
  const near = Object.keys(nearDays).find(word => text.includes(word))
  if (near) return { name: near, first: nearDays[near]!, days: 1 }
  const [date, month, day] = /(\d{1,2}) ?月 ?(\d{1,2}) ?[日号]/.exec(text) ?? []
  if (date) {
    const start = new Date(today.getFullYear(), today.getMonth(), today.getDate())
    const wanted = new Date(today.getFullYear(), Number(month) - 1, Number(day))
    // in December, January is the next one
    if (today.getMonth() - wanted.getMonth() > 6) wanted.setFullYear(wanted.getFullYear() + 1)
    // A clock change between the two midnights leaves the difference an hour off whole days, so it
    // is rounded.
    return { name: date, first: Math.round((wanted.getTime() - start.getTime()) / 86_400_000), days: 1 }
  }
  const [name, next, weekday] = /(下?)(?:周|星期)([一二三四五六日天])/.exec(text) ?? []
  if (name && weekday) {
    const day = monday + weekdays.indexOf(weekday.replace('天', '日'))
    // A weekday that has already passed means the coming one. On a Wednesday, with monday at -2,
    // 周五 is 2, 周一 turns from -2 into 5, and 下周五 is 2 + 7 = 9.
    return { name, first: next || day < 0 ? day + 7 : day, days: 1 }
  }
  // Tested after the weekdays, since 下周五 contains 下周 and would otherwise stand for seven days.
  const [week] = /[本这下]周/.exec(text) ?? []
  return week ? { name: week, first: monday + (week === '下周' ? 7 : 0), days: 7 } : undefined
}

const format = (options: Intl.DateTimeFormatOptions) => {
  const formatter = new Intl.DateTimeFormat('zh-CN', options)
  return (seconds: number) => formatter.format(seconds * 1000)
}
export const timeOf = format({ hour: '2-digit', minute: '2-digit', hourCycle: 'h23' })
export const dayOf = format({ month: 'long', day: 'numeric', weekday: 'short' })

const hoursOf = ({ allDay, startTime, endTime }: Appointment) =>
  allDay ? '全天' : `${timeOf(startTime)}–${timeOf(endTime)}`
const placeOf = ({ place }: Appointment) => (place ? `（${place}）` : '')

/**
 * Takes milliseconds and returns seconds. The Date constructor carries overflow, so day 31 + 1
 * runs into the next month and hour 24 is the next midnight. Calendar fields also keep midnight
 * right across a clock change, which adding fixed seconds would not.
 */
function secondsAt(now: number, days: number, hours = 0): number {
  const date = new Date(now)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + days, hours).getTime() / 1000
}

/** Days are counted from today. What was declined is none of it. */
export const agendaOf = ({ company, member, tenant }: Question, first = 0, days = 1): Appointment[] =>
  company.appointments
    .between(member, secondsAt(company.now(), first), secondsAt(company.now(), first + days))
    .filter(one => one.tenant === tenant && answerOf(company, member, one.id) !== 2)

/** "今天还有什么会？" */
const asksForRest = (text: string) => /还(?!是)/.test(text)

/**
 * With 还 in the text, what has ended by now drops out but a running appointment stays. Otherwise
 * the limit is 0 and the whole agenda passes.
 */
function askedFor(question: Question, first: number, days: number): Appointment[] {
  const from = asksForRest(question.text) ? question.company.now() : 0
  return agendaOf(question, first, days).filter(({ endTime }) => endTime * 1000 > from)
}

/** "2.0 版本评审几点开始？" */
const oneOf: Skill = question => {
  const { company, text } = question
  const coming = agendaOf(question, 0, 14).filter(({ endTime }) => endTime * 1000 > company.now())
  // A title quoted in full is enough, even without a question word. Failing that, the looser match
  // below needs one, and has to hold both ways: the question's terms against the title and the
  // title's terms against the question.
  const named = coming.find(({ title }) => text.includes(title))
  const isAsked = /几点|什么时候|哪天|在哪|多久|会议号|谁参加/.test(text)
  const terms = termsOf(text)
  const found =
    named ??
    (isAsked
      ? coming.find(({ title }) => likeness(terms, title) > 0.5 && likeness(termsOf(title), text) > 0.7)
      : undefined)
  if (!found) return undefined
  // An id without a known person adds nothing to the list, thanks to the empty array.
  const names = [found.creator, ...found.members].flatMap(id => company.people.get(id)?.name ?? [])
  const code = found.meetingCode && `，会议号 ${found.meetingCode}`
  return `“${found.title}”：${dayOf(found.startTime)} ${hoursOf(found)}${placeOf(found)}${code}。\n参加的人：${names.join('、')}。`
}

/**
 * The lookahead leaves rooms, minutes and meeting documents to other skills. dayOrWeek replies to
 * whatever matches here, even if only to say that nothing is planned, so a pattern that is too
 * wide keeps later skills from being asked.
 */
const asksForDay =
  /日程|会议(?!室|纪要|资料|记录|终端)|开会|[有么个的些]会|安排|评审|^(?:今天|明天|后天|[本这下]周)$/
/**
 * 帮忙 asks for help, not whether somebody is busy, hence the lookbehind.
 */
const asksForTime = /有空|有时间|(?<!帮)忙|空闲/

/** "四楼会议室今天下午有空吗？" */
export const freeRooms: Skill = ({ company, tenant, text }) => {
  if (!/会议室|厅/.test(text) || !/空|能用|可用|占|被订|有人|人用|在用/.test(text)) return undefined
  const { name, first } = spanIn(text, new Date(company.now())) ?? { name: '今天', first: 0 }
  const part = Object.keys(partsOfDay).find(word => text.includes(word)) ?? ''
  // Without a part of the day the hours 8 to 20 count. roomsBetween is given milliseconds, so 下午
  // becomes 12:00 to 18:00 of that day, times 1000.
  const [from, to] = (partsOfDay[part] ?? [8, 20]).map(hours => secondsAt(company.now(), first, hours) * 1000)
  const rooms = roomsBetween(company, tenant, from!, to!)
  // If the text names no room exactly, all rooms are listed.
  const named = rooms.filter(room => text.includes(room.name))
  const lines = (named.length ? named : rooms).map(room => {
    const times = room.taken.map(one => `${clock(one.from)}–${clock(one.to)}`)
    return `${room.name}：${times.length ? `${times.join('、')} 已预订，其余时间空闲` : '空闲'}`
  })
  return `${name}${part}的会议室：\n${listed(lines)}\n在「应用」里打开会议室预订就能订。`
}

/** Of a colleague, no more than when he is busy. */
const freeTimeOf: Skill = question => {
  const { company, member, text } = question
  if (!asksForTime.test(text)) return undefined
  // The member is left out of the search; when no colleague is named, the question is taken to be
  // about the member.
  const colleague = company.people
    .colleaguesOf(member)
    .find(({ id, name }) => id !== member && text.includes(name))
  const { name, first, days } = spanIn(text, new Date(company.now())) ?? { name: '今天', first: 0, days: 1 }
  const busy = askedFor({ ...question, member: colleague?.id ?? member }, first, days)
  const times = busy.map(one => (days > 1 ? `${dayOf(one.startTime)} ${hoursOf(one)}` : hoursOf(one)))
  const who = colleague?.name ?? '您'
  // Only for a single day: within a week, one all-day entry does not fill the other days.
  if (days === 1 && busy.some(({ allDay }) => allDay)) return `${who}${name}全天有安排。`
  return times.length ? `${who}${name} ${times.join('、')} 有安排，其余时间有空。` : `${who}${name}没有安排。`
}

const dayOrWeek: Skill = question => {
  const { company, text } = question
  if (!asksForDay.test(text)) return undefined
  const span = spanIn(text, new Date(company.now())) ?? { name: '今天', first: 0, days: 1 }
  const part = Object.keys(partsOfDay).find(word => text.includes(word))
  const [from, to] = (part && partsOfDay[part]) || [0, 24]
  // Touching at the edge is no overlap: 11:00–12:00 belongs to 上午 but not to 下午, while 11:30–12:30
  // belongs to both. All-day entries fit every part.
  const isInPart = ({ allDay, startTime, endTime }: Appointment) =>
    allDay ||
    (startTime < secondsAt(company.now(), span.first, to) &&
      endTime > secondsAt(company.now(), span.first, from))
  const found = askedFor(question, span.first, span.days).filter(one => span.days > 1 || isInPart(one))
  const name = `${span.name}${span.days > 1 ? '' : (part ?? '')}`
  const rest = asksForRest(text) ? '还' : ''
  if (!found.length) return rest ? `${name}没有其他日程了。` : `${name}没有日程。`
  const lines = found.map(one => {
    const day = span.days > 1 ? `${dayOf(one.startTime)} ` : ''
    return `${day}${hoursOf(one)} ${one.title}${placeOf(one)}`
  })
  return `${name}${rest}有${found.length}个日程：\n${listed(lines)}`
}

const today: Skill = ({ company, text }) => {
  if (!/今天(?:是)?(?:几号|周几|星期几)|现在几点|几点了/.test(text)) return undefined
  const now = company.now() / 1000
  return `现在是${dayOf(now)} ${timeOf(now)}。`
}

/** The member's appointments, and when his colleagues are free. */
export const calendarSkills: Skill[] = [today, oneOf, freeTimeOf, dayOrWeek]
