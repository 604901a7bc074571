import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { talkingRobots, robotPool } from '../company/robots'
import { type Service, startService } from '../index'
import { TestClient } from '../testing/client'
import { TestDevice, type TestFrame } from '../testing/imClient'
import { newsOf } from './matters'

let service: Service
let device: TestDevice
let client: TestClient
beforeAll(async () => {
  // a Monday
  service = await startService({ now: () => new Date('2026-03-02T11:00:00').getTime() })
  device = await TestDevice.connect(service, 1001)
  client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
})
afterAll(async () => {
  device.close()
  await service.stop()
})

let asked = 0
/** An assistant with a conversation of its own. */
async function write(account: string, content: string): Promise<string> {
  const to = `${account}.zeq.drumlet@pubaccount.im.xinghe.example`
  device.send(4176, { id: `a${asked++}`, to, type: 'pubaccount', contentType: 2, content })
  return (JSON.parse(String((await device.next(4176)).content)) as { content: string }).content
}

/** A robot that speaks through the assistant's page, or its assistant itself. */
async function ask(digitalCode: string, msg: string, chatId = '1', visitor = {}) {
  const response = await fetch(`${service.url}/ombra-aip-vpa/apiregister/apppro/v1/robot/chat`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', cookie: client.cookie, ...visitor },
    body: JSON.stringify({ msg, chatId, digitalCode }),
  })
  const events = (await response.text())
    .split('\n\n')
    .filter(Boolean)
    .map(line => JSON.parse(line.slice('data: '.length)) as Record<string, unknown>)
  return { text: events.map(({ result }) => result).join(''), chatId: String(events.at(-1)?.chatId) }
}
/** What all of them know. */
const know = (text: string) => write('ipa_8001', text)

const unknown = '帮不上忙'

test.each([
  ['今天有哪些会议？', '4个日程', '14:00–15:30 2.0 版本评审'],
  ['我今天有哪些会？', '4个日程'],
  ['我今天还有什么会？', '今天还有2个日程：\n1. 14:00–15:30 2.0 版本评审'],
  ['今天上午还有会吗', '没有其他日程了'],
  ['明天下午有安排吗', '15:00–16:00 与大客户沟通二期需求'],
  ['李四今天有空吗', '李四今天', '14:00–15:30'],
  ['2.0 版本评审几点？', '会议号 731204563'],
  ['查一下李四的电话', '13800002001'],
  ['谁负责测试？', '赵六'],
  ['产品研发部有哪些人？', '产品研发部有10人：张三、李四'],
  ['我还有几天年假', '还剩5天'],
  ['我有哪些待办？', '王五提交的出差申请'],
  ['我的报销批了吗？', '1,280.00 元，审批中'],
  ['我这个月报销了多少钱', '共 1,280.00 元'],
  ['我上个月报销了多少钱', '没有找到您上个月提交的'],
  ['怎么报销？', '报销流程', '费用报销'],
  ['会议室有哪些', '五楼多功能厅'],
  ['四楼会议室今天上午有空吗？', '四楼会议室：10:00–11:00 已预订'],
  ['今天下午五楼多功能厅有人用吗', '五楼多功能厅：'],
  ['今天哪个会议室有空', '六楼天狼星会议室：空闲'],
  ['帮忙看看谁值班', '周一值班：李四'],
  ['几点上班？', '9:00 至 18:00', '下月起改为 8:30 至 17:30'],
  ['关于调整上下班时间的通知', '自 2026 年 4 月起，上下班时间由 9:00 至 18:00 调整为 8:30 至 17:30'],
  ['回滚步骤是什么？', '停止新版本的流量'],
  ['发布检查表里谁负责回滚？', '回滚脚本演练，负责人：郑浩然'],
  ['星河二期合同金额多少', '860,000'],
  // what names a thing weighs more than how such things are done
  ['远山物流的合同多少钱？', '《远山物流有限公司》（销售看板）：\n合同金额：860,000 元'],
  ['中岳制造的合同金额是多少？', '420,000 元'],
  ['青禾教育的合同什么时候签的？', '签订日期：2 月 12 日'],
  ['远山物流的合同批了吗？', '阶段：合同审批'],
  ['天河集团的合同多少钱？', unknown],
  // a list, whole, or nothing
  ['2.0 版本有哪些需求？', '《2.0需求说明.md》', '消息漫游：登录后同步', '会话列表：', '文库：'],
  ['公司有哪些客户？', '远山物流有限公司，', '海棠连锁，'],
  ['2.0 版本有哪些问题？', unknown],
  ['谁负责发布？', '负责人：张三'],
  ['2.0版本发布谁负责？', '负责人：张三'],
  ['发布什么时候开始？', '月底周三 20:00'],
  ['客户沙龙什么时候？', '月底周四 14:00'],
  ['发布说明写好了吗？', '发布说明定稿，负责人：张三，状态：进行中'],
  ['回归测试通过了吗？', '第二轮回归', '通过 125 条'],
  ['差旅费预算还剩多少？', '剩余：134,400 元'],
  ['打印纸多少钱一箱？', '128 元 / 箱'],
  ['生日会几点？', '秦雅婷2月26日在“星河科技全员群”里说', '周四下午四点'],
  ['安装包签名了吗？', '安装包已经签名'],
  ['下次体验走查什么时候？', '《群公告》（体验改进小组）', '本周三 15:00'],
  ['谁招聘后端工程师？', '招聘负责人：尤嘉豪'],
  ['餐厅在几楼？', '一楼餐厅'],
  ['招聘进展怎么样？', '进展：面试中 3 人'],
  ['公司有多少人？', '24位同事'],
  ['老板是谁？', '朱建国'],
  // whole parts, and no heading without what it is about
  ['2.0 版本发布说明', '联系人\n产品：张三'],
  ['员工手册在哪？', '《员工手册.docx》（文库 > 星河科技全员群）', '三个工作日内打款。\n……'],
  // near, and yet no answer
  ['今天谁请假了？', unknown, '换个词'],
  ['工资什么时候发？', '打开工资条'],
  ['What is planned for tomorrow?', 'Planned for tomorrow', '15:00–16:00 与大客户沟通二期需求'],
  ['What is the phone number of 李四?', '李四, 产品研发部: phone 13800002001'],
  ['How many days of leave are left?', '5 are left'],
  ['Have my expenses been approved?', '1,280.00', 'awaiting approval'],
  ['How do I ask for leave?', 'Open “Leave”', '“First day”'],
  ['Will it rain?', 'cannot help', 'Which meetings are there today?'],
  ['明天会下雨吗', unknown, '怎么报销？', '我还有几天年假？'],
])('%s', async (question, ...expected) => {
  const answer = await know(question)
  for (const part of expected) expect(answer).toContain(part)
})

