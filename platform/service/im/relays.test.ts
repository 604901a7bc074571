import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../index'
import { TestDevice } from '../testing/imClient'
import type { Relay } from './relays'

/** Of the sample company. */
const groupId = 'group_810001_5007'

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(() => service.stop())

test('makes a list once, and lets members change their own rows alone', async () => {
  const [zhang, li, stranger] = await Promise.all(
    [1001, 2001, 4007].map(id => TestDevice.connect(service, id)),
  )
  const list = { groupId, solitaireId: 's1' }
  const rows = async () => {
    const { data } = (await li!.rest('GET', 'group/solitaire?solitaireId=s1')) as { data: Relay }
    return data.solitaireList.map(({ content }) => content)
  }
  const relay = { ...list, title: '#接龙', solitaireList: [{ id: 'a', content: '张三' }] }
  await zhang!.rest('POST', 'group/solitaire', relay)
  await zhang!.rest('POST', 'group/solitaire', { ...relay, solitaireList: [] })
  expect(await rows()).toEqual(['张三'])

  const addList = [{ id: 'b', content: '李四' }]
  const updateList = [{ id: 'a', content: '改了' }]
  await li!.rest('POST', 'group/solitaire/rows', { ...list, addList, updateList, removeList: ['a'] })
  expect(await rows()).toEqual(['张三', '李四'])
  await zhang!.rest('POST', 'group/solitaire/rows', { ...list, updateList })
  expect(await rows()).toEqual(['改了', '李四'])
  await expect(stranger!.rest('GET', 'group/solitaire?solitaireId=s1')).rejects.toThrow()
  for (const device of [zhang, li, stranger]) device!.close()
})
