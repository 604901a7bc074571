/*
 * Finds people for a question: one by name, the member's own head, a department, or whoever holds
 * a post. The list comes from the directory as seen in the current tenant, and only teamIn falls
 * back to the wider one. The skills run in the order of colleagueSkills, and each returns
 * undefined to pass the question on.
 */
import { memberIn, unitsOf } from '../company/posts'
import { likeness, termsOf } from './likeness'
import type { Question, Skill } from './question'

type Person = { name: string; departmentName: string; title: string; mobile: string; email: string }

const contactOf = ({ name, departmentName, title, mobile, email }: Person) =>
  `${name}，${departmentName}${title}，电话 ${mobile}，邮箱 ${email}。`

/** As they are known where the question is asked. */
export const colleaguesFor = ({ company, member, tenant }: Question) =>
  company.people.colleaguesOf(member).map(one => memberIn(tenant, one))

/** Whose department is named: one of this company, else of the other. */
export function teamIn(question: Question) {
  const { company, member, text } = question
  const isNamed = ({ departmentName }: Person) => text.includes(departmentName)
  const here = colleaguesFor(question).filter(isNamed)
  return here.length ? here : company.people.colleaguesOf(member).filter(isNamed)
}

const byName: Skill = question => {
  const { text } = question
  const found = colleaguesFor(question).find(({ name }) => text.includes(name))
  // A name alone is not enough inside a longer sentence: "is this person free today" has to reach
  // the calendar skills, which are asked later.
  const isAsked =
    found && (text.trim() === found.name || /电话|手机|邮箱|部门|职位|联系|是谁|负责(?:什么|哪)/.test(text))
  return isAsked ? contactOf(found) : undefined
}

const ownHead: Skill = question => {
  const { member, tenant, text } = question
  if (!/我的?(?:部门)?(?:领导|上级|主管|负责人|经理)/.test(text)) return undefined
  const colleagues = colleaguesFor(question)
  const department = colleagues.find(({ id }) => id === member)?.department
  // Only the first head of the member's department counts. If the department or its head cannot be
  // found, the result is undefined and the next skill is asked.
  const headId = unitsOf(tenant).find(({ id }) => id === department)?.heads?.[0]
  const head = colleagues.find(({ id }) => id === headId)
  return head && (head.id === member ? `您就是${head.departmentName}的负责人。` : contactOf(head))
}

const department: Skill = question => {
  const { text } = question
  const team = teamIn(question)
  // Stands before the team check, because a question about the whole company need not name a
  // department.
  if (/(?:公司|我们)(?:一共|总共)?有(?:多少|几个?)(?:人|员工|同事)/.test(text)) {
    return `公司有${colleaguesFor(question).length}位同事，在「通讯录」里可以按部门查看。`
  }
  if (!team.length || !/谁|哪些人|几个人|多少人|成员/.test(text)) return undefined
  return `${team[0]!.departmentName}有${team.length}人：${team.map(({ name }) => name).join('、')}。`
}

/** "谁负责测试？" */
const byPost: Skill = question => {
  const { text } = question
  if (!/谁|找哪位/.test(text)) return undefined
  // The verbs are blanked out so that only the post is compared: 谁负责测试 keeps 谁 and 测试.
  const terms = termsOf(text.replace('老板', '总经理').replace(/负责|[找问管做]/g, ' '))
  const ranked = colleaguesFor(question).map(person => ({ person, rank: likeness(terms, person.title) }))
  // 0.7 is the floor, and ties are all told. Ranks 0.8, 0.8 and 0.5 give two people; 0.6 and 0.4
  // give nobody.
  const best = Math.max(0.7, ...ranked.map(({ rank }) => rank))
  const found = ranked.filter(({ rank }) => rank >= best).map(({ person }) => person)
  return found.length ? found.map(contactOf).join('\n') : undefined
}

/** Whom the member works with, and how to reach them. */
export const colleagueSkills: Skill[] = [byName, ownHead, department, byPost]
