/*
 * Answers questions asked in English, drawing on the same calendar, work items, directory and
 * forms as the Chinese skills. answerInEnglish deals with greetings and thanks first, then walks
 * the skills table from the top until an entry both matches and returns text. The order of that
 * table therefore decides which reading of an ambiguous question wins. Chinese source texts pass
 * through t, while names of people and departments stay as they are.
 */
import { appCategories } from '../company/applications'
import { readSheet } from '../company/sheets/read'
import { tables } from '../company/sheets/xinghe'
import { ownTenant } from '../company/tenantOf'
import { translator } from '../pages/language'
import { formOf } from '../segments/approvals/forms'
import { type WorkItem, open } from '../work/workItems'
import { datesIn, titleIn } from '../work/titles'
import type { Assistant } from './assistants'
import { agendaOf, timeOf } from './calendar'
import { colleaguesFor, teamIn } from './colleagues'
import { annualLeaveOf } from './ownWork'
import { type Question, type Skill, listed } from './question'

const t = translator('en_US')

/** Names of colleagues and departments stay Chinese, so that words alone tell. */
export const isEnglish = (text: string): boolean =>
  (text.match(/[a-z]{2,}/gi) ?? []).length > 2 * (text.match(/[一-龥]+/g) ?? []).length

/**
 * The first match wins, and the last pattern accepts any character, so a question without a day
 * word means today. This is also why the lookup in agenda can assert a result.
 */
const days: [said: RegExp, name: string, first: number][] = [
  [/tomorrow/i, 'tomorrow', 1],
  [/yesterday/i, 'yesterday', -1],
  [/today|./i, 'today', 0],
]

function agenda(question: Question): string {
  const [, name, first] = days.find(([said]) => said.test(question.text))!
  const found = agendaOf(question, first).map(({ title, place, allDay, startTime, endTime }) => {
    const time = allDay ? 'All day' : `${timeOf(startTime)}–${timeOf(endTime)}`
    return `${time} ${title}${place && ` (${place})`}`
  })
  return found.length ? `Planned for ${name}:\n${listed(found)}` : `Nothing is planned for ${name}.`
}

const described = ({ title, content }: WorkItem) => `${titleIn(title, t)} (${datesIn(content, 'en_US')})`

/**
 * The skills table tries requests before this, since "approved" also contains the "approv" that
 * leads here.
 */
function waiting({ company, member, tenant }: Question): string {
  const found = company.workItems.of(String(member), tenant).filter(({ state }) => state === open)
  const lines = found.map(described)
  return lines.length ? `This awaits you:\n${listed(lines)}` : 'Nothing awaits you.'
}

const states = { agree: 'approved', reject: 'returned', withdrawn: 'taken back', '': 'awaiting approval' }
/**
 * A question that mentions expenses gets only those; any other gets everything the member has
 * started.
 */
function requests({ company, member, tenant, text }: Question): string {
  const found = company.workItems
    .startedBy(String(member), tenant)
    .filter(({ category }) => category === 'expense' || !/expense/i.test(text))
  // An empty outcome is a key of its own in states, so an undecided request reads "awaiting
  // approval".
  const lines = found.map(item => `${described(item)}: ${states[item.outcome]}`)
  return lines.length ? `You have asked for:\n${listed(lines)}` : 'You have not asked for any.'
}

function leave(question: Question): string {
  const { yearly, taken, asked, left } = annualLeaveOf(question)
  return `You have ${yearly} days of annual leave this year. ${taken} are taken, ${asked} await approval, and ${left} are left.`
}

/**
 * A person named in the text takes precedence over a department. With neither found it returns
 * undefined, and the patterns further down the table still get their turn.
 */
const colleagues: Skill = question => {
  const found = colleaguesFor(question).find(({ name }) => question.text.includes(name))
  if (found) return `${found.name}, ${found.departmentName}: phone ${found.mobile}, email ${found.email}`
  const team = teamIn(question)
  return team.length
    ? `${team.length} people work in ${team[0]!.departmentName}: ${team.map(({ name }) => name).join(', ')}`
    : undefined
}