test('a story is split in whatever words it is told', async () => {
  for (const told of [
    '拆分用户故事：客户希望能导出聊天记录',
    '帮我把“客户希望导出聊天记录”拆成用户故事',
    '请将客户希望导出聊天记录拆分成用户故事',
  ]) {
    expect(await write('ipa_8002', told)).toContain('作为客户，我想用最简单的一种方式导出聊天记录')
  }
  expect(await write('ipa_8002', '拆分用户故事：在线预约体检')).toContain(
    '作为用户，我想用最简单的一种方式在线预约体检',
  )
  expect(await write('ipa_8002', '帮我拆分：批量导出报表')).toContain('最简单的一种方式批量导出报表')
  expect(await write('ipa_8002', '张三手上有哪些需求？')).not.toContain('小故事')
  const unclear = await write('ipa_8002', '把“搜索太慢，客服每天要等五分钟”拆成用户故事')
  expect(unclear).toContain('请写明谁想做什么')
})

test('the assistant for travel knows when money comes, and what to do without a bill', async () => {
  expect(await write('ipa_8003', '我上周的出差补贴什么时候到账？')).toContain('三个工作日内打款')
  expect(await write('ipa_8003', '打车没有发票怎么办？')).toContain('付款记录')
  expect(await write('ipa_8003', '去上海出差的住宿标准是多少？')).toContain('500')
})

test('leave that was asked for counts by its working days', async () => {
  const values = { 类型: '年假', 开始日期: '2026-03-06', 结束日期: '2026-03-09', 事由: '搬家' }
  await client.request('POST', '/sorrel-ec-iform/approvals/submit', { form: 'leave', values })
  expect(await know('我还有几天年假')).toContain('2天正在审批，还剩3天')
  expect(await know('Which of my requests are approved?')).toContain('Mar 6 – Mar 9')
})

test('nobody is told of documents, bills and meetings of others', async () => {
  const own = device
  device = await TestDevice.connect(service, 3005)
  const [document, bill, day] = [
    await know('回滚步骤是什么？'),
    await know('星河二期合同金额多少'),
    await know('李四今天有空吗'),
  ]
  device.close()
  device = own
  expect(document + bill).not.toMatch(/停止新版本|合同金额 860,000/)
  expect(day).toContain('14:00–15:30')
  expect(day).not.toContain('评审')
})

test('each assistant says what it is for, and can do whatever it suggests', async () => {
  const introductions = new Set<string>()
  async function check(say: (text: string) => Promise<string>) {
    const introduction = await say('你能做什么')
    introductions.add(introduction)
    const examples = [...introduction.matchAll(/^- (.+)$/gm)].map(([, example]) => example!)
    expect(examples).toHaveLength(2)
    for (const example of examples) expect(await say(example), introduction).not.toContain(unknown)
  }
  const accounts = ['ipa_8001', 'ipa_8002', 'ipa_8003', 'claw_9001']
  for (const id of accounts) await check(text => write(id, text))
  const robots = [...robotPool, ...talkingRobots].filter(({ robotType }) => robotType === 3)
  await Promise.all(robots.map(({ robotId }) => check(async text => (await ask(robotId, text)).text)))
  expect(introductions.size).toBe(accounts.length + robots.length)
})

