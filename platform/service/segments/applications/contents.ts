/*
 * Turns built-in texts into rows to read, by the code of an application. Tables are lines with
 * cells parted by bars, and articles are titles and texts in turn; both are split when somebody
 * asks for them. The lookup tries the tables, then the single news items, then the articles, and
 * the first that knows the code decides.
 */
import { news } from '../../company/news'

/** What there is to read in applications, by their codes: the first line names the columns. */
const tables: Record<string, string> = {
  documents: `文号 | 标题 | 日期
星河发〔2026〕18 号 | 关于调整上下班时间的通知 | 12 月 21 日
星河发〔2026〕17 号 | 关于成立质量改进小组的决定 | 12 月 9 日
星河发〔2026〕15 号 | 2027 年度预算编制办法 | 11 月 24 日`,
  training: `课程 | 讲师 | 时间
信息安全必修课 | 施宇航 | 每周二 16:00
写好一份需求文档 | 张三 | 1 月 6 日 14:00
新员工入职培训 | 秦雅婷 | 1 月 11 日 9:30`,
  recruiting: `职位 | 部门 | 进展
高级后端工程师 | 产品研发部 | 面试中 3 人
渠道经理 | 市场销售部 | 简历筛选中
行政专员 | 综合管理部 | 已发录用通知`,
  invoices: `发票 | 金额 | 状态
杭州西湖宾馆 住宿费 | 1,120.00 元 | 已报销
中国铁路 电子客票 | 326.50 元 | 未报销
四季餐饮 餐费 | 486.00 元 | 未报销`,
  salary: `月份 | 应发 | 实发
2026 年 11 月 | 18,000.00 元 | 14,862.35 元
2026 年 10 月 | 18,000.00 元 | 14,862.35 元
2026 年 9 月 | 18,600.00 元 | 15,301.80 元`,
  budget: `项目 | 全年预算 | 已使用
差旅费 | 480,000 元 | 72 %
服务器与云资源 | 1,200,000 元 | 88 %
市场活动 | 650,000 元 | 54 %`,
  sales: `客户 | 合同金额 | 阶段
星河二期 | 860,000 元 | 合同审批
远山物流 | 420,000 元 | 商务谈判
青禾教育 | 180,000 元 | 已签约`,
  goals: `目标 | 负责人 | 完成
2.0 版本按期发布 | 张三 | 85 %
客户续约率达到 90 % | 陈思琪 | 88 %
线上故障减少一半 | 钱思远 | 60 %`,
  warehouse: `物品 | 仓库 | 库存
办公电脑 | 总部一层 | 12 台
会议终端 | 总部一层 | 5 台
宣传册 | 五楼储物间 | 1,400 本`,
  audit: `项目 | 负责人 | 状态
差旅费抽查 | 许静雯 | 进行中
账号权限复核 | 施宇航 | 已完成`,
  archive: `档案 | 年份 | 位置
销售合同 | 2025 年 | 档案室 A-12
会议纪要 | 2025 年 | 档案室 B-03`,
}

/** Titles and what stands below them. */
const articles: Record<string, string> = {
  knowledge: `怎么申请测试环境？
给运维工程师郑浩然发消息，说明项目和用途，当天开通。
怎么连接会议室的大屏？
把桌上的视频线接到电脑，大屏会自动切换过来。
新同事的账号什么时候能用？
入职当天 9:00 自动开通，初始密码由人事经理告知。`,
  people: `开具在职证明
到综合管理部找秦雅婷，当天可取。
社保和公积金
每月 15 日缴纳，明细在工资条中查看。
年假
工作满一年 5 天，满十年 10 天，在“休假申请”中提交。`,
  policies: `上下班时间
9:00 至 18:00，午休 12:00 至 13:30，可弹性半小时。
差旅标准
一线城市住宿每晚不超过 500 元，其他城市 350 元。
信息安全
不在公司以外的设备上保存客户资料，离开座位时锁屏。`,
  news: `2.0 版本进入最后一轮验证
产品研发部本周完成全量回归，预计下周正式发布。
客户沙龙报名过半
沙龙将在公司五楼多功能厅举行，欢迎同事报名协助。`,
  report: `本周进展
2.0 版本完成 42 项回归用例，剩余 3 个问题正在修复。
下周计划
完成发布评审，准备值守安排和客户通知。`,
  robotGuide: `把机器人加入群
打开群设置，选择“群机器人”，添加后复制它的地址。
让机器人发消息
向该地址提交文字内容，消息会立即出现在群里。`,
}

/**
 * With columns, a row has one cell for each of them; without, it is a title and the text below it.
 */
interface Contents {
  columns?: string[]
  rows: string[][]
}

const lines = (text: string) => text.split('\n')

/** Of an application that has something to read. */
export function contentsOf(code: string): Contents | undefined {
  // The code may be any word, and hasOwn keeps one such as constructor from finding what objects
  // inherit.
  if (Object.hasOwn(tables, code)) {
    // The first line becomes the columns, so documents gives three columns and three rows. The bar
    // parts cells only with a space on both sides.
    const [columns, ...rows] = lines(tables[code]!).map(line => line.split(' | '))
    return { columns, rows }
  }
  const article = news.find(one => one.code === code)
  if (article) return { rows: [[article.title, article.text]] }
  if (!Object.hasOwn(articles, code)) return undefined
  const all = lines(articles[code]!)
  return { rows: all.flatMap((title, index) => (index % 2 ? [] : [[title, all[index + 1]!]])) }
}

/** Where members note something for themselves: what the fields of a note are called. */
export const journals: Record<string, string[]> = {
  attendance: [],
  reports: ['今天完成', '明天计划'],
  survey: ['最满意的地方', '希望改进的地方'],
}

/** Pages without an application of their own. */
export const titles: Record<string, string> = {
  policies: '公司制度',
  news: '星河早报',
  ...Object.fromEntries(news.map(({ code }) => [code, '星河早报'])),
  report: '工作周报',
  robotGuide: '群机器人使用说明',
}
