import { OPCODE } from '#im/client/opcode'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../../index'
import { TestClient } from '../../testing/client'
import { TestDevice } from '../../testing/imClient'

let service: Service
let groupId = ''
beforeAll(async () => {
  service = await startService({ conversations: false })
  groupId = service.control.createGroup({ name: '小组', owner: 1001, members: [2001, 2002] }).id
})
afterAll(() => service.stop())

async function ask(member: number, path: string, body?: object) {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(member).accessToken}`
  const address = `/sorrel-ec-link${path}?imGroupId=${groupId}`
  const { code, data } = await client.request(body ? 'POST' : 'GET', address, body)
  return { code, data: data as never }
}
const pages = '/zul-wh/groupapp'

test('a member has one voice in a poll, and outsiders have none', async () => {
  await ask(2001, `${pages}/poll`, { question: '吃什么？', options: '面\n饭\n面\n' })
  const read = async () => {
    const { data } = await ask(2001, `${pages}/group`)
    const [poll] = (data as { polls: { id: string; options: { text: string; voters: string[] }[] }[] }).polls
    return { id: poll!.id, voices: poll!.options.map(({ text, voters }) => [text, ...voters].join(' ')) }
  }
  const { id } = await read()
  const vote = (member: number, option: number, isChosen = true) =>
    ask(member, `${pages}/poll/vote`, { id, option, isChosen })
  await vote(2001, 0)
  await vote(2002, 0)
  await vote(2001, 1)
  // once more, because the answer was lost
  await vote(2001, 1)
  expect((await read()).voices).toEqual(['面 王五', '饭 李四'])
  await vote(2001, 1, false)
  expect((await vote(3001, 1)).code).not.toBe(0)
  expect((await read()).voices).toEqual(['面 王五', '饭'])
})

test('a new poll is told in the chat, from where it opens, by those who may speak there', async () => {
  const reader = await TestDevice.connect(service, 2002)
  const start = (member: number) =>
    ask(member, `${pages}/poll`, { question: '几点？', options: '一点\n两点' })
  expect((await start(2001)).code).toBe(0)
  const { from, content } = await reader.next(OPCODE.CHATGROUP_MESSAGE.SEND)
  expect(String(from)).toContain('/2001')
  const { extend } = JSON.parse(String(content)) as { extend: string }
  const { customData } = JSON.parse(extend) as { customData: { digestI18n: object; webUrl: string } }
  expect(customData.digestI18n).toMatchObject({ zh_CN: '[群投票] 几点？', en_US: '[Polls] 几点？' })
  const group = new URL(customData.webUrl).searchParams.get('groupId')
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(2002).accessToken}`
  const { data } = await client.request('GET', `/sorrel-ec-link${pages}/group?groupId=${group}`)
  expect(data).toMatchObject({ polls: [{ question: '几点？' }, {}] })

  reader.close()

  const owner = await TestDevice.connect(service, 1001)
  await owner.rest('POST', `mucbanned/${groupId}`)
  expect((await start(2002)).code).toBe(403)
  await owner.rest('POST', `remove/mucbanned/${groupId}`)
  owner.close()
})

test('administrators alone switch applications off', async () => {
  const turnOff = (member: number) => ask(member, `${pages}/app`, { code: 'XTQUNTOUPIAO001', isShown: false })
  const apps = async () => {
    const { data } = await ask(2001, '/group/pc/appList')
    return (data as { groupAppList: { appName: string }[] }).groupAppList.map(({ appName }) => appName)
  }
  expect((await turnOff(2001)).code).not.toBe(0)
  expect(await apps()).toEqual(['群投票', '群日历'])
  await turnOff(1001)
  expect(await apps()).toEqual(['群日历'])
})
