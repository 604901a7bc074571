/*
 * Fills the stores with sample to-dos, notices, appointments and tasks, dated relative to the
 * `now` that is passed in. The tuples above the functions hold the content with offsets in days or
 * hours, and the functions turn these into times. Work items and notices are stored in
 * milliseconds, appointments in seconds. Notices and appointments are stored without ids, so a
 * second run would add them again.
 */
import { dated } from '../company/sheets/read'
import { ownTenant } from '../company/tenantOf'
import type { Groups } from '../im/groups'
import type { Records } from '../personal/records'
import type { Appointment, Appointments } from './appointments'
import type { Notices } from './notices'
import type { WorkItems } from './workItems'

/**
 * In milliseconds, for the to-dos and notices; the appointments reckon in hours of the day
 * instead.
 */
const hour = 3_600_000

type Fields = [name: string, value: string][]

/** starter, handler, category, title, content, hours ago, the document's fields, tags */
const items: [string, string, string, string, string, number, Fields, string[]?][] = [
  [
    ...(['2002', '1001', 'travel', '王五提交的出差申请', '杭州、宁波，{day+2}至 {day+4}'] as const),
    2,
    [
      ['目的地', '杭州、宁波'],
      ['开始日期', '{day+2}'],
      ['结束日期', '{day+4}'],
      ['预算', '4,200.00 元'],
      ['事由', '拜访两家试点客户，确认二期需求。'],
    ],
    ['2'],
  ],
  [
    ...(['3002', '1001', 'sales', '星河二期销售合同', '合同金额 860,000 元，请审批'] as const),
    5,
    [
      ['合同名称', '星河二期平台服务合同'],
      ['对方单位', '远山物流有限公司'],
      ['金额', '860,000.00 元'],
      ['事由', '分三期付款，首付 40 %。'],
    ],
    ['1', '-1'],
  ],
  [
    ...(['2001', '1001', 'expense', '李四提交的费用报销', '{month-1}交通费，共 326.50 元'] as const),
    26,
    [
      ['类型', '交通费'],
      ['金额', '326.50 元'],
      ['日期', '{month-1}'],
      ['事由', '往返客户现场联调。'],
    ],
    ['-1'],
  ],
  [
    ...(['2007', '1001', 'leave', '吴佳怡提交的休假申请', '年假，{day+8}至 {day+9}'] as const),
    50,
    [
      ['类型', '年假'],
      ['开始日期', '{day+8}'],
      ['结束日期', '{day+9}'],
      ['事由', '回家探亲，工作已交接给周子墨。'],
    ],
  ],
  [
    ...(['1001', '2001', 'travel', '张三提交的出差申请', '上海客户拜访，{day+6}至 {day+7}'] as const),
    3,
    [
      ['目的地', '上海'],
      ['开始日期', '{day+6}'],
      ['结束日期', '{day+7}'],
      ['预算', '2,600.00 元'],
      ['事由', '拜访客户，演示 2.0 版本。'],
    ],
  ],
  [
    ...(['1001', '2004', 'expense', '张三提交的费用报销', '客户招待费，共 1,280.00 元'] as const),
    30,
    [
      ['类型', '招待费'],
      ['金额', '1,280.00 元'],
      ['日期', '{day-3}'],
      ['事由', '接待来访的试点客户。'],
    ],
  ],
]

/** What waits for the people of the sample company on their first day, and what they were told. */
export function seedWork(workItems: WorkItems, notices: Notices, url: string, now: number): void {
  for (const [starter, handler, category, title, content, hours, fields, tagIds] of items) {
    // Without tags this is undefined, and spreading that adds nothing. The tags ['1', '-1'] give
    // both `tagIds` and a `warningCount` of 1, while ['2'] gives `tagIds` alone.
    const marks = tagIds && { tagIds, ...(tagIds.includes('-1') && { warningCount: 1 }) }
    // The fields and the content are dated from the same `now`, so that {day+2} means the same day
    // in the summary and in the document.
    const document = { fields: fields.map(([name, value]) => [name, dated(value, now)]) }
    workItems.store({
      starter,
      handler,
      category,
      title,
      content: dated(content, now),
      createdAt: now - hours * hour,
      more: { ...marks, document },
    })
  }
  // `as const` keeps the literal type that `NoticeAccount` asks for. The notices go through
  // `store`, not `add`, so no device is told.
  const news = { account: 'notify_app', category: 'news' } as const
  for (const member of ['1001', '2001']) {
    notices.store({
      ...news,
      member,
      title: '年度体检开始预约',
      content: '在「应用」里打开健康体检，选择机构、日期和时段即可预约。',
      createdAt: now - 20 * hour,
      business: { serviceCode: 'health', webUrl: `${url}/static/apps/health` },
    })
  }
}

