/*
 * Checks the summary route against a running service. A question to a robot and a message from one
 * are first put into a group, then a prompt holding the same words under masked names is summed
 * up. The result must leave those lines out, in Chinese as in English.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../../index'

let service: Service
beforeAll(async () => (service = await startService({})))
afterAll(() => service.stop())

test('a summary leaves out robots and what they were asked', async () => {
  const group = { to: 'group_810001_5002', type: 'groupchat' } as const
  const robotBusiness = { atRobotId: 'xinghe-robot-9001' }
  service.control.message({ ...group, from: 1001, content: { content: '@小星 谁负责发布？', robotBusiness } })
  service.control.message({ ...group, from: 'xinghe-robot-9001', content: '2.0.0-rc.3 构建成功，今天部署' })

  const lines = [
    { role: '#A', content: '  @#H 谁负责发布？' },
    { role: '#H', content: '[AI 回答]' },
    { role: '#I', content: '2.0.0-rc.3 构建成功，今天部署' },
    { role: '#A', content: '请 @#B 今天确认客户名单' },
    { role: '#B', content: '接口联调通过' },
  ]
  // One JSON object to a line, the layout that the route's pattern for the prompt expects.
  const quoted = lines.map(line => JSON.stringify(line)).join(',\n')
  async function summaryIn(locale: string) {
    const path = `/ombra-aip-service/report/rest/api/prompt/template/v1/1?locale=${locale}`
    const response = await fetch(service.url + path, {
      method: 'POST',
      headers: {
        'Content-Type': 'application/json',
        cookie: `a00=${service.control.tokens(1001).accessToken}`,
      },
      body: JSON.stringify({ variables: { prompt: `🤖\n"""\n[\n${quoted}\n]\n"""` } }),
    })
    // Reads the pieces from the raw stream without parsing the JSON, so a line break stays a
    // backslash and an n, as in the expected texts.
    const pieces = (await response.text()).matchAll(/"result":"(.*?)"[,}]/g)
    return Array.from(pieces, ([, piece]) => piece).join('')
  }
  expect(await summaryIn('zh_CN')).toBe(
    '1. #A：请#B 今天确认客户名单\\n2. #B：接口联调通过\\n🤖总结：2位同事参与了讨论，1件事有了负责人或时间。',
  )
  // Excluding full-width punctuation up to the end shows that the conclusion was translated.
  expect(await summaryIn('en_US')).toMatch(/#B: 接口联调通过\\n🤖Summary: [^：，。]+$/)
})