/**
 * The goals sheet is read for ownTenant alone; under any other tenant the member is told that
 * there are none.
 */
function goals({ company, tenant }: Question): string {
  if (tenant !== ownTenant) return 'This company has written down no goals.'
  const { rows } = readSheet(tables.goals!, company.now())
  return `This is how far our goals are:\n${listed(rows.map(({ cells }) => cells.join(', ')))}`
}

/** What members want to do, and the application for it. */
const matters: [matter: RegExp, code: string][] = [
  [/clock|attendance/i, 'attendance'],
  [/leave|holiday|day off/i, 'leave'],
  [/expense|reimburse/i, 'expenses'],
  [/room/i, 'meeting-rooms'],
  [/trip|travel/i, 'travel'],
  [/visitor/i, 'visitors'],
  [/\bcar\b/i, 'cars'],
  [/payslip|salary/i, 'salary'],
]

const procedure: Skill = ({ company, tenant, text }) => {
  // The first matter that fits decides the application. Without one the result is undefined, which
  // lets "Where is my meeting tomorrow?" pass from the "where" entry on to agenda.
  const code = matters.find(([matter]) => matter.test(text))?.[1]
  if (!code) return undefined
  // The applications come grouped by category, so they are flattened before the search. Only what
  // the current tenant is offered can be recommended.
  const offered = appCategories(company.url, tenant).flatMap(({ sub }) => sub)
  const application = offered.find(({ serviceCode }) => serviceCode === code)
  if (!application) return 'Your present company does not offer this.'
  const name = `“${t(application.serviceName)}”`
  // Without a form for this code, fields is undefined and the answer stops at opening the
  // application.
  const fields = formOf(code, tenant)?.fields.map(field => `“${t(field.name)}”`)
  return fields
    ? `Open ${name} among the applications, fill in ${fields.join(', ')} and send it. Your manager decides.`
    : `Open ${name} among the applications.`
}

/**
 * Kept in Chinese as source text; t renders it when a hotel question is answered.
 */
const policy = '一线城市住宿每晚不超过 500 元，其他城市 350 元。'

/** The first that fits answers. */
const skills: [said: RegExp, answer: Skill][] = [
  [/hotel|per night/i, () => t(policy)],
  [/[一-龥]/, colleagues],
  [/(?:how many|days|left).*(?:leave|holiday)/i, leave],
  [/approved|my (?:requests|expenses)/i, requests],
  [/await|approv|to-?dos?\b/i, waiting],
  [/project|progress|goals?\b/i, goals],
  [/how|where|want|book/i, procedure],
  [/meeting|plan|calendar|schedule|event|today|tomorrow/i, agenda],
  [/./, procedure],
]

/**
 * Translated once, when the module loads. suggestionsAfter compares these strings with the last
 * question to leave out the one just asked.
 */
export const englishExamples = ['今天有哪些会议？', '我有哪些待办？'].map(source => t(source))

/** What the company has written is told as it stands. */
export function answerInEnglish({ name }: Assistant, question: Question): string {
  const { text } = question
  const examples = `“${englishExamples.join('” or “')}”`
  // No Latin letters may follow the greeting, so "Hi!" is greeted while "Hi, who is on leave?"
  // goes on to the skills.
  if (/^(?:hello|hi|hey|good \w+)\b[^a-z]*$/i.test(text))
    return `Hello, I am ${name}. You can ask me ${examples}`
  if (/^(?:thanks?|thank you|ok(?:ay)?)\b/i.test(text)) return 'You are welcome.'
  for (const [said, answer] of skills) {
    // A matching pattern does not end the search: an answer of undefined moves on to the next
    // entry. The final catch-all tries procedure, so a bare "expenses" still finds its
    // application.
    const found = said.test(text) && answer(question)
    if (found) return found
  }
  return `I cannot help with that. You can ask me ${examples}`
}
