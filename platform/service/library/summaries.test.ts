import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Service, startService } from '../index'
import { TestClient } from '../testing/client'

let service: Service
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.stop())

/** A group that the member manages. */
const gid = 5007

test('text files are summed up, and owners choose whether their group shows it', async () => {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const ask = async (method: string, path: string, body?: object) =>
    (await client.request(method, `/sorrel-ec-${path}`, body)).data

  const form = new FormData()
  form.append('file', new Blob([`# 发布计划\n\n周五发布。${'先在测试环境验证。'.repeat(20)}`]), '计划.md')
  const reply = await fetch(`${service.url}/ombra-apcom-file/rest/pc/file/upload`, {
    method: 'POST',
    body: form,
    headers: { cookie: client.cookie },
  })
  const { data } = (await reply.json()) as { data: { id: string } }
  const { fid } = (await ask('POST', 'file/rest/pc/doc/bindIm', {
    groupId: gid,
    dataFrom: 2,
    fileInfoDTO: { fileId: data.id },
  })) as { fid: string }
  const [found] = (await ask('POST', 'file/rest/v3/pc/file/summary/query', { fidList: [fid] })) as [
    { summary: string },
  ]
  expect(found.summary).toMatch(/^发布计划 周五发布。先在.{100,}…$/)

  const skills = () => ask('GET', `link/digitalConfig/mobile/getInfo?groupId=${gid}`)
  expect(await skills()).toEqual({ documentSummary: 1 })
  await ask('POST', 'link/digitalConfig/pc/update', { gid, documentSummary: 0 })
  expect(await skills()).toEqual({ documentSummary: 0 })
})
