/*
 * Serves the approval centre: its page and the routes to submit, list, read, withdraw and decide
 * requests. A submission passes the checks of its form, then those for rooms or leave, and becomes
 * a work item for the manager that managerOf finds. From then on the other routes work on that
 * item. Handlers return the data of the reply and throw a Refusal with a status where something is
 * not possible.
 */
import { applications } from '../../company/applications'
import { units } from '../../company/organisation'
import { memberIn } from '../../company/posts'
import { ownTenant, tenantOf } from '../../company/tenantOf'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import { type Routes, portal } from '../../http/routes'
import { companyPage } from '../../pages/companyPage'
import { translatorFor } from '../../pages/language'
import { titleIn } from '../../work/titles'
import { type WorkItem, open } from '../../work/workItems'
import { isDecision, decide } from './decide'
import { offeredTo } from '../applicationCentre'
import { formOf, valuesIn } from './forms'
import { checkLeave } from './leave'
import page from './page.js?raw'
import request from './request.js?raw'
import { checkRoom } from './rooms'
import { contentFor, summaryOf } from './summary'

/**
 * Also stands in for a department that is unknown or has no head.
 */
const generalManager = 4001
/** Who decides at the partner's. */
const partnerHeads = [3001, 2004]

/** The head of the department; heads ask the general manager, and he his finance. */
function managerOf(call: Call): number {
  const { backend, member } = call
  const department = backend.people.get(member)?.department
  const head = units.find(({ id }) => id === department)?.heads?.[0] ?? generalManager
  // The first candidate who is not the member decides. A head of department passes over himself to
  // 4001; if 4001 is such a head, the list reads 4001, 4001, 4004 and 4004 decides. At the
  // partner's 3001 decides, and for 3001 it is 2004.
  const heads = tenantOf(call) === ownTenant ? [head, generalManager, 4004] : partnerHeads
  // Each list holds at least two different members, so somebody is always found.
  return heads.find(one => one !== member)!
}

function describe(call: Call, item: WorkItem) {
  const { backend } = call
  const nameOf = (id: string) => backend.people.get(id)?.name ?? ''
  const { id, title, state, outcome, createdAt, starter, handler } = item
  return {
    id,
    title: titleIn(title, translatorFor(call)),
    content: contentFor(call, item),
    createdAt,
    state: outcome || (state === open ? 'open' : 'ignored'),
    starter: nameOf(starter),
    handler: nameOf(handler),
  }
}

function lists(call: Call) {
  const { workItems } = call.backend
  const me = String(call.member)
  const tenant = tenantOf(call)
  // These are the items the member handles, split below by whether they are still open. What he
  // started himself is asked for separately.
  const mine = workItems.of(me, tenant)
  const describeAll = (items: WorkItem[]) => items.map(item => describe(call, item))
  return {
    waiting: describeAll(mine.filter(({ state }) => state === open)),
    done: describeAll(mine.filter(({ state }) => state !== open)),
    own: describeAll(workItems.startedBy(me, tenant)),
  }
}

/** Whoever started it or has to decide may read it. */
function document(call: Call) {
  const { workItems, people, files } = call.backend
  const item = workItems.get(call.text('id'))
  const me = String(call.member)
  // A missing item and one that is not the member's business get the same answer, so the reply
  // does not tell whether the id exists.
  if (!item || ![item.starter, item.handler].includes(me)) throw new Refusal(404, '该单据不存在或您无权查看')
  workItems.read(item.id, me)
  const starter = people.get(item.starter)
  const { name = '', departmentName = '' } = (starter && memberIn(tenantOf(call), starter)) ?? {}
  const paper = workItems.moreOf(item.id).document
  // Collects the choices of the form so that a chosen value can be told from typed text: 年假 is
  // translated for the reader, a reason stays as written. A paper without a known form gets no
  // translated values.
  const options = formOf(paper?.form ?? '', tenantOf(call))?.fields.flatMap(field => field.options ?? [])
  const t = translatorFor(call)
  // The order counts. The stored paper has fields and files of its own, so the translated fields
  // and the described files must come after it or they would be overwritten.
  return {
    ...describe(call, item),
    department: departmentName,
    starterPerson: { id: item.starter, name },
    finishedAt: item.finishedAt,
    warning: JSON.parse(item.more).warningCount > 0 && translatorFor(call)('金额超出部门预算 12%'),
    mayDecide: item.handler === me && item.state === open,
    mayWithdraw: item.starter === me && !item.outcome,
    ...paper,
    fields: paper?.fields?.map(([name, value]) => [name, options?.includes(value) ? t(value) : value]),
    files: (paper?.files ?? []).map(id => ({ id, ...files.describe(id) })),
  }
}

