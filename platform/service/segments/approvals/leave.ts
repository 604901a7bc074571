/*
 * Checks the days of a leave request and throws a 409 Refusal when they clash or exceed the
 * allowance; a plain return means that nothing speaks against them.
 */
import { annualLeaveOf, workingDays } from '../../answers/ownWork'
import { tenantOf } from '../../company/tenantOf'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { translatorFor } from '../../pages/language'

/** Refuses days that were asked for already, and more of the yearly leave than is left. */
export function checkLeave(call: Call, fields: [string, string][]): void {
  const { backend, member } = call
  const { workItems } = backend
  const tenant = tenantOf(call)
  const { 类型: kind, 开始日期: from = '', 结束日期: to = '' } = Object.fromEntries(fields)
  // Dates are compared as text, with both ends included: a leave until 2027-01-05 clashes with one
  // from 2027-01-05. An empty outcome blocks the days like an agreed one; any other outcome leaves
  // them free.
  const isTaken = workItems
    .startedBy(String(member), tenant)
    .filter(({ category, outcome }) => category === 'leave' && (outcome === '' || outcome === 'agree'))
    .map(({ id }) => Object.fromEntries(workItems.moreOf(id).document?.fields ?? []))
    .some(other => (other.开始日期 ?? '') <= to && (other.结束日期 ?? '') >= from)
  if (isTaken) throw new Refusal(409, '这段时间您已经申请过休假')
  if (kind !== '年假') return
  const { yearly, left } = annualLeaveOf({ company: backend, member, tenant, text: '' })
  // The start date alone picks the measure: what is left for a leave that begins this year, the
  // whole yearly amount otherwise.
  const isThisYear = from.startsWith(String(new Date(backend.now()).getFullYear()))
  const [days, rest] = [workingDays(from, to), isThisYear ? left : yearly]
  if (days <= rest) return
  const values = { days: String(days), rest: String(rest) }
  throw new Refusal(409, translatorFor(call)('年假还剩{rest}天，这里申请了{days}天', values))
}
