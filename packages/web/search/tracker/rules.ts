import { fromJson, recordsOf, textOf } from '#common/json'
import { logger } from '#common/logger'
import { newestRequest } from '#common/newestRequest'
import { pageFlags } from '#common/pageFlags'
import { isError, serviceApi } from '#http'

/** The category of issues, and its tab. */
export const JIRA_CATEGORY = 'JIRA'

/** How a keyword becomes a condition of the tracker: "{0}" stands for what matched, "{1}" for its first group. */
export interface JiraSearchRule {
  name: string
  desc?: string
  regex: string
  jqlTpl: string
}

export const jiraLog = (...args: unknown[]): void => logger.info({ message: 'JIRA应用', extra: { args } })

let serverRules: JiraSearchRule[] = []
export const getServerJiraRules = (): readonly JiraSearchRule[] => serverRules
export const isJiraSearchEnabled = (): boolean => pageFlags.isJiraSearchEnabled

const ruleOf = ({ name, desc, regex, jqlTpl }: Readonly<Record<string, unknown>>): JiraSearchRule => ({
  name: textOf(name),
  desc: textOf(desc),
  regex: textOf(regex),
  jqlTpl: textOf(jqlTpl),
})

const request = newestRequest()

/** Whether the company has a tracker, and what it wants found there. */
export async function fetchJiraSearchRules(): Promise<void> {
  const isWanted = request.begin()
  const reply = await serviceApi.pile.getVpaOfDigestPms({ category: 'jira' })
  if (!isWanted()) return
  const { update, data } = isError(reply) ? {} : reply
  pageFlags.isJiraSearchEnabled = Boolean(update)
  const rules = fromJson(textOf(data) || '[]')
  serverRules = recordsOf(rules).map(ruleOf)
  if (Array.isArray(rules)) jiraLog('解析搜索规则', serverRules)
  else jiraLog('解析搜索规则失败', data)
}
