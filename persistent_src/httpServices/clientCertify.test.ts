import { afterAll, beforeAll, expect, it } from 'vitest'
import { type AddressValues, clientCertify } from './clientCertify'
import { startService } from './testing/registryTable'

let service: Awaited<ReturnType<typeof startService>>
beforeAll(async () => void (service = await startService()))
afterAll(() => service.stop())

/** Of an address that the application service has named. */
const fill = (address: string, values?: AddressValues) =>
  clientCertify.replaceSomeParams(address, values, { isApplication: true })

it.each<[what: string, address: string, expected: string, values?: AddressValues]>([
  [
    'the user’s own values',
    '${accessToken}/${tenantId}/ZEQ_MEMBERID/ZEQ_QZID/${memberid}',
    'token/home/1001/11/1001',
  ],
  ['given values before them', '${accessToken}/${qzid}', 'mine/77', { accessToken: 'mine', qzId: 77 }],
  [
    'one value under two names',
    '${teamId}${groupId}${businessTenantID}',
    '55b',
    { gid: 5, businessTenantId: 'b' },
  ],
  ['nothing without a value', '${chatid}/${productId}/${unknown}', '${chatid}/${productId}/${unknown}'],
  ['a name that could bring parameters', '?n=${teamName}', '?n=A%26admin%3D1', { teamName: 'A&admin=1' }],
  ['a name that is encoded already', '?n=${teamName}', '?n=A%26B', { teamName: 'A%26B' }],
  ['a value that could lead elsewhere', '/${tenantId}', '/a%2F..%2Fb', { tenantId: 'a/../b' }],
  ['no variable of a value', '${chatid}', '%24%7BaccessToken%7D', { chatId: '${accessToken}' }],
])('fills in %s', async (_, address, expected, values) => {
  expect(await fill(address, values)).toBe(expected)
  expect(service.requests).toEqual([])
})

it('gives the user’s tokens to the service’s own pages alone', async () => {
  const { host } = new URL(service.url)
  const query = '?t=${accessToken}&v=${vltTmpToken}&m=${memberid}'
  const values = { vltTmpToken: 'V', tenantId: 'evil.test/x', qzId: 'evil.test?' }
  const fillAddress = (address: string) => clientCertify.replaceSomeParams(address, values)
  const fillFor = (place: string, isApplication = false) =>
    clientCertify.replaceSomeParams(`http://${place}${query}`, values, { isApplication })
  const known = '?t=token&v=V&m=1001'
  expect(await fillFor(`${host}/page.html`)).toBe(`http://${host}/page.html${known}`)
  expect(await fillFor('partner.test/', true)).toBe(`http://partner.test/${known}`)
  const others = [
    'evil.test/',
    `evil.test/${host}/page.html`,
    // the value leads to another host, or would if it were not encoded
    `\${tenantId}@${host}/`,
    `\${qzid}@${host}/page.html`,
    `a:b@${host}/page.html`,
    `${host}@evil.test/page.html`,
    // what the service does there, it would do for the user
    `${host}/sorrel-ec-link/group/pc/exit`,
  ]
  // a page that sends its visitor on would take the token along
  const carried = (target: string) => encodeURIComponent(`http://${target}?t=`) + '${accessToken}'
  const onward = (page: string, target: string) => fillAddress(`http://${host}/${page}=${carried(target)}`)
  for (const page of ['login/pc/forward?service', 'page.html?next', 'page.html#/go?next']) {
    expect(await onward(page, 'evil.test/')).toContain('${accessToken}')
    expect(await onward(page, `${host}/sorrel-ec-link/group/pc/exit`)).toContain('${accessToken}')
    expect(await onward(page, `${host}/other.html`)).toMatch(/t%3Dtoken$/)
  }
  const login = `http://${host}/cas/login?t=\${accessToken}&service=`
  expect(await fillAddress(`${login}http://evil.test/`)).toContain('${accessToken}')
  expect(await fillAddress(`${login}/page.html`)).toContain('t=token')
  for (const place of others)
    expect(await fillFor(place)).toContain('?t=${accessToken}&v=${vltTmpToken}&m=1001')
  expect(await fillFor(`\${tenantId}@${host}/`, true)).toContain('?t=${accessToken}')
  expect(service.requests).toEqual([])
})

it('gives nothing for no address', async () => expect(await fill('')).toBeUndefined())

it.each([
  ['the space that the address names', '/a?spaceId=77&c=${ZeqCode}', {}, '77', 'other'],
  ['the space that was filled in', '/a?qzid=${qzid}&c=${zeqcode}', { qzId: 77 }, '77', 'other'],
  ['the user’s space', '/a?c=${zeqcode}', {}, '11', 'home'],
])('gets a temporary code for %s', async (_, address, values, qzId, tenantId) => {
  service.say({ code: 0, data: 'c$&d' })
  const filled = await service.expectRequest(
    () => fill(address, values),
    `GET /sorrel-ec-base/user/pc/tmpCode/tenant/getUserTmpCode?tenantId=${tenantId}&qzId=${qzId}`,
    { tenant: tenantId },
  )
  expect(filled).toMatch(/c=c%24%26d$/)
  service.say({ code: 5, message: 'refused' })
  expect(await fill(address, values)).toMatch(/c=\$\{zeqcode\}$/i)
})
