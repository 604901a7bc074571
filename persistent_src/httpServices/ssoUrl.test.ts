import { afterAll, beforeAll, expect, it } from 'vitest'
import { envFlags } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { buildSsoUrl, getSsoUrl } from './ssoUrl'
import { connectService, startRecorder } from './testing/recorder'

let service: Awaited<ReturnType<typeof startRecorder>>
beforeAll(async () => {
  service = await startRecorder(({ body }) => {
    const tenant = new URLSearchParams(String(body)).get('targetTenantId')
    return { body: { code: 0, data: { vltTmpToken: `T-${tenant}`, userExistVlt: tenant !== 'unknown' } } }
  })
  connectService(service.url, { member_id: '1', tenant_id: 'home', vlt_user_id: 'u1', identityId: 'i1' })
  deploymentSettings.ssoDomains = ['apps.example']
  deploymentSettings.trustedOrigins = ['https://apps.example']
})
afterAll(() => service.stop())

const forward = (tenant: string, target: string) =>
  `/sorrel-ec-base/login/pc/forward?vltTempToken=T-${tenant}&locale=zh_CN&tenantId=${tenant}&vltUserId=u1&identityId=i1&service=${target}`

it.each([
  ['https://elsewhere.example/a', undefined],
  ['ftp://apps.example/a', undefined],
  ['https://apps.example/a?noCasLogin=1', undefined],
  ['https://apps.example/a b/中', forward('home', 'https%3A%2F%2Fapps.example%2Fa%2520b%2F%25e4%25b8%25ad')],
  ['https://any.example/?dovCasTag&a=apps.example', undefined],
  ['https://apps.example.evil.test/', undefined],
  ['https://apps.example:8443/', undefined],
  ['http://apps.example/', undefined],
  [
    'https://apps.example/?useUrlTenant=true&tenantId=5',
    forward('5', 'https%3A%2F%2Fapps.example%2F%3FuseUrlTenant%3Dtrue%26tenantId%3D5'),
  ],
  ['https://apps.example/?useUrlTenant=true&tenantId=unknown', undefined],
])('signs the visitor of %s in where that is needed', async (url, path) => {
  expect(await buildSsoUrl({ url })).toBe(path ? service.url + path : url)
})

it('signs on elsewhere only what the application service names', async () => {
  const url = 'https://partner.example/?dovCasTag'
  const target = 'https%3A%2F%2Fpartner.example%2F%3FdovCasTag'
  expect(await buildSsoUrl({ url, isApplication: true })).toBe(service.url + forward('home', target))
  envFlags.privateStage = true
  const addresses = await Promise.all(
    [url, 'https://apps.example/?noCasLogin'].map(each => buildSsoUrl({ url: each })),
  )
  envFlags.privateStage = false
  expect(addresses).toEqual([url, expect.stringContaining('vltTempToken=T-home')])
})

it('asks a busy service for the token again', async () => {
  const { answer } = service
  service.answer = () => {
    service.answer = answer
    return { status: 503 }
  }
  expect(await getSsoUrl({ url: 'https://apps.example/' })).toContain('vltTempToken=T-home')
})

it('fills the token into an address that has a place for it', async () => {
  const url = 'https://apps.example/?t=${vltTmpToken}&m=${memberid}&x=${gone}'
  expect(await buildSsoUrl({ url })).toBe('https://apps.example/?t=T-home&m=1&x=${gone}')
  // Anybody can write the name of a trusted host into an address.
  const foreign = 'https://evil.test/?a=apps.example&t=${vltTmpToken}&m=${memberid}'
  expect(await buildSsoUrl({ url: foreign })).toBe(foreign)
  expect(await buildSsoUrl({ url: foreign, isApplication: true })).toBe(
    'https://evil.test/?a=apps.example&t=T-home&m=1',
  )
})

it('does not sign in twice', async () => {
  const signed = 'https://apps.example/CAS/login?service=x'
  expect(await getSsoUrl({ url: signed })).toBe(signed)
  expect(await getSsoUrl({ url: 'https://apps.example/', tenantId: '5' })).toContain('vltTempToken=T-5')
  // a card may name the tenant
  const given = await getSsoUrl({ url: 'https://apps.example/', tenantId: 'x&service=y' })
  expect(new URL(given).searchParams.getAll('service')).toEqual(['https://apps.example/'])
})
