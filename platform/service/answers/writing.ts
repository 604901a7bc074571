/*
 * Drafts notices, invitations and weekly reports from a short order. The order is stripped down to
 * its topic, which is set into a fixed form; the calendar, tasks and colleague data fill in what
 * they can, and each draft ends with the member's signature. Gaps in time, place or report
 * sections are marked for the member to fill in.
 */
import { agendaOf } from './calendar'
import { colleaguesFor } from './colleagues'
import { type Question, type Skill, listed } from './question'

/**
 * Every part is optional, but their order counts. "帮我写一份关于春游的通知" loses "帮我写一份关于" here and "的通知" by
 * the pattern of its kind, which leaves 春游.
 */
const command =
  /^(?:请|麻烦)?(?:你)?(?:帮我|给我|替我)?(?:再)?(?:写|起草|拟|发|做|来)?(?:一?[个份条封篇段])?(?:关于)?/

/** What a text is to be about: the question without the order to write it. */
const topicOf = (text: string, kind: RegExp) =>
  text
    .trim()
    .replace(command, '')
    .replace(kind, '')
    .replace(/^(?:关于|[，,：:\s])+|[的。！!\s]+$/g, '')

const dateOf = (now: number) => new Intl.DateTimeFormat('zh-CN', { dateStyle: 'long' }).format(now)

function signature(question: Question): string {
  const { company, member } = question
  const own = colleaguesFor(question).find(({ id }) => id === member)
  const { name = '', departmentName = '' } = own ?? {}
  return `${departmentName} ${name}\n${dateOf(company.now())}`
}

const notice = (topic: string, question: Question) => {
  const { name = '' } = question.company.people.get(question.member) ?? {}
  return `关于${topic}的通知

各位同事：
${topic}，请大家提前做好安排，并转告还没有看到通知的同事。
如有疑问，请联系${name}。

${signature(question)}`
}

const invitation = (topic: string, question: Question) => {
  // Either title may contain the other, so a topic longer or shorter than the calendar entry still
  // finds its time and place.
  const known = agendaOf(question, 0, 30).find(({ title }) => topic.includes(title) || title.includes(topic))
  const time = known && new Intl.DateTimeFormat('zh-CN', { dateStyle: 'long', timeStyle: 'short' })
  return `${topic}邀请函

您好：
诚邀您参加${topic}。
时间：${time ? time.format(known.startTime * 1000) : '（请填写）'}
地点：${known?.place || '（请填写）'}
期待您的到来，请回复是否参加。

${signature(question)}`
}

/** Of what the member had in his calendar and has set himself to do. */
function weeklyReport(question: Question): string {
  const { company, member } = question
  // Days since Monday: getDay starts the week on Sunday, so Sunday's 0 becomes 6 and Monday's 1
  // becomes 0.
  const today = (new Date(company.now()).getDay() + 6) % 7
  // The Set names a repeated meeting once. Calendar times are in seconds and until is in
  // milliseconds, hence the factor 1000.
  const titles = (first: number, days: number, until = Infinity) => [
    ...new Set(
      agendaOf(question, first, days)
        .filter(({ endTime }) => endTime * 1000 < until)
        .map(({ title }) => title),
    ),
  ]
  const tasks = company.records.list(member, 'task').filter(task => task.tenant === question.tenant)
  // On a Wednesday today is 2, so the agenda is read from day -2 for 3 days, Monday to Wednesday,
  // and only what has ended by now counts as attended.
  const done = [
    ...tasks.filter(({ isDone }) => isDone).map(({ title }) => title),
    ...titles(-today, today + 1, company.now()).map(title => `参加${title}`),
  ]
  // From that Wednesday, 7 - 2 = 5 days ahead is next Monday, and seven days follow.
  const next = [...tasks.filter(({ isDone }) => !isDone).map(({ title }) => title), ...titles(7 - today, 7)]
  const part = (name: string, lines: string[]) => `${name}\n${lines.length ? listed(lines) : '（请填写）'}`
  return `工作周报\n\n${part('本周完成', done)}\n\n${part('下周计划', next)}\n\n${signature(question)}`
}

/** Texts that have a form of their own. */
const kinds: [kind: RegExp, write: (topic: string, question: Question) => string][] = [
  [/(?:的)?(?:通知|公告)/, notice],
  [/(?:的)?邀请函?/, invitation],
]

export const write: Skill = question => {
  // The report comes first because it needs no topic, unlike the kinds below.
  if (/周报/.test(question.text)) return weeklyReport(question)
  const kind = kinds.find(([pattern]) => pattern.test(question.text))
  const topic = kind && topicOf(question.text, kind[0])
  // Nothing is written when no kind fits or no topic remains after stripping.
  return topic && kind[1](topic, question)
}
