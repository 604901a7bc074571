import { type JiraSearchRule, jiraLog } from './rules'

const documentNumber = 'SOP单据号'
const outsideCode = '外部系统编号'

const builtIn: readonly JiraSearchRule[] = [
  {
    name: 'StartWith JIRA',
    regex: String.raw`^JIRA\s*(.*)`,
    jqlTpl: 'text ~ {1} OR summary ~ {1} OR description ~ {1}',
  },
  { name: 'key', regex: String.raw`^([A-Z]{2,})\W*(\d{2,8})$`, jqlTpl: 'key = {1}-{2}' },
  {
    name: 'ExtCode',
    regex: String.raw`(S\d{20})|(\d{10}CLOUD\d{11})|(aw.{5}\d{13})`,
    jqlTpl: `${outsideCode} ~ {0}`,
  },
  {
    name: 'SOP',
    regex: String.raw`(SR\d{11})|(\d{10}SR\d{11})|(\d{10}TPSR\d{11})`,
    jqlTpl: `${documentNumber} ~ {0}`,
  },
]

/** A rule that is no expression finds nothing, and costs the others nothing. */
function matchOf({ name, regex }: JiraSearchRule, keyword: string) {
  try {
    return regex ? new RegExp(regex, 'i').exec(keyword) : null
  } catch (error) {
    jiraLog('搜索规则无效', name, String(error))
    return null
  }
}

/** What the tracker is asked for a keyword; empty when no rule knows it. */
export function jqlOf(keyword: string, serverRules: readonly JiraSearchRule[] = []): string {
  if (!keyword) return ''
  const clauses = [...builtIn, ...serverRules].flatMap(rule => {
    const match = matchOf(rule, keyword)
    if (!match) return []
    return rule.jqlTpl.replace(/\{(\d+)\}/g, (place, group: string) =>
      Number(group) < match.length ? (match[Number(group)] ?? '') : place,
    )
  })
  if (clauses.length) jiraLog('搜索规则匹配', clauses.length)
  else jiraLog('未匹配到搜索规则')
  return clauses.join(' OR ')
}

/** The number of another system that was looked for: it says more than the issue's own key. */
export const keyInfoOf = (jql: string): string | undefined =>
  jql
    .split(' OR ')
    .find(clause => clause.includes(documentNumber) || clause.includes(outsideCode))
    ?.split('~')[1]
    ?.trim()