test.each([
  ['zh_CN', /帮不上忙/],
  ['zh_TW', /帮不上忙/],
  ['en_US', /cannot help|^[^a-z]*$/],
])('what the assistant’s pages suggest in %s is answered so', async (locale, unknown) => {
  const { data } = await client.request(
    'POST',
    `/ombra-aip-vpa/apiregister/apppro/v1/listAllWelcomeAndHelp?locale=${locale}`,
    {},
  )
  const { welcome, helpItem } = data as {
    welcome: { content: string }[]
    helpItem: { children: { description: string[] }[] }[]
  }
  const questions = [
    ...welcome.map(({ content }) => content),
    ...helpItem.flatMap(({ children }) => children.flatMap(({ description }) => description)),
  ]
  expect(questions.length).toBeGreaterThan(10)
  const others = [
    // somebody without documents or requests of his own, and somebody who works for the partner
    { cookie: `a00=${service.control.tokens(3005).accessToken}` },
    { tenantid: 'lanhai2021' },
  ]
  for (const visitor of others) {
    const answers = await Promise.all(questions.map(question => ask('', question, '1', visitor)))
    expect(questions.filter((_, index) => unknown.test(answers[index]!.text))).toEqual([])
  }
})

test('a card’s rows are asked for by their places', async () => {
  const { chatId } = await ask('', '列表', 'talk')
  expect((await ask('', '第2个', chatId)).text).toContain('明天有')
})

test('a robot fills a text with what it was asked for', async () => {
  expect((await ask('9101', '写一个周六停电的通知')).text).toMatch(/^关于周六停电的通知\n[^]*产品研发部 张三/)
  expect((await ask('9101', '写客户沙龙筹备会的邀请函')).text).toContain('16:30')
  expect((await ask('9102', '明天下午三点开会')).text).toContain('开会：have a meeting')
})

test('a robot tells a group nothing that was said in another one', async () => {
  const ask = async (content: string) => {
    const robotBusiness = { atRobotId: 'xinghe-robot-9001' }
    const to = 'group_810001_5002'
    service.control.message({ from: 1001, to, type: 'groupchat', content: { content, robotBusiness } })
    const isCard = ({ body }: TestFrame) => String(body.content).includes('/stream/')
    await vi.waitFor(() => expect(device.frames.some(isCard)).toBe(true))
    const [card] = device.frames.splice(device.frames.findIndex(isCard), 1)
    const address = /[^"\\]+\/stream\/[^"\\]+/.exec(String(card!.body.content))![0]
    const headers = { vlt_access_token: service.control.tokens(1001).accessToken }
    const stream = await (await fetch(address, { method: 'POST', headers })).text()
    return [...stream.matchAll(/^data: \{"result":"(.*)"\}$/gm)].map(([, piece]) => piece).join('')
  }
  expect(await know('客户沙龙有多少人报名？')).toContain('86 人')
  expect(await ask('客户沙龙有多少人报名？')).toMatch(/^(?!.*86 人).+/)
  expect(await ask('弱网重发的问题谁在跟？')).toContain('李四')
})

test('the matters of a talk are whole sentences, what is settled first', () => {
  const long = `${'接口已经联调完成，剩下的部分依赖测试环境。'.repeat(4)}周三下班前可以交付。`
  const talk: [string, string][] = [
    ['A', '新版图标已经换好'],
    ['B', '弱网重发的问题请 #C 负责，周四中午前给结论'],
    ['C', '收到，我下午先复现'],
    ['A', '好的'],
    ['E', `${'哈'.repeat(50)}，真快`],
    ['D', long],
  ]
  const matters = newsOf(
    talk.map(([speaker, text]) => ({ speaker, text })),
    5,
  )
  expect(matters.map(({ speaker, text }) => [speaker, text])).toEqual([
    ['B', '弱网重发的问题请 #C 负责，周四中午前给结论（C：我下午先复现）'],
    ['D', '接口已经联调完成，剩下的部分依赖测试环境。周三下班前可以交付。'],
    ['A', '新版图标已经换好'],
    ['E', `${'哈'.repeat(50)}，真快`],
  ])
})

test('the news of a talk are the latest, and everybody’s', () => {
  const talk: [string, string][] = [
    ['A', '发布说明我今天下班前定稿'],
    ['A', '周三上午十点请大家确认客户名单'],
    ['B', '新包已经装上，先跑一轮冒烟'],
    ['B', '冒烟通过，开始全量回归'],
    ['C', '图标换好了'],
    ['A', '发布说明已经定稿，今天发出'],
  ]
  const news = newsOf(
    talk.map(([speaker, text]) => ({ speaker, text })),
    3,
  )
  expect(news.map(({ text }) => text)).toEqual([
    '周三上午十点请大家确认客户名单',
    '冒烟通过，开始全量回归',
    '图标换好了',
  ])
})