/**
 * `seedAppointments` compares with this very array, so a copy with the same numbers would not
 * count as the team. The creator 2004 is absent, as `members` leaves out the creator.
 */
const team = [1001, 2001, 2002, 2003, 2005]

/** title, days from now, hour, hours long (0: the whole day), creator, members, more */
const appointments: [string, number, number, number, number, number[], object?][] = [
  ['2.0 发布评审会', -3, 14, 2, 1001, [2001, 2002, 2004], { place: '四楼会议室' }],
  ['产品周会', -14, 10, 1, 2004, team, { weekly: true, place: '四楼会议室', meetingCode: '731204556' }],
  [
    '2.0 版本评审',
    0,
    14,
    1.5,
    1001,
    [2001, 2003],
    { meetingCode: '731204563', notes: '逐条过一遍遗留问题。' },
  ],
  ['客户沙龙筹备会', 0, 16.5, 1, 3001, [1001, 3003], { place: '五楼' }],
  ['发布当天值守', 1, 0, 0, 1001, [2008]],
  ['与大客户沟通二期需求', 1, 15, 1, 3002, [1001]],
  ['设计走查', 2, 11, 0.5, 2005, [1001, 2001]],
  ['季度预算沟通会', 3, 13.5, 1, 4004, [1001, 2004], { place: '三楼小会议室' }],
]

/** What they have arranged: meetings of this week, and those that are held each week. */
export function seedAppointments(
  calendar: Appointments,
  records: Records,
  groups: Pick<Groups, 'of'>,
  now: number,
): void {
  const today = new Date(now)
  // Takes local time and lets Date carry what overflows: 16.5 hours are 990 minutes, hence 16:30,
  // and a day past the end of the month falls into the next. Going by calendar days keeps the hour
  // right when the clocks change.
  const at = (days: number, hours: number) =>
    new Date(today.getFullYear(), today.getMonth(), today.getDate() + days, 0, hours * 60).getTime() / 1000
  // Writes one record per invited member; the creator is not among them and gets none.
  const accept = ({ id, members }: Appointment) =>
    members.forEach(member => void records.add(member, 'invitation', { sid: id, pending: 1 }))
  // Days from today to the Monday two weeks before this week's. On a Wednesday this is -2 - 14 =
  // -16; a Sunday still belongs to the week that began six days earlier, which gives -20. The
  // weekly meetings thus already have past dates.
  const monday = -((today.getDay() + 6) % 7) - 14
  // The group has to exist before this runs. An undefined `groupId` would replace the default 0 in
  // `store`, and the column takes no NULL.
  const groupId = groups.of('2004').find(({ name }) => name === '产品研发部')?.gid
  // A weekly appointment repeats every seven days, so a meeting on each working day takes five of
  // them, here from 9:30 to 9:45.
  for (const days of [0, 1, 2, 3, 4]) {
    const [startTime, endTime] = [at(monday + days, 9.5), at(monday + days, 9.75)]
    const standUp = {
      title: '产品研发部晨会',
      creator: 2004,
      members: team,
      weekly: true,
      place: '工位旁',
      groupId,
    }
    accept(calendar.store({ ...standUp, startTime, endTime }))
  }
  for (const [title, days, hour, length, creator, members, more] of appointments) {
    // A length of 1.5 from 14 ends at 15:30. A length of 0 ends one second before the next
    // midnight and also sets `allDay` below.
    const times = {
      startTime: at(days, hour),
      endTime: length ? at(days, hour + length) : at(days + 1, 0) - 1,
    }
    // `more` comes last and could name another group; appointments with other members than the
    // team get 0, which means none.
    const own = { groupId: members === team ? groupId : 0, ...more }
    const stored = calendar.store({ title, creator, members, allDay: !length, ...times, ...own })
    // what lies further ahead still waits for an answer
    if (days < 2) accept(stored)
  }
}

/** title, what it was made of, whose words these are */
const tasks: [string, string[], string][] = [
  ['整理 2.0 的发布说明', ['发布说明里「消息漫游」那句可以写得更清楚一些'], '李四'],
  ['确认客户沙龙的到场名单', [], ''],
]

/**
 * These belong to member 1001, start undone and without a due date, and share one timestamp.
 */
export function seedTasks(records: Records, now: number): void {
  for (const [title, lines, from] of tasks) {
    records.add(1001, 'task', { title, lines, from, due: '', isDone: false, ts: now, tenant: ownTenant })
  }
}
