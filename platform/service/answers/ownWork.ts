/*
 * Answers members' questions about their own open approvals, requests, tasks and annual leave.
 * Each skill first tests the wording and returns undefined if it does not fit, then reads work
 * items or records for this member and tenant and puts them into a sentence or a numbered list.
 * Leave is worked out from the dates in the requests' documents, on every call anew.
 */
import { type WorkItem, open } from '../work/workItems'
import { inYuan } from '../company/sheets/read'
import { type Question, type Skill, listed } from './question'

/**
 * Keyed by a work item's outcome, so a new outcome needs an entry here or requests would print
 * "undefined".
 */
const states = { agree: '已同意', reject: '已退回', withdrawn: '已撤回', '': '审批中' }
const describe = ({ title, content }: WorkItem) => `${title}：${content}`

const toDos: Skill = ({ company, member, tenant, text }) => {
  if (!/待办|待审批|待处理|(?:等|需要|要)我.*(?:批|处理)/.test(text)) return undefined
  const waiting = company.workItems.of(String(member), tenant).filter(({ state }) => state === open)
  return waiting.length ? `您有${waiting.length}件待办：\n${listed(waiting.map(describe))}` : '您没有待办。'
}

/** The first and the last moment of the month that somebody speaks of. */
function monthIn(text: string, now: number): { name: string; from: number; to: number } | undefined {
  // Only 上个月 fills the second group, so last tells the previous month from the current one.
  const [name, last] = /(上个?月)|这个?月|本月/.exec(text) ?? []
  const today = new Date(now)
  // Date carries months over the turn of the year: in January, at(-1) is 1 December of the year
  // before. The upper end is the first moment of the following month, which is why requests
  // compares it with < and not <=.
  const at = (months: number) => new Date(today.getFullYear(), today.getMonth() + months).getTime()
  return name ? { name, from: at(last ? -1 : 0), to: at(last ? 0 : 1) } : undefined
}

/**
 * The amount is read out of the display text, so it depends on the space before 元: "1,280.50 元"
 * gives 1280.5. An item without such an amount adds 0 to the sum.
 */
const amountIn = ({ content }: WorkItem) =>
  Number(/([\d,.]+) 元/.exec(content)?.[1]?.replaceAll(',', '') ?? 0)

/** "我的报销批了吗？" "我上个月报销了多少钱？" */
const requests: Skill = ({ company, member, tenant, text }) => {
  const isAskedForSum = /我.*(?:报销|申请|提交|发起)[了过](?:多少|几|哪些|什么)/.test(text)
  if (
    !isAskedForSum &&
    !/我(?:提交|发起|申请)的|批了吗|(?:申请|审批|报销|出差|假).*通过了吗|审批到|到哪一?步/.test(text)
  )
    return undefined
  const kinds = { 报销: 'expense', 出差: 'travel', 差旅: 'travel', 假: 'leave', 合同: 'sales' }
  // The first word in the order of kinds wins, so a text with both 报销 and 出差 is about expenses.
  // Without any of them, requests of every category are kept.
  const kind = Object.entries(kinds).find(([word]) => text.includes(word))?.[1]
  const month = monthIn(text, company.now())
  const found = company.workItems
    .startedBy(String(member), tenant)
    .filter(({ category }) => !kind || category === kind)
    .filter(({ createdAt }) => !month || (createdAt >= month.from && createdAt < month.to))
  // Without 我 the question may not be about the member at all, so finding nothing leaves it
  // unanswered instead of denying it.
  if (!found.length) return text.includes('我') ? `没有找到您${month?.name ?? ''}提交的这类申请。` : undefined
  const sum = found.reduce((total, item) => total + amountIn(item), 0)
  // A total is shown for expenses alone, and only if the question asked how much or which.
  const total = isAskedForSum && kind === 'expense' ? `，共 ${inYuan(sum)}` : ''
  const lines = found.map(item => `${describe(item)}，${states[item.outcome]}`)
  return `您${month?.name ?? ''}提交的申请${total}：\n${listed(lines)}`
}

const tasks: Skill = ({ company, member, tenant, text }) => {
  if (!/(?:我|哪些|什么|几个|未完成).*任务/.test(text)) return undefined
  // Records are listed by member, so tasks for other tenants have to be sorted out here.
  const left = company.records.list(member, 'task').filter(task => task.tenant === tenant && !task.isDone)
  const lines = left.map(({ title, due }) => (due ? `${title}，${due}截止` : title))
  return lines.length ? `您有${lines.length}个未完成的任务：\n${listed(lines)}` : '您没有未完成的任务。'
}

/** Whoever has worked here for a year. */
const yearlyLeave = 5

/** Working days from one date to another, both among them. */
export function workingDays(from: string, to: string): number {
  // Dates without a time are parsed as UTC, so the loop reads and moves the day in UTC too; local
  // time could shift the weekday. The remainder by 6 is 0 for Sunday (0) and Saturday (6): Friday
  // to the next Monday counts 2. A reversed range counts 0.
  let count = 0
  for (const day = new Date(from); day <= new Date(to); day.setUTCDate(day.getUTCDate() + 1)) {
    if (day.getUTCDay() % 6) count++
  }
  return count
}

/** Annual leave that was asked for this year, by what became of it. */
function leaveTaken({ company, member, tenant }: Question, outcome: WorkItem['outcome']): number {
  const year = String(new Date(company.now()).getFullYear())
  // A request without a document yields no fields and drops out at the test for 年假. The others
  // belong to the year of their first day, with all their working days.
  return company.workItems
    .startedBy(String(member), tenant)
    .filter(item => item.category === 'leave' && item.outcome === outcome)
    .map(({ id }) => Object.fromEntries(company.workItems.moreOf(id).document?.fields ?? []))
    .filter(({ 类型: kind, 开始日期: from }) => kind === '年假' && from?.startsWith(year))
    .reduce((sum, fields) => sum + workingDays(fields.开始日期!, fields.结束日期!), 0)
}

export function annualLeaveOf(question: Question) {
  const [taken, asked] = [leaveTaken(question, 'agree'), leaveTaken(question, '')]
  // Days still awaiting approval are already deducted: with 2 taken and 1 asked for, 5 - 2 - 1
  // leaves 2. It never falls below 0.
  return { yearly: yearlyLeave, taken, asked, left: Math.max(0, yearlyLeave - taken - asked) }
}

const leave: Skill = question => {
  // 假 alone is not enough; a word for an amount must come with it, so "我的假批了吗" is left to
  // requests.
  if (!/假/.test(question.text) || !/几天|多少|剩|余/.test(question.text)) return undefined
  const { yearly, taken, asked, left } = annualLeaveOf(question)
  const waiting = asked ? `，${asked}天正在审批` : ''
  return `您今年有${yearly}天年假，已休${taken}天${waiting}，还剩${left}天。工作满十年的同事有10天。`
}

/** What waits for the member, what he has asked for, and what he has set himself to do. */
export const workSkills: Skill[] = [leave, toDos, requests, tasks]
