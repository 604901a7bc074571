import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../index'
import { TestClient } from '../testing/client'

let service: Service
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.stop())

async function ask(member: number, method: string, path: string, body?: object) {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(member).accessToken}`
  return (await client.request(method, path, body)).data
}

const files = '/sorrel-ec-file/rest/v3/pc/search/whole'

test.each<[string, object]>([
  ['/sorrel-ec-contacts/contacts/pcUser/pc/search?keywords=李四', [{ name: '李四', qzName: '星河科技' }]],
  [
    '/sorrel-ec-contacts/contacts/pcUser/pc/search?keywords=Nim',
    [{ id: 'copilot-daily', name: 'Nimbo', type: 'digitalAiAssistant' }],
  ],
  [
    '/sorrel-ec-contacts/contacts/dept/pc/search?keywords=客户端',
    { contactsDeptInfoList: [{ orgType: 2, parentOrgName: '产品研发部' }] },
  ],
  ['/sorrel-ec-contacts/contacts/user/web/searchOuter?keywords=', [{ memberId: 3007 }, { memberId: 3006 }]],
  [
    '/ombra-apcom-workbench/fullText/search?keywords=考勤&page=0&size=10',
    { data: { content: [{ id: 'attendance' }] } },
  ],
  [
    '/sorrel-ec-link/subscrib/pc/subscribList?keyword=早报',
    { pubAcctDisplayVos: [{ pubAccName: '星河早报' }] },
  ],
  [
    `${files}?keyword=回归用例`,
    { list: [{ title: '全量<em>回归用例</em>', dataFrom: 2, navigationList: [] }] },
  ],
])('finds something by %s', async (path, found) => {
  expect(await ask(1001, 'GET', path)).toMatchObject(found)
})

test('documents are found by those who may read them', async () => {
  const { list } = (await ask(1001, 'GET', `${files}?keyword=回归`)) as { list: { fid: string }[] }
  expect(list).toHaveLength(3)
  expect(await ask(3007, 'GET', `${files}?keyword=回归`)).toEqual({ list: [] })
  const fidList = list.map(({ fid }) => fid)
  const details = await ask(1001, 'POST', `${files}/next`, { fidList })
  expect(details).toMatchObject({
    list: expect.arrayContaining([expect.objectContaining({ navigationList: [{ title: '测试报告' }] })]),
  })
  expect(await ask(3007, 'POST', `${files}/next`, { fidList })).toEqual({ list: [] })
})

test('appointments are listed by time, and the next one is marked', async () => {
  const path = '/sorrel-ec-schedule/api/v2/search/list'
  expect(await ask(1001, 'POST', path, { title: '发布', type: 'ALL' })).toMatchObject({
    data: [
      { title: '2.0 发布评审会', isTop: false },
      { title: '发布当天值守', isTop: true, allDay: true },
    ],
    total: 2,
  })
})
