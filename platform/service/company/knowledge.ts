/*
 * Answers a question from what the company knows, by looking for words in it. `knownAnswer` tries
 * the member's appointments, then his colleagues, then fixed rules, and each step returns
 * undefined to pass the question on. The order matters: `明天的会议` lists appointments, while a
 * question about `会议` without a day gets as far as the rule on rooms.
 */
import type { Backend } from '../backend'
import { meetingRooms } from './rooms'

type Company = Pick<Backend, 'appointments' | 'people' | 'now'>

/**
 * In seconds, as appointments are, while `now` gives milliseconds.
 */
const day = 86_400
const hour = (seconds: number) => new Date(seconds * 1000).toTimeString().slice(0, 5)

function appointmentsOf({ appointments, now }: Company, member: number, asked: string) {
  const word = /(今天|明天).*(会议|日程|安排)/.exec(asked)?.[1]
  if (!word) return undefined
  // Local midnight of the day asked for, in seconds; `setHours` answers in milliseconds, hence the
  // division.
  const from = new Date(now()).setHours(0, 0, 0, 0) / 1000 + (word === '明天' ? day : 0)
  const found = appointments.between(member, from, from + day)
  const lines = found.map(({ title, startTime }, at) => `${at + 1}. ${hour(startTime)} ${title}`)
  // A day without appointments is still an answer, so the search ends here.
  return lines.length ? `${word}有${lines.length}个日程：\n${lines.join('\n')}` : `${word}没有日程。`
}

function colleaguesIn({ people }: Company, member: number, asked: string) {
  const colleagues = people.colleaguesOf(member)
  const one = colleagues.find(({ name }) => asked.includes(name))
  // A name alone is enough, but within a longer question it needs one of these words; a name with
  // `请假` goes on to the rule on leave.
  if (one && (asked.trim() === one.name || /电话|手机|邮箱|部门|联系|是谁/.test(asked)))
    return `${one.name}，${one.departmentName}${one.title}，电话 ${one.mobile}，邮箱 ${one.email}。`
  const team = colleagues.filter(({ departmentName }) => asked.includes(departmentName))
  if (!team.length || !/谁|哪些人/.test(asked)) return undefined
  return `${team[0]!.departmentName}有${team.length}人：${team.map(({ name }) => name).join('、')}。`
}

/**
 * The first pattern that matches wins, so `出差报销` gets the answer on expenses, not the one on
 * travel.
 */
const rules: [RegExp, string][] = [
  [/报销|发票/, '报销流程：在「应用」里打开费用报销，填写金额和事由，部门负责人审批后三个工作日内打款。'],
  [
    /差旅|出差|住宿/,
    '一线城市住宿每晚不超过 500 元，其他城市 350 元。出差前请在「应用」里打开差旅管理提交申请。',
  ],
  [/请假|年假|休假/, '请假请在「应用」里打开休假申请，选择类型和日期，提交后由部门负责人审批。'],
  [/打卡|迟到/, '请在「应用」里打开考勤打卡，上下班打卡和以前的记录都在那里。'],
  [/会议/, `会议室请在「应用」里打开会议室预订，可以选${meetingRooms.join('、')}。`],
  [/访谈/, '整理访谈可以分三段写：背景、问题、期望，每一条附上受访者的原话。'],
  [/故事|需求/, '用户故事这样写：作为某类用户，我想做某件事，以便得到某个好处。一周做不完的，按步骤拆开。'],
]

/** What every assistant of the company can say: the member's next days, his colleagues and the company's rules. */
export const knownAnswer = (company: Company, member: number, asked: string): string | undefined =>
  appointmentsOf(company, member, asked) ??
  colleaguesIn(company, member, asked) ??
  rules.find(([pattern]) => pattern.test(asked))?.[1]
