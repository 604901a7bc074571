/*
 * Starts a service without sample conversations, sends one message from member 2001 to 1001, and
 * checks that the picker's data for 1001 lists the sender as recent, with the spelling that lets a
 * search by Latin letters find him.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../../index'
import { TestClient } from '../../testing/client'

let service: Service
beforeAll(async () => (service = await startService({ conversations: false })))
afterAll(() => service.stop())

test('a member finds among his recent contacts whom he has a chat with, and by how they are read', async () => {
  service.control.message({ from: 2001, to: 1001, content: '在吗？' })
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const { data } = await client.request('GET', '/sorrel-ec-base/zul-wh/zeq-bridge/choice')
  expect(data).toMatchObject({ recent: [{ name: '李四', spelling: 'lisi ls' }] })
})
