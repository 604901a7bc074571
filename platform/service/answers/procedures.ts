import { appCategories, applications } from '../company/applications'
import { roomsOf } from '../company/rooms'
import { formOf } from '../segments/approvals/forms'
import { quote } from './findings'
import { likeness, termsOf } from './likeness'
import type { Skill } from './question'
import { anything, wishIn } from './wishes'

/** What members want to do, and the application for it. */
const matters: [matter: RegExp, code: string][] = [
  [/报销/, 'expenses'],
  [/发票/, 'invoices'],
  [/出差|差旅/, 'travel'],
  [/请假|休假|年假|事假|病假|调休/, 'leave'],
  [/打卡|考勤|迟到/, 'attendance'],
  [/会议室/, 'meeting-rooms'],
  [/访客|来访/, 'visitors'],
  [/用车|派车/, 'cars'],
  [/用印|盖章|公章/, 'seals'],
  [/体检/, 'health'],
  [/合同/, 'contracts'],
  [/采购/, 'suppliers'],
  [/领(?:用)?(?:电脑|显示器|手机)|固定资产/, 'assets'],
  [/工资/, 'salary'],
  [/日报/, 'reports'],
  [/培训/, 'training'],
]

const wayTo: Skill = ({ company, tenant, text }) => {
  const offered = appCategories(company.url, tenant).flatMap(({ sub }) => sub)
  const known = matters.find(([pattern]) => pattern.test(text))
  const application = applications(company.url).find(({ serviceCode, serviceName }) =>
    known ? serviceCode === known[1] : text.includes(serviceName),
  )
  if (!application) return undefined
  const { serviceCode: code, serviceName: name } = application
  if (!offered.some(({ serviceCode }) => serviceCode === code)) return `您当前的企业没有开通${name}。`
  const [matter] = known?.[0].exec(text) ?? [name]
  const fields = formOf(code, tenant)?.fields.map(field => field.name)
  if (!fields) return `请在「应用」里打开${name}。`
  const rooms = code === 'meeting-rooms' ? `可以选${roomsOf(tenant).join('、')}。` : ''
  return `${matter}流程：在「应用」里打开${name}，填写${fields.join('、')}，提交后由部门负责人审批。${rooms}`
}

/** "怎么报销？" But who asks when a customer's contract was signed wants to hear of that customer. */
export const procedure: Skill = question => {
  const way = wayTo(question)
  const isMeant = wishIn(question.text) === anything || likeness(termsOf(question.text), way ?? '') >= 0.5
  return isMeant ? way : undefined
}

/** Whoever asks how or where wants the way, and not what is written about it. */
export const asksForWay = /怎么|如何|在哪|哪里|流程|步骤|想|帮我|申请|约|订|会议室有|些会议室/

/** "我的补贴什么时候到账？" "打车没有发票怎么办？" */
export const claims: Skill = question => {
  if (/没有?发票|发票.*丢|丢.*发票/.test(question.text)) return quote(question, '没有发票')
  return /到账|打款|到帐/.test(question.text) ? quote(question, '打款时间') : undefined
}

const largeCities = /北京|上海|广州|深圳/

/** What a night may cost, and which cities count as large. */
export const lodging: Skill = question => {
  if (!/住|标准|补贴/.test(question.text)) return undefined
  const city = largeCities.exec(question.text)?.[0]
  const standard = quote(question, '差旅标准')
  return city && standard ? `${city}是一线城市。\n${standard}` : standard
}
