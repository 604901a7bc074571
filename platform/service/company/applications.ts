import { defaultLang } from '#common/locales'
import { inAllLanguages } from '../pages/texts/index'

type Kind = '1061' | '1301' | '1302' | '1303' | '1305'

/** Code, name, its drawing's name, its colour, and what starts it when no web page does. */
type Offered = [code: string, name: string, icon: string, colour: number, kind?: Kind]

const office: Offered[] = [
  ['attendance', '考勤打卡', 'clock-check', 0],
  ['approval', '审批中心', 'rubber-stamp', 4],
  ['reports', '工作日报', 'notebook', 6],
  ['meeting-rooms', '会议室预订', 'door', 1],
  ['survey', '问卷调查', 'list-check', 1],
  ['documents', '公文管理', 'file-text', 5],
  ['knowledge', '知识库', 'books', 6],
  ['suppliers', '供应商协同与采购寻源平台', 'building-store', 4],
  ['contracts', '合同管理', 'signature', 0],
  ['XTTOUPING001', '投屏', 'cast', 0, '1305'],
  ['XTSHIPINHY00000000', '视频会议', 'video', 2, '1061'],
]
const people: Offered[] = [
  ['training', '培训学习', 'school', 3],
  ['people', '人事服务', 'user-heart', 5],
  ['recruiting', '招聘管理', 'user-search', 2],
  ['leave', '休假申请', 'calendar-off', 1],
  ['visitors', '访客预约', 'id-badge', 3],
  ['cars', '用车申请', 'car', 2],
  ['health', '健康体检', 'heartbeat', 5],
  ['seals', '用印申请', 'writing', 7],
]
const finance: Offered[] = [
  ['expenses', '费用报销', 'receipt', 2],
  ['travel', '差旅管理', 'plane', 0],
  ['invoices', '发票助手', 'file-invoice', 3],
  ['salary', '工资条', 'wallet', 4],
  ['budget', '预算管理', 'coin', 6],
  ['contracts', '合同管理', 'signature', 0],
  ['erp', 'ERP 客户端', 'cube', 7, '1302'],
  ['erp-portal', 'ERP 门户', 'building-bank', 7, '1303'],
]
const business: Offered[] = [
  ['assets', '固定资产', 'packages', 7],
  ['sales', '销售看板', 'chart-bar', 0],
  ['goals', '目标管理', 'target', 5],
  ['warehouse', '仓储管理', 'building-warehouse', 3],
  ['launcher', '云桌面启动器', 'rocket', 6, '1301'],
]
/** Those that members may not use, but an administrator sees. */
const closed: Offered[] = [
  ['audit', '内部审计', 'shield-check', 5],
  ['archive', '档案管理', 'box', 7],
]

const groups: [id: string, name: string, code: string, offered: Offered[]][] = [
  ['1', '协同办公', 'office', office],
  ['2', '人事行政', 'people', people],
  ['3', '财务费控', 'finance', finance],
  ['4', '经营管理', 'business', business],
]

/** Those with a page elsewhere than the others. */
const ownPages: Record<string, string> = {
  approval: '/sorrel-ec-iform/sso/caslogin/BpmCenter/BpmCenter',
}

const application = (url: string, [serviceCode, serviceName, icon, colour, tqeId]: Offered) => ({
  serviceCode,
  serviceName,
  serviceNameMultiLangText: inAllLanguages(serviceName),
  serviceIcon: `${url}/static/tiles/${icon}-${colour}.svg`,
  serviceType: 1,
  url: url + (ownPages[serviceCode] ?? `/static/apps/${serviceCode}`),
  ...(tqeId && { tqeId }),
})
export type Application = ReturnType<typeof application>

/** What a company offers to its members, by category, from the service at that address; the partner's offer is small. */
export const appCategories = (
  url: string,
  tenant: string,
  { withClosed = false, language = defaultLang } = {},
) =>
  groups
    .filter((_, index) => tenant === 'xinghe2019' || index % 2 === 0)
    .map(([id, name, code, offered]) => ({
      id,
      name: inAllLanguages(name)[language] ?? name,
      code,
      type: 1,
      sub: [...offered, ...(withClosed && code === 'business' ? closed : [])].map(one =>
        application(url, one),
      ),
    }))

/** Every application that the service knows, once: some stand in several categories. */
export const applications = (url: string): Application[] => {
  const all = [...groups.flatMap(([, , , offered]) => offered), ...closed]
  return [...new Map(all.map(one => [one[0], application(url, one)])).values()]
}

/** The picture of an application; what sends notices without being one has a bell. */
export const iconOf = (url: string, code: string): string =>
  applications(url).find(({ serviceCode }) => serviceCode === code)?.serviceIcon ??
  `${url}/static/tiles/bell-0.svg`
