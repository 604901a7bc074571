/*
 * Turns a keyword into JQL by the service's rules and sends it to the tracker's search with an
 * access token. Every issue of one answer gets the same `_showKeyInfo`, since that is read from
 * the JQL and not from the issue.
 */
import { getJiraDomain } from '#common/appConfig'
import { textToBase64 } from '#common/base64'
import { reportUsage } from '#common/shell'
import { http, isError } from '#http'
import { withQuery } from '#http/address'
import type { FoundIssue } from '../types'
import { getJiraAccessToken } from './accessToken'
import { jqlOf, keyInfoOf } from './jql'
import { getServerJiraRules, isJiraSearchEnabled } from './rules'

export const jiraOAuthPath = '/rest/api/zone/oauth'
const fields = 'summary,project,issuetype,status,assignee,priority,updated,reporter'

/** The tracker's issues for a keyword. Keywords that no rule knows ask nothing; without an answer it rejects. */
export async function searchJiraIssues(keyword: string): Promise<readonly FoundIssue[]> {
  const jql = isJiraSearchEnabled() ? jqlOf(keyword, getServerJiraRules()) : ''
  // A disabled search ends here too, so it costs neither a usage report nor a token.
  if (!jql) return []
  reportUsage({ dtxt: 'korvane_jira' })
  const address = `${getJiraDomain()?.host}${jiraOAuthPath}/search?access_token=${await getJiraAccessToken()}`
  const query = { jql: textToBase64(jql), startAt: 0, jqlRaw: jql, fields }
  const reply = await http.get<{ total?: number; issues?: FoundIssue[] }>(withQuery(address, query), {
    option: { notMultiple: true },
  })
  // `http.get` can resolve with an error; without this throw a failure would look like an empty
  // result.
  if (isError(reply)) throw reply
  const _showKeyInfo = keyInfoOf(jql)
  return (reply?.issues ?? []).map(issue => ({ ...issue, _showKeyInfo }))
}
