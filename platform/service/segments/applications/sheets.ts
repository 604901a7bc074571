/*
 * Builds the table or the articles that a member reads under an application code. sheetOf tries
 * the sources in a fixed order: news, the own tenant's salary, then the articles and tables of the
 * company the member works for. A table whose code is in current passes through a function that
 * lays live state over the written rows, such as work items, training notes or the member's
 * number. Those functions return new sheets and leave the one they are given as it is.
 */
import type { Backend } from '../../backend'
import { news } from '../../company/news'
import * as partner from '../../company/sheets/lanhai'
import { type Row, type Sheet, dated, readArticles, readSheet } from '../../company/sheets/read'
import * as own from '../../company/sheets/xinghe'
import { ownTenant, tenantOf } from '../../company/tenantOf'
import type { Call } from '../../http/call'
import { type WorkItem, documentAddress, open } from '../../work/workItems'
import { payslip } from './payslip'

/**
 * The document keeps its fields as pairs of name and value. An item without a document gives an
 * empty object, so whoever reads a name from it must reckon with undefined.
 */
const valuesOf = ({ workItems }: Backend, { id }: WorkItem): Record<string, string | undefined> =>
  Object.fromEntries(workItems.moreOf(id).document?.fields ?? [])

/**
 * An outcome wins over the state, and an item closed without one counts as ignored. The result is
 * the key into signing, stages and claimed, so a new outcome needs an entry in all three.
 */
const stateOf = ({ outcome, state }: WorkItem) => outcome || (state === open ? 'open' : 'ignored')

/**
 * The same number picks the month and goes to payslip, where 3 and 6 months ago get the higher
 * bonus.
 */
const payslips = ({ member, backend }: Call): Sheet => ({
  columns: ['月份', '应发', '实发'],
  rows: [1, 2, 3, 4, 5, 6].map(ago => payslip(member, dated(`{month-${ago}}`, backend.now()), ago)),
})

/** Each member has things of his own, with his number on them. */
const assets = ({ member }: Call, { columns, rows }: Sheet): Sheet => ({
  columns,
  rows: rows.map(row => ({ ...row, cells: row.cells.map(cell => cell.replace('{me}', String(member))) })),
})

const signing = { open: '审批中', agree: '已同意', reject: '已退回', ignored: '已忽略', withdrawn: '已撤回' }

/** What the approvals know comes before what was signed long ago. Its paper is for those who deal with it. */
function contracts(call: Call, { columns, rows }: Sheet): Sheet {
  const { workItems } = call.backend
  const asked = workItems.askedIn('contracts', tenantOf(call)).map((item): Row => {
    const {
      合同名称: name = item.title,
      对方单位: partnerName = '',
      金额: amount = '',
    } = valuesOf(call.backend, item)
    // Starter and handler are kept as strings, hence the conversion. Others get no link, because
    // the document route would answer them with 404.
    const isInvolved = [item.starter, item.handler].includes(String(call.member))
    return {
      cells: [name, partnerName, amount, signing[stateOf(item)]],
      ...(isInvolved && { href: documentAddress('', item.id) }),
    }
  })
  return { columns, rows: [...asked, ...rows] }
}

const stages = {
  open: '合同审批',
  agree: '已签约',
  reject: '合同修改',
  ignored: '合同审批',
  withdrawn: '已撤回',
}

/** How far a deal is, the approvals know best. */
export function dealsIn(company: Backend, tenant: string, { columns, rows }: Sheet): Sheet {
  const asked = company.workItems.askedIn('contracts', tenant)
  return {
    columns,
    rows: rows.map(row => {
      const [customer = '', amount = '', stage = ''] = row.cells
      // Deal and contract share no id: the customer must equal what was typed as 对方单位, character
      // by character. If several contracts name the same customer, the first from askedIn sets the
      // stage; if none does, the written stage stays.
      const contract = asked.find(item => valuesOf(company, item).对方单位 === customer)
      return { ...row, cells: [customer, amount, contract ? stages[stateOf(contract)] : stage] }
    }),
  }
}

