import { fromJson, isRecord, recordsOf, textOf } from '#common/json'
import type { QueryPlan } from '#http/messageCenterRecords'
import { getTodoTimeRanges } from './timeRanges'

/** What a saved plan asks the service for, in place of category and time. */
export interface PlanQuery {
  createStartTs: number | string
  createEndTs: number | string
  catid1st: string[]
  catid2nd: string[]
  fieldKeywords: { field: string; keyword: string }[]
  docTypeId: string
  orgid: string
  transType: string
  doneType: string
}

const listIn = (value: unknown) => (Array.isArray(value) ? value.map(textOf).filter(Boolean) : [])

/** A date, or what the plan says elsewhere. */
function boundOf(date: unknown, otherwise: unknown): number | string {
  // new Date(null) would be 1970, so a missing date must not get that far.
  const time = date ? new Date(date as string).getTime() : NaN
  return Number.isNaN(time) ? textOf(otherwise) : time
}

/** Nothing for a plan that cannot be read. */
export function readPlan({ content }: QueryPlan, isDone: boolean): PlanQuery | undefined {
  const plan = fromJson(content)
  if (!isRecord(plan)) return
  const [from, to] = Array.isArray(plan.createRange) ? plan.createRange : []
  // A missing code counts as 0, which sets no bounds, so a plan's own dates apply only when its
  // code is present but empty.
  const code = textOf(plan.activeCreateTime ?? '0')
  const [createStartTs, createEndTs] = code
    ? (getTodoTimeRanges()
        .find(range => range.code === code)
        ?.getTime() ?? ['', ''])
    : [boundOf(from, plan.createStartTs), boundOf(to, plan.createEndTs)]
  return {
    createStartTs,
    createEndTs,
    catid1st: listIn(plan.catid1st),
    catid2nd: listIn(plan.catid2nd),
    fieldKeywords: recordsOf(plan.fieldKeywords).map(({ field, keyword }) => ({
      field: textOf(field),
      keyword: textOf(keyword),
    })),
    docTypeId: textOf(plan.billType),
    orgid: textOf(plan.orgId),
    transType: textOf(plan.transactionType),
    doneType: isDone ? 'todo_all_done' : 'todo_all_undone',
  }
}
