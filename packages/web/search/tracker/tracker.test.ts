/*
 * Runs the real JQL, rule, token and task code; replaced are the HTTP calls, the rule service, the
 * toast and the shell's text call. Each test starts with empty storage and a newly fetched, empty
 * rule list, so none depends on a token or rule that another one left.
 */
import { generateKeyPairSync } from 'node:crypto'
import { beforeEach, expect, it, vi } from 'vitest'
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { storage } from '#common/storage'
import { http, serviceApi } from '#http'
import { Toast } from '#web/base'
import { getJiraAccessToken } from './accessToken'
import { messagesToJiraTask } from './jiraTask'
import { jqlOf, keyInfoOf } from './jql'
import { fetchJiraSearchRules, getServerJiraRules } from './rules'
import { searchJiraIssues } from './searchIssues'

vi.mock(import('#web/base'), async original => ({ ...(await original()), Toast: vi.fn() as never }))
// Reversing undoes itself, so one function both seals and opens: "token" is stored as "nekot" and
// read back as "token".
vi.mock(import('#common/shell'), async original => ({
  ...(await original()),
  askShell: (async (_name: string, { text }: { text: string }) => [...text].toReversed().join('')) as never,
}))

const { publicKey } = generateKeyPairSync('rsa', { modulusLength: 2048 })
const post = vi.spyOn(http, 'post')
const get = vi.spyOn(http, 'get')
const rules = vi.spyOn(serviceApi.pile, 'getVpaOfDigestPms')

beforeEach(async () => {
  // This forgets the recorded calls only. Answers that a test has set stay, which is why `post`
  // and `rules` get theirs again below.
  vi.clearAllMocks()
  storage.clear()
  deploymentSettings.jiraPublicKey = publicKey.export({ type: 'spki', format: 'pem' }).toString()
  // A new token takes two requests, one for a code and one for the token itself. The counts of
  // `post` calls below build on that.
  post.mockImplementation(async url => (url.endsWith('/code') ? 'code' : 'token') as never)
  rules.mockResolvedValue({ update: true, data: '[]' })
  await fetchJiraSearchRules()
})

it.each([
  ['JIRA login page', 'text ~ login page OR summary ~ login page OR description ~ login page'],
  ['jira', 'text ~  OR summary ~  OR description ~ '],
  ['JIRA $& 报销', 'text ~ $& 报销 OR summary ~ $& 报销 OR description ~ $& 报销'],
  ['abc 123', 'key = abc-123'],
  ['ABC-123456789', ''],
  ['SR12345678901', 'SOP单据号 ~ SR12345678901'],
])('asks for %s with %s', (keyword, jql) => {
  // The prefix "jira" goes in either case, and alone it leaves empty terms. "$&" would mean the
  // matched text in a replacement string, so that row proves the keyword is inserted literally.
  // "abc 123" gets a hyphen, while nine digits after one give no JQL.
  expect(jqlOf(keyword)).toBe(jql)
})

it('knows the number in another system that was looked for', () => {
  expect(keyInfoOf(jqlOf('JIRA SR12345678901'))).toBe('SR12345678901')
  expect(keyInfoOf(jqlOf('ABC-123'))).toBeUndefined()
})

it('takes the rules of the service, as far as they are sound', async () => {
  const data = JSON.stringify([
    { name: 'broken', regex: '(', jqlTpl: 'x' },
    { name: 'sprint', regex: '^第(\\d+)迭代', jqlTpl: 'sprint = {1}' },
  ])
  rules.mockResolvedValue({ update: true, data })
  await fetchJiraSearchRules()
  // "(" is no valid regular expression, yet the rule after it still works: its first group catches
  // 12, which fills {1}.
  expect(jqlOf('第12迭代', getServerJiraRules())).toBe('sprint = 12')
  rules.mockResolvedValue({ update: false, data: 'no list' })
  await fetchJiraSearchRules()
  // With `update` true and an empty list, the next test does get an issue for this same keyword.
  // Here nothing is asked.
  expect([getServerJiraRules(), await searchJiraIssues('ABC-123')]).toEqual([[], []])
  expect(get).not.toHaveBeenCalled()
})

it('asks for issues with a token that it keeps sealed for two hours', async () => {
  get.mockResolvedValue({ total: 1, issues: [{ key: 'ABC-123', fields: {} }] })
  expect(await searchJiraIssues('ABC-123')).toMatchObject([{ key: 'ABC-123' }])
  const query = new URL(get.mock.lastCall![0], 'https://tracker.example').searchParams
  expect([query.get('access_token'), query.get('jqlRaw'), atob(query.get('jql')!)]).toEqual([
    'token',
    'key = ABC-123',
    'key = ABC-123',
  ])
  expect(storage.get('JIRA_APP_2024_accessToken')).toBe('nekot')
  // The second call finds the stored token, so the count stays at the two requests of the first.
  expect([await getJiraAccessToken(), post.mock.calls.length]).toEqual(['token', 2])
  // it has expired, or the clock was set back since
  for (const expiry of [Date.now() - 1, Date.now() + 86_400_000]) {
    // A day ahead is further than the two hours a token is kept, so that expiry is refused like
    // one that has passed.
    storage.set('JIRA_APP_2024_expireAt', expiry)
    await getJiraAccessToken()
  }
  // Two requests at first and two for each refused expiry: 2 + 2 × 2 = 6.
  expect(post).toHaveBeenCalledTimes(6)
})

const message = (id: string, contentType: number, content: unknown, dateline: number) => ({
  id,
  dateline,
  from: { id: 'g1', name: '产品组' },
  fromRoster: { id: '1002', name: '李四' },
  data: { contentType, content },
})

it('begins an issue with the texts and pictures of a chat', () => {
  const opened = vi.fn()
  const end = $eventbus.hear({ openLightApp: opened })
  // A minute lies between one and the next, in this order. The last call below passes them
  // backwards, and the description still begins with the text.
  const [text, file, image] = [
    message('1', 2, '按钮点不动', 1_700_000_000_000),
    message('2', 4, { name: 'a.doc' }, 1_700_000_060_000),
    message('3', 8, { path: 'a.png' }, 1_700_000_120_000),
  ]
  messagesToJiraTask({ messages: [] })
  messagesToJiraTask({ messages: [file] })
  expect(vi.mocked(Toast).mock.calls).toEqual([['请选择要转的消息'], ['只支持文字或者图片转任务']])
  messagesToJiraTask({ messages: [image] })
  messagesToJiraTask({ messages: [image, file, text] })
  end()
  // The first opening is that of the single picture, so the two refused calls before it opened
  // nothing.
  const [single, several] = opened.mock.calls.map(([app]) => app)
  expect(single.param.summary).toBe('李四：图片')
  expect(several).toMatchObject({
    sourceId: 'jira-app',
    param: { summary: '来自：《产品组》的 2条消息转 JIRA 任务', chatName: '产品组' },
  })
  expect(several.param.description.split('\n\n').map((line: string) => line.replace(/（.*?）/, ''))).toEqual([
    '消息摘要来自：《产品组》',
    '- 李四：按钮点不动',
    '- 李四：!a.png!',
  ])
  // The file counts among the selected messages, though the summary speaks of two and the
  // description leaves it out.
  expect(several.param.$uba.data.selectedMsgIds).toEqual(['1', '2', '3'])
})