/**
 * A claim that was rejected, ignored or withdrawn reads 未报销 again, which gives the invoice its
 * link to the form back.
 */
const claimed = { open: '报销中', agree: '已报销', reject: '未报销', ignored: '未报销', withdrawn: '未报销' }

/** What has not been claimed leads to the form for it, filled in as far as it says. */
function invoices(call: Call, { columns, rows }: Sheet): Sheet {
  const claims = call.backend.workItems.startedBy(String(call.member), tenantOf(call))
  return {
    columns,
    rows: rows.map(row => {
      const [invoice = '', amount = '', known = ''] = row.cells
      // 发票 is not a field of the expenses form; submit appends it to the document when an invoice
      // is sent along.
      const claim = claims.find(item => valuesOf(call.backend, item).发票 === invoice)
      const state = claim ? claimed[stateOf(claim)] : known
      const { 类型 = '', 开票日期 = '' } = Object.fromEntries(row.facts ?? [])
      // The keys are the field names of the expenses form, and invoice is what makes the page open
      // that form at once. An amount written as ¥1,280.00 becomes 1280.00, since valuesIn would
      // get NaN from the sign and the comma.
      const filled = { 类型, 金额: amount.replace(/[^\d.]/g, ''), 日期: 开票日期, 事由: invoice, invoice }
      const href = `/static/apps/expenses?${new URLSearchParams(filled)}`
      return {
        ...row,
        cells: [invoice, amount, state],
        ...(state === '未报销' && { act: { kind: 'claim', href } }),
      }
    }),
  }
}

/**
 * Gives the note itself, or undefined where there is none.
 */
export const hasJoined = ({ backend, member }: Call, course: string) =>
  backend.records
    .list(member, 'note')
    .find(({ application, texts }) => application === 'training' && texts[0] === course)

const courses = (call: Call, { columns = [], rows }: Sheet): Sheet => ({
  columns: [...columns, '报名'],
  rows: rows.map(row => {
    const [course = '', teacher] = row.cells
    // The row for the teacher carries no act, and the page draws its button from act, so a teacher
    // is not offered a place in the course.
    if (teacher === call.backend.people.get(call.member)?.name)
      return { ...row, cells: [...row.cells, '您主讲'] }
    const isIn = Boolean(hasJoined(call, course))
    return {
      ...row,
      cells: [...row.cells, isIn ? '已报名' : '可报名'],
      act: { kind: isIn ? 'leave' : 'join' },
    }
  }),
})

/** What is true of the member, or has changed since a list was written. */
const current: Record<string, (call: Call, sheet: Sheet) => Sheet> = {
  assets,
  contracts,
  sales: (call, sheet) => dealsIn(call.backend, tenantOf(call), sheet),
  invoices,
  training: courses,
}

/** What there is to read in an application of the company for which the member works. */
export function sheetOf(call: Call, code: string): Sheet | undefined {
  const isOwn = tenantOf(call) === ownTenant
  const { tables, articles } = isOwn ? own : partner
  const now = call.backend.now()
  const article = news.find(one => one.code === code)
  // A sheet without columns is shown as articles to read at once, not as a table.
  if (article) return { rows: [{ cells: [article.title], text: article.text }] }
  if (code === 'salary' && isOwn) return payslips(call)
  if (Object.hasOwn(articles, code)) return readArticles(articles[code]!, now)
  // Undefined tells the caller that nothing is written under this code, which differs from a sheet
  // with no rows.
  if (!Object.hasOwn(tables, code)) return undefined
  const sheet = readSheet(tables[code]!, now)
  return Object.hasOwn(current, code) ? current[code]!(call, sheet) : sheet
}

/** Pages without an application of their own. */
export const titles: Record<string, string> = {
  policies: '公司制度',
  news: '星河早报',
  ...Object.fromEntries(news.map(({ code }) => [code, '星河早报'])),
  report: '工作周报',
  robotGuide: '群机器人使用说明',
}
