/*
 * Lets members note things for themselves or answer a survey, with nobody deciding about it. A
 * code leads to its journal, the member's earlier notes under that code and tenant tell what may
 * come next, and addNote then stores one more 'note' record. Nothing else keeps state, so the
 * daily marks and the single answer both rest on counting those records.
 */
import { ownTenant, tenantOf } from '../../company/tenantOf'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Field, area, select, valuesIn } from '../approvals/forms'

interface Journal {
  fields: Field[]
  /** What the questions are about. */
  title?: string
  about?: string
  /** Everybody answers once. */
  isOnce?: boolean
}

const degrees = ['很满意', '满意', '一般', '不满意']

const survey: Journal = {
  title: '员工食堂满意度调查',
  about:
    '食堂下个月重新招标，想听听您的意见。一共五个问题，大约一分钟。结果由行政主管何志强汇总，只公布各选项的人数。',
  fields: [
    select('您每周在食堂吃几次午饭？', '几乎每天', '两三次', '偶尔', '从不'),
    select('您对菜品的口味满意吗？', ...degrees),
    select('您对排队的时间满意吗？', ...degrees),
    select('您对价格满意吗？', ...degrees),
    area('您最希望食堂改进什么？'),
  ],
  isOnce: true,
}

/** Where members note something for themselves, or answer. */
export const journals: Record<string, Journal> = {
  attendance: { fields: [] },
  reports: { fields: [area('今天完成'), area('明天计划')] },
}

export function journalOf(call: Call, code: string): Journal | undefined {
  if (code === 'survey') return tenantOf(call) === ownTenant ? survey : undefined
  // Object.hasOwn keeps a code such as 'constructor' from finding what every object inherits.
  return Object.hasOwn(journals, code) ? journals[code] : undefined
}

export const notesOf = (call: Call, code: string) =>
  call.backend.records
    .list(call.member, 'note')
    .filter(({ application, tenant }) => application === code && tenant === tenantOf(call))

/** A working day has two marks, one at each end. Nothing when both are there. */
function nextMark(call: Call): string | undefined {
  // Days are told apart in the time zone of the running process.
  const today = new Date(call.backend.now()).toDateString()
  const marks = notesOf(call, 'attendance').filter(({ ts }) => new Date(ts).toDateString() === today)
  // The count is the index: none gives 上班, one gives 下班, two read past the end and give undefined.
  return ['上班', '下班'][marks.length]
}

/** What the member can add now: a mark by its name, or an answer. */
export function nextNote(call: Call, code: string): string | boolean | undefined {
  if (code === 'attendance') return nextMark(call)
  // An unknown code also yields true here, so addNote must look up the journal first.
  return !(journalOf(call, code)?.isOnce && notesOf(call, code).length)
}

export function addNote(call: Call) {
  const { backend, member } = call
  const application = call.text('name')
  const journal = journalOf(call, application)
  if (!journal) throw new Refusal(404, '应用不存在或已停用')
  const next = nextNote(call, application)
  if (!next) throw new Refusal(409, application === 'attendance' ? '今天已经打过下班卡' : '您已经提交过了')
  // 您对价格满意吗？ answered with 满意 is kept as 您对价格满意吗：满意, while a mark is kept as its bare name.
  const texts =
    typeof next === 'string'
      ? [next]
      : valuesIn(call, journal.fields).map(([name, value]) => `${name.replace(/？$/, '')}：${value}`)
  backend.records.add(member, 'note', { application, tenant: tenantOf(call), texts, ts: backend.now() })
  return {}
}
