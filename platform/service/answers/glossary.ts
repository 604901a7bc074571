/*
 * Answers a question that contains a known term with that term in Chinese and English, one line
 * for each. A fixed list and the names of the company's applications are brought into the same
 * shape, so one filter serves both.
 */
import { applications } from '../company/applications'
import type { Skill } from './question'

const terms: Record<string, string> = {
  版本发布: 'release',
  发布说明: 'release notes',
  灰度发布: 'staged rollout',
  回滚: 'rollback',
  回归测试: 'regression test',
  冒烟测试: 'smoke test',
  预发环境: 'staging environment',
  测试环境: 'test environment',
  需求评审: 'requirements review',
  用户故事: 'user story',
  消息漫游: 'message roaming',
  会话列表: 'conversation list',
  群公告: 'group announcement',
  文库: 'document library',
  待办: 'to-do',
  日程: 'appointment',
  会议: 'meeting',
  开会: 'have a meeting',
  会议室: 'meeting room',
  会议纪要: 'minutes',
  值班: 'on-call duty',
  审批: 'approval',
  合同: 'contract',
  续约率: 'renewal rate',
  周活跃用户: 'weekly active users',
  客户沙龙: 'customer salon',
}

/** The company's own words in both languages, those of its applications among them. */
export const lookUp: Skill = ({ company, text }) => {
  const named = applications(company.url).map(
    ({ serviceName, serviceNameMultiLangText: names }) => [serviceName, names.en_US ?? ''] as const,
  )
  const asked = text.toLowerCase()
  // english is tested first because includes with an empty text is true for every question. Both
  // sides are lowered, so "Smoke Test" finds 冒烟测试.
  const found = [...Object.entries(terms), ...named].filter(
    ([chinese, english]) => english && (asked.includes(chinese) || asked.includes(english.toLowerCase())),
  )
  // "会议室" needs no line for "会议"
  const whole = found.filter(([term]) => !found.some(([other]) => other !== term && other.includes(term)))
  // Where no term occurred the result is undefined rather than an empty text.
  return whole.length ? whole.map(([chinese, english]) => `${chinese}：${english}`).join('\n') : undefined
}
