import { afterAll, beforeAll, expect, it } from 'vitest'
import { type AddressValues, clientCertify } from './clientCertify'
import { startService } from './testing/registryTable'

let service: Awaited<ReturnType<typeof startService>>
beforeAll(async () => void (service = await startService()))
afterAll(() => service.stop())

const fill = clientCertify.replaceSomeParams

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
  ['what only looks like a variable in a value', '${chatid}', '${accessToken}', { chatId: '${accessToken}' }],
])('fills in %s', async (_, address, expected, values) => {
  expect(await fill(address, values)).toBe(expected)
  expect(service.requests).toEqual([])
})

it('keeps the user’s tokens from hosts that are not trusted', async () => {
  const query = '?t=${accessToken}&v=${vltTmpToken}&c=${zeqcode}&m=${memberid}'
  const filled = await clientCertify.fillOutsideAddress(`https://evil.test/${query}`, { vltTmpToken: 'V' })
  expect(filled).toBe('https://evil.test/?t=${accessToken}&v=${vltTmpToken}&c=${zeqcode}&m=1001')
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
  expect(filled).toMatch(/c=c\$&d$/)
  service.say({ code: 5, message: 'refused' })
  expect(await fill(address, values)).toMatch(/c=\$\{zeqcode\}$/i)
})
