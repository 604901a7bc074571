import { inAllLanguages } from '../pages/texts/index'

/** A kind of to-do or notice. Those without a parent stand in the strip, the others below them. */
export interface Category {
  cid: string
  parent?: string
  name: string
}

const category = (cid: string, name: string, parent?: string): Category => ({ cid, parent, name })

export const todoCategories = [
  category('approval', '审批'),
  category('travel', '出差申请', 'approval'),
  category('expense', '费用报销', 'approval'),
  category('contract', '合同'),
  category('sales', '销售合同', 'contract'),
  category('people', '人事'),
  category('leave', '休假', 'people'),
  category('group', '群组'),
]

export const noticeCategories = {
  notify_app: [
    category('schedule', '日程'),
    category('invitation', '日程邀请', 'schedule'),
    category('news', '公司公告'),
    category('approvalResult', '审批结果'),
  ],
  notify_alarm: [category('server', '服务监控'), category('budget', '预算预警')],
}

/** What a member decided about a category of his lists. */
export interface CategoryPlace {
  id: string
  sortNum: number
  visible: boolean
}

/** The categories as clients store them, in the member's order, with what waits in each. */
export function describeCategories(
  kind: string,
  categories: Category[],
  places: CategoryPlace[],
  countOf: (cid: string) => number,
) {
  return categories.map(({ cid, parent, name }, index) => {
    const id = `${kind}-${cid}`
    const place = places.find(known => known.id === id)
    return {
      id,
      cid,
      pcid: parent ?? '0',
      ytenantId: 'xinghe2019',
      code: cid,
      source: 'sample',
      defName: name,
      i18n: inAllLanguages(name),
      sortNum: place?.sortNum ?? categories.length - index,
      visible: Number(place?.visible ?? true),
      createTs: index + 1,
      totalCount: countOf(cid),
    }
  })
}
