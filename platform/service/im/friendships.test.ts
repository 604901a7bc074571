import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../index'
import { TestDevice } from '../testing/imClient'

const user = (id: number) => `${id}.zeq.drumlet@im.xinghe.example`
const [presence, roster] = [12289, 9504]

let service: Service
beforeAll(async () => void (service = await startService({ conversations: false })))
afterAll(() => service.stop())

const friendsOf = (device: TestDevice) => device.rest('GET', 'roster/page?page=1&size=500')
const item = (id: number, name: string, subscription: string, ask = 0, recv = 0) => ({
  jid: user(id),
  name,
  subscription,
  ask,
  recv,
})

test('a request waits for somebody who is away, and both hear of every change', async () => {
  const li = await TestDevice.connect(service, 2001)
  li.send(presence, { type: 'subscribe', to: user(2002), attributes: { rosterRemark: '我是李四' } })
  expect(await li.next(roster)).toMatchObject({ item: item(2002, '王五', 'none', 1) })

  const wang = await TestDevice.connect(service, 2002)
  const asked = { type: 'subscribe', from: user(2001), attributes: { rosterRemark: '我是李四' } }
  expect(await wang.next(presence)).toMatchObject(asked)
  const request = { ...item(2001, '李四', 'none', 0, 1), rosterRemark: '我是李四' }
  expect(await wang.next(roster)).toMatchObject({ item: request })
  expect(await friendsOf(wang)).toEqual([request])

  wang.send(presence, { type: 'subscribed', to: user(2001) })
  expect(await li.next(presence)).toMatchObject({ type: 'subscribed', from: user(2002) })
  expect(await friendsOf(li)).toEqual([item(2002, '王五', 'both')])
  service.control.drop(2002)
  await li.next(roster)

  li.send(roster, { id: 'r1', item: { jid: user(2002), subscription: 'remove' } })
  expect(await li.next(roster)).toMatchObject({ item: item(2002, '王五', 'none') })
  expect(await li.next(roster)).toMatchObject({ id: 'r1' })
  const back = await TestDevice.connect(service, 2002)
  expect(await back.next(roster)).toMatchObject({ item: item(2001, '李四', 'none') })
  expect([await friendsOf(li), await friendsOf(back)]).toEqual([[], []])
  for (const device of [li, back]) device.close()
})

test('nobody becomes a friend without having asked, and two who ask each other are friends', async () => {
  const [zhao, sun] = [await TestDevice.connect(service, 2003), await TestDevice.connect(service, 2005)]
  zhao.send(presence, { type: 'subscribed', to: user(2005) })
  zhao.send(presence, { type: 'subscribe', to: user(2005) })
  await sun.next(presence)
  expect(await friendsOf(zhao)).toEqual([item(2005, '孙雨桐', 'none', 1)])
  sun.send(presence, { type: 'subscribe', to: user(2003) })
  expect(await zhao.next(presence)).toMatchObject({ type: 'subscribed' })
  expect(await friendsOf(sun)).toEqual([item(2003, '赵六', 'both')])
  for (const device of [zhao, sun]) device.close()
})
