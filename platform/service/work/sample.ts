import { type Notices } from './notices'
import { type WorkItems } from './workItems'

const hour = 3_600_000

/** starter, handler, category, title, content, hours ago, tags */
const items: [string, string, string, string, string, number, string[]?][] = [
  ['2002', '1001', 'travel', '王五提交的出差申请', '杭州、宁波，12 月 28 日至 30 日', 2, ['2']],
  ['3002', '1001', 'sales', '星河二期销售合同', '合同金额 860,000 元，请审批', 5, ['1', '-1']],
  ['2001', '1001', 'expense', '李四提交的费用报销', '11 月交通费，共 326.50 元', 26, ['-1']],
  ['2007', '1001', 'leave', '吴佳怡提交的休假申请', '年假 2 天', 50],
  ['1001', '2001', 'travel', '张三提交的出差申请', '上海客户拜访，1 月 4 日至 5 日', 3],
  ['1001', '2004', 'expense', '张三提交的费用报销', '客户招待费，共 1,280.00 元', 30],
]

/** What waits for the people of the sample company on their first day, and what they were told. */
export function seedWork(workItems: WorkItems, notices: Notices, now: number): void {
  for (const [starter, handler, category, title, content, hours, tagIds] of items) {
    const more = tagIds && { tagIds, ...(tagIds.includes('-1') && { warningCount: 1 }) }
    workItems.store({ starter, handler, category, title, content, createdAt: now - hours * hour, more })
  }
  const news = { account: 'notify_app', category: 'news' } as const
  for (const member of ['1001', '2001']) {
    notices.store({
      ...news,
      member,
      title: '元旦放假安排',
      content: '1 月 1 日至 3 日放假，共 3 天，1 月 4 日上班。',
      createdAt: now - 20 * hour,
    })
  }
}
