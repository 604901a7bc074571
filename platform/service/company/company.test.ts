import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../index'
import { TestDevice } from '../testing/imClient'

let service: Service
const now = new Date('2026-03-02T00:10:00').getTime()
beforeAll(async () => {
  service = await startService({ now: () => now })
})
afterAll(() => service.stop())

interface Digest {
  jid: string
  sessionVersion: number
  readedVersion: number
  lastMessage: string
}

test('a new member of staff finds weeks of talk, in order, and something unread', async () => {
  const device = await TestDevice.connect(service, 1001)
  const { list } = (await device.rest('GET', 'contactsmessage/digests?startDate=0')) as { list: Digest[] }
  const own = list.find(entry => entry.jid.startsWith('1001.'))
  expect(own).toBeDefined()
  expect(list.length).toBeGreaterThan(12)
  expect(list.filter(entry => entry.sessionVersion > entry.readedVersion).length).toBeGreaterThan(1)

  for (const { jid } of list) {
    const kind = jid.includes('@conference')
      ? 'groupchat'
      : jid.includes('@pubaccount')
        ? 'pubaccount'
        : 'user'
    const history = await device.rest(
      'GET',
      `msghistory/${kind}/${jid.split('.zeq')[0]}/version/0/-1?size=500`,
    )
    const times = (history as { list: { ts: number }[] }).list.map(item => item.ts)
    expect(times.length).toBeGreaterThan(0)
    expect(times).toEqual(times.toSorted((a, b) => b - a))
    expect(times[0]).toBeLessThanOrEqual(now)
  }
  device.close()
})

test('the assistant answers', async () => {
  const device = await TestDevice.connect(service, 1001)
  const to = 'ipa_8001.zeq.drumlet@pubaccount.im.xinghe.example'
  device.send(4176, { id: 'a1', to, type: 'pubaccount', contentType: 2, content: '怎么报销？' })
  expect(await device.next(4098)).toMatchObject({ id: 'a1', state: 1 })
  const answer = await device.next(4176)
  expect(answer.from).toBe(to)
  expect(answer.content).toContain('报销流程')
  device.close()
})
