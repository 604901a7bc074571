/** How the sample company is built, and who belongs to it from outside. */

/** The level above the departments. */
export const topLevel = 666666

export interface OrganisationUnit {
  id: number
  name: string
  shortName?: string
  parent: number
  heads?: number[]
  /** Who works here besides the members whose own department it is. */
  staff?: number[]
  /** They do so beside their own post. */
  isPartTime?: boolean
  /** AI agents, by the ids of their accounts. */
  agents?: string[]
}

export const units: OrganisationUnit[] = [
  { id: 10, name: '产品与技术中心', parent: topLevel },
  { id: 20, name: '市场与客户中心', parent: topLevel },
  { id: 3, name: '综合管理部', parent: topLevel, heads: [4001], agents: ['ipa_8003'] },
  { id: 1, name: '产品研发部', parent: 10, heads: [2004], agents: ['ipa_8002'] },
  { id: 2, name: '市场销售部', parent: 20, heads: [3001] },
  { id: 101, name: '客户端组', parent: 1, staff: [2001, 2009] },
  {
    id: 102,
    name: '平台架构与基础服务组',
    shortName: '平台架构组',
    parent: 1,
    heads: [2006],
    staff: [2002, 2006, 2008],
  },
  { id: 103, name: '用户增长专项组', parent: 1, staff: [1001, 2005, 2007], isPartTime: true },
]

/** Those of the partner's company, which is small. */
export const partnerUnits: OrganisationUnit[] = [
  { id: 201, name: '联合实验室', parent: topLevel, heads: [2004] },
  { id: 202, name: '项目孵化部', parent: topLevel, heads: [3001] },
  { id: 203, name: '综合财务部', parent: topLevel, heads: [4004] },
]

/** What its members do there, by their ids: department and title. */
export const partnerPosts: Record<number, [department: number, title: string]> = {
  1001: [201, '产品顾问'],
  2004: [201, '主任'],
  3001: [202, '负责人'],
  3002: [202, '活动负责人'],
  4004: [203, '财务负责人'],
}

/** Partners who have accounts of the company. The first manages them. */
export const outsiders = {
  managers: [1001],
  kinds: [
    { cateId: '11', cateName: '渠道伙伴', members: [3007] },
    { cateId: '12', cateName: '外部顾问', members: [3006] },
    { cateId: '13', cateName: '供应商', members: [] },
  ] as { cateId: string; cateName: string; members: number[] }[],
  /** Whom they see of the company. */
  contacts: [3001, 3004, 1001],
}

export const isOutsider = (member: number): boolean =>
  outsiders.kinds.some(({ members }) => members.includes(member))
