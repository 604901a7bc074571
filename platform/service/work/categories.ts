/** A kind of to-do or notice. Those without a parent stand in the strip, the others below them. */
export interface Category {
  cid: string
  parent?: string
  name: string
  english: string
}

const category = (cid: string, name: string, english: string, parent?: string): Category => ({
  cid,
  parent,
  name,
  english,
})

export const todoCategories = [
  category('approval', '审批', 'Approvals'),
  category('travel', '出差申请', 'Business trips', 'approval'),
  category('expense', '费用报销', 'Expenses', 'approval'),
  category('contract', '合同', 'Contracts'),
  category('sales', '销售合同', 'Sales contracts', 'contract'),
  category('people', '人事', 'Personnel'),
  category('leave', '休假', 'Leave', 'people'),
  category('group', '群组', 'Groups'),
]

export const noticeCategories = {
  notify_app: [
    category('schedule', '日程', 'Schedule'),
    category('invitation', '日程邀请', 'Invitations', 'schedule'),
    category('news', '公司公告', 'Company news'),
    category('approvalResult', '审批结果', 'Decisions'),
  ],
  notify_alarm: [category('server', '服务监控', 'Servers'), category('budget', '预算预警', 'Budget')],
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
  return categories.map(({ cid, parent, name, english }, index) => {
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
      i18n: { zh_CN: name, zh_TW: name, en_US: english },
      sortNum: place?.sortNum ?? categories.length - index,
      visible: Number(place?.visible ?? true),
      createTs: index + 1,
      totalCount: countOf(cid),
    }
  })
}
