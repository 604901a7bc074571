/*
 * Starts one service for the file and talks to the tracker over HTTP, the way a client would. The
 * test goes from refused issues to created ones, then reads one back as a page and finds another
 * by search.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../index'

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(() => service.stop())

const gateway = '/rest/api/zone/oauth'
const access_token = 'sample-tracker-token'
/**
 * With a body this is a POST; without one `fetch` gets undefined and sends a GET, as the search
 * needs.
 */
const read = async (path: string, body?: object) => {
  const reply = await fetch(service.url + path, body && { method: 'POST', body: JSON.stringify(body) })
  return (await reply.json()) as { code: number; data: { key?: string; issues?: { key: string }[] } }
}

test('an issue that was made in a chat is found again', async () => {
  const make = (body: object) => read(`${gateway}/issue`, { access_token, reporter: '张三', ...body })
  expect((await make({ summary: ' ' })).code).not.toBe(0)
  expect((await make({ summary: '登录慢', access_token: 'x' })).code).not.toBe(0)
  const [{ data: first }, { data: second }] = [
    await make({ summary: '登录慢' }),
    await make({ summary: '登录卡住' }),
  ]
  expect(second.key).not.toBe(first.key)
  const description = '李四：<b>登录</b>\n!https://a.example/1.png!'
  const { data: told } = await make({ summary: '有图', description })
  const issue = await (await fetch(`${service.url}/browse/${told.key}`)).text()
  // The tag typed into the description must come out as text, while the address between
  // exclamation marks must become a picture.
  expect(issue).toContain('李四：&#60;b&#62;')
  expect(issue).toContain('<img src="https://a.example/1.png"')
  const query = new URLSearchParams({ access_token, jqlRaw: 'text ~ 登录慢' })
  const { data } = await read(`${gateway}/search?${query}`)
  // The second title shares only 登录 with the searched words, so the whole phrase must match for
  // the first key to stand alone.
  expect(data.issues?.map(({ key }) => key)).toEqual([first.key])
})
