/*
 * Tests the application centre through a running service that is started once for both tests. Each
 * member is a client with his own cookie and helpers that shorten the replies to codes or names.
 * What one step saves is there for the next, so the order of the steps matters.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '../index'
import { TestClient } from '../testing/client'

let service: Service
beforeAll(async () => {
  service = await startService({ conversations: false })
})
afterAll(() => service.stop())

const base = '/ombra-vortl-portal/apply/pc/api/v1'

function member(id: number) {
  const client = new TestClient(service)
  client.cookie = `a00=${service.control.tokens(id).accessToken}`
  const codes = async (path: string) => {
    const { data } = await client.request('GET', `${base}/app/${path}`)
    // A star stands for newApp, so goals with newApp 1 reads as goals*.
    return (data as { serviceCode: string; newApp: number }[]).map(
      ({ serviceCode, newApp }) => serviceCode + (newApp ? '*' : ''),
    )
  }
  const post = (path: string, body: unknown) => client.request('POST', `${base}/${path}`, body)
  const categoriesIn = async (lang: string) => {
    await client.request('POST', '/sorrel-ec-base/user/pc/language', { lang })
    const { data } = await client.request('GET', `${base}/app/all/application`)
    return (data as { content: { domain: { name: string }[] } }).content.domain.map(({ name }) => name)
  }
  return { codes, categoriesIn, post }
}

it('gives everybody the company’s applications until he chooses his own', async () => {
  const [zhang, li, wang] = [1001, 2001, 2002].map(member) as [Member, Member, Member]
  expect(await li.post('app/tenant/serviceVO', [])).toMatchObject({ code: 40300 })
  expect((await zhang.codes('tenant/serviceVO'))[0]).toBe('goals*')

  // Adding one application gives Li a list of his own, begun from the company's; the company's
  // later change no longer reaches him.
  await li.post('app/common/type/serviceCode', { type: 'add', serviceCode: 'survey' })
  expect((await li.codes('common/serviceVO')).at(-1)).toBe('survey')
  await zhang.post('app/tenant/serviceVO', [{ serviceCode: 'goals' }, { serviceCode: 'travel' }])
  expect(await zhang.codes('tenant/serviceVO')).toEqual(['goals', 'travel'])
  // Wang has chosen nothing, so he gets the new company list. His star on travel means a novelty
  // that he has not used, and goes once he uses it.
  expect(await wang.codes('common/serviceVO')).toEqual(['goals', 'travel*'])
  await wang.post('app/person/use', { serviceCode: 'travel' })
  expect(await wang.codes('common/serviceVO')).toEqual(['goals', 'travel'])

  await li.post('app/common/order/serviceCode', [{ serviceCode: 'survey' }, { serviceCode: 'goals' }])
  expect(await li.codes('common/serviceVO')).toEqual(['survey', 'goals'])
  // One unknown code refuses the whole list.
  expect(await li.post('app/common/order/serviceCode', [{ serviceCode: 'unknown' }])).toMatchObject({
    code: 400,
  })
})

it('names the categories in the language that the member has chosen', async () => {
  const { categoriesIn } = member(2003)
  expect((await categoriesIn('en_US'))[2]).toBe('Finance')
  expect((await categoriesIn('zh_CN'))[2]).toBe('财务费控')
})

type Member = ReturnType<typeof member>