function submit(call: Call) {
  const { backend, member } = call
  const code = call.text('form')
  const tenantId = tenantOf(call)
  const form = formOf(code, tenantId)
  if (!form) throw new Refusal(400, '不支持的申请类型')
  // All checks throw before anything is added, so a refused request leaves no work item. The room
  // and leave checks come after valuesIn because they work on its pairs.
  const fields = valuesIn(call, form.fields)
  if (code === 'meeting-rooms') checkRoom(call, fields)
  if (code === 'leave') checkLeave(call, fields)
  // The list of invoices finds its claim by this text, which is why it is stored with the
  // document.
  const invoice = call.text('invoice').slice(0, 200)
  // describe serves as the test, with backend.files as its this. Ids for which it gives nothing
  // are dropped without a refusal.
  const files = call.texts('files').filter(backend.files.describe, backend.files)
  const application = applications(backend.url).find(({ serviceCode }) => serviceCode === code)
  // The handler is settled now, and a later change of heads does not move the request. The title
  // is stored in Chinese, such as 李四提交的休假申请, and titleIn puts it into the reader's language when
  // it is shown.
  const { id } = backend.workItems.add({
    starter: String(member),
    handler: String(managerOf(call)),
    category: form.category,
    title: `${backend.people.get(member)?.name}提交的${application?.serviceName ?? '申请'}`,
    content: summaryOf(
      form.fields,
      fields.map(([, value]) => value),
    ),
    more: {
      tenantId,
      document: { fields: [...fields, ...(invoice ? [['发票', invoice]] : [])], files, form: code },
    },
  })
  return { id }
}

const requests: Routes = {
  'GET /approvals/lists': lists,
  'GET /approvals/document': document,
  'GET /approvals/forms': call =>
    [...offeredTo(call).values()].flatMap(application => {
      const { serviceCode: code, serviceName: name } = application
      const form = formOf(code, tenantOf(call))
      // An empty array vanishes in flatMap, so applications without a form are left out.
      return form ? [{ code, name, fields: form.fields }] : []
    }),
  'POST /approvals/submit': submit,
  'POST /approvals/withdraw': call => {
    // Fails for anyone but the starter, and for a request already decided or withdrawn.
    if (!call.backend.workItems.withdraw(call.text('id'), String(call.member)))
      throw new Refusal(409, '该申请已处理')
    return {}
  },
  'POST /approvals/decide': call => {
    // The second argument of map keeps call as this for the method that is passed bare.
    const [id, outcome, opinion] = ['id', 'outcome', 'opinion'].map(call.text, call)
    if (!isDecision(outcome!)) throw new Refusal(400, '不支持的操作')
    // Only a rejection needs a reason. Checking it before decide leaves the request open for
    // another try.
    if (outcome === 'reject' && !opinion) throw new Refusal(400, '请填写退回原因')
    const refusal = decide(call, id!, outcome, opinion)
    if (refusal) throw new Refusal(409, refusal)
    return {}
  },
}

export const approvals = portal('/sorrel-ec-iform', requests, {
  'GET /sso/caslogin/BpmCenter/BpmCenter': companyPage('审批中心', request + page),
})
