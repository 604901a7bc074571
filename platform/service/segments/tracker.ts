/*
 * Plays the company's issue tracker for the client. Two routes check the client's secret and hand
 * out a code, then a token for that code; the search and create routes want this token in
 * `access_token`. Created issues are kept in the company record `issues` and are read in front of
 * the fixed rows as one list, which the search, the lookup of a key and the issue's page share.
 */
import { timingSafeEqual } from 'node:crypto'
import { decryptText } from '../account/keys'
import { type Issue, companyRecord, setCompanyRecord } from '../company/records'
import { ownTenant } from '../company/tenantOf'
import type { Call } from '../http/call'
import { escaped } from '../http/markup'
import { Refusal } from '../http/reply'
import { open, portal } from '../http/routes'
import { page } from '../pages/companyPage'

const rows: Issue[] = [
  [
    'XH-1204',
    '登录页在深色主题下看不清提示文字',
    'bug',
    '处理中',
    '李四',
    '赵六',
    '切换到深色导航后，登录页输入框里的提示文字与背景几乎同色。',
  ],
  [
    'XH-1198',
    '产品路线图导出后缺少最后一列',
    'bug',
    '待处理',
    '王五',
    null,
    '导出为表格时，“负责人”一列没有写入文件。页面上显示正常。',
  ],
  [
    'XH-1176',
    '会话搜索支持按发送人筛选',
    'bolt',
    '已完成',
    '张三',
    '王五',
    '在会话中搜索时，可以只看某一位同事发的消息。',
  ],
  [
    'XH-1150',
    '报销单附件上传失败时给出原因',
    'bolt',
    '处理中',
    '钱思远',
    '李四',
    '附件过大或格式不支持时，说明原因和允许的范围。',
  ],
]

/**
 * Newest first, because the create route puts each issue in front; a company with no record yet
 * gets an empty list.
 */
const createdIn = ({ backend }: Call) => companyRecord(backend.database, ownTenant, 'issues') ?? []
const issuesIn = (call: Call) => [...createdIn(call), ...rows]

/**
 * Read once at load, so the times worked out for the fixed rows do not move with the clock.
 */
const now = Date.now()
const hour = 3_600_000

/**
 * An issue without its own time gets one from its place in the list: index 0 is 7 hours before
 * `now`, index 3 is 28 hours before.
 */
function issueOf(
  url: string,
  [key, summary, type, status, reporter, assignee, , created]: Issue,
  index: number,
) {
  const icon = (name: string) => `${url}/static/icons/${name}.svg`
  return {
    key,
    fields: {
      summary,
      project: { avatarUrls: { '48x48': icon('briefcase') } },
      issuetype: { iconUrl: icon(type) },
      status: { name: status },
      priority: { iconUrl: icon('arrow-up') },
      reporter: { displayName: reporter },
      assignee: assignee ? { displayName: assignee } : null,
      updated: new Date(created ?? now - (index + 1) * 7 * hour).toISOString(),
    },
  }
}

/** "key = XH-1" names an issue; any other condition looks for its words in the title. */
function fits([key, summary]: Issue, condition: string): boolean {
  // `key = XH-1204` splits into the field `key` and the value `XH-1204`. The operator is matched
  // but not used: the field alone decides between an exact key and a part of the title, both
  // without regard to case.
  const [, field = '', , value = ''] = /^(\S+)\s*([=~])\s*(.*)$/.exec(condition.trim()) ?? []
  if (field === 'key') return key.toLowerCase() === value.toLowerCase()
  return summary.toLowerCase().includes(value.trim().toLowerCase())
}

const accessToken = 'sample-tracker-token'

/** Pictures of a chat stand between "!". */
const withPictures = (text: string) =>
  escaped(text).replace(/!(https?:\/\/[^\s!]+)!/g, '<img src="$1" alt="">')

/** The client proves itself with its secret and the time, sealed for this service. */
function checkClient({ backend, fields }: Call): void {
  // The part before the first colon is the secret.
  const text = decryptText(backend.keys.identity, String(fields.clientSecret))
  const given = Buffer.from(text.split(':')[0] ?? '')
  const secret = Buffer.from(backend.settings.jiraClientSecret)
  // `timingSafeEqual` throws on buffers of unequal length, so the lengths are compared first and
  // both cases end in the same 401.
  if (given.length !== secret.length || !timingSafeEqual(given, secret))
    throw new Refusal(401, '客户端未授权')
}

/** The company's issue tracker, behind its gateway. */
export const tracker = portal('', {
  'POST /rest/api/auth/code': open(call => {
    checkClient(call)
    return 'sample-code'
  }),
  'POST /rest/api/auth/accessToken': open(call => {
    checkClient(call)
    if (call.text('authorizationCode') !== 'sample-code') throw new Refusal(401, '授权码无效')
    return accessToken
  }),
  'GET /rest/api/zone/oauth/search': open(call => {
    if (call.text('access_token') !== accessToken) throw new Refusal(401, '令牌无效')
    // One condition that fits is enough: `key = XH-1204 OR text ~ 附件` finds the issue with that
    // key and those with that word in the title.
    const conditions = call.text('jqlRaw').split(' OR ')
    // Issues are shaped before they are filtered, so that `index` is the place in the full list
    // and a narrower search does not change an issue's time.
    const issues = issuesIn(call)
      .map((row, index) => ({ row, issue: issueOf(call.backend.url, row, index) }))
      .filter(({ row }) => conditions.some(condition => fits(row, condition)))
      .map(({ issue }) => issue)
    return { total: issues.length, issues }
  }),
  'POST /rest/api/zone/oauth/issue': open(call => {
    if (call.text('access_token') !== accessToken) throw new Refusal(401, '令牌无效')
    const summary = call.text('summary').trim().slice(0, 200)
    if (!summary) throw new Refusal(400, '标题不能为空')
    const created = createdIn(call)
    // Numbers go on from the highest fixed row, XH-1204: the first created issue is XH-1205, and
    // with two stored the next is XH-1207. This stays unique as long as created issues are not
    // removed from the record.
    const key = `XH-${1205 + created.length}`
    const description = call.text('description').slice(0, 20_000)
    const reporter = call.text('reporter').slice(0, 50)
    const issue: Issue = [key, summary, 'bug', '待处理', reporter, null, description, call.backend.now()]
    setCompanyRecord(call.backend.database, ownTenant, 'issues', [issue, ...created])
    return { key }
  }),
  'GET /browse/:key': open(call => {
    const row = issuesIn(call).find(([key]) => key === call.params.key)
    if (!row) throw new Refusal(404, '没有这个问题', undefined, 404)
    const [key, summary, , state, reporter, assignee, description] = row
    return page(call, `${key} ${summary}`, t => {
      const facts = [
        ['状态', t(state)],
        ['报告人', reporter],
        ['指派给', assignee || t('未指派')],
        ['描述', description ?? ''],
      ] as const
      // Facts with no text leave no line. `withPictures` escapes a value before it puts in its own
      // `img` tags; the other way round, those tags would be shown as text.
      const list = facts
        .filter(([, value]) => value)
        .map(([name, value]) => `<dt>${t(name)}</dt><dd>${withPictures(value)}</dd>`)
      return `<dl class="facts">${list.join('')}</dl>`
    })
  }),
})
