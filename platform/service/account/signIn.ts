import type { Call } from '../http/call'
import { Refusal } from '../http/reply'
import { type FieldCipher, decryptText, fieldCipher } from './keys'
import { loginCodes } from './loginCodes'
import type { Member, Space } from './people'
import { askSecondFactor } from './secondFactor'
import { sessionCookie } from './sessions'
import type { TicketData } from './tickets'

/** The device that a request comes from: sealed by some requests, plain in others. */
export function deviceOf(call: Call): string {
  const sealed = call.text('encryptDeviceId')
  return sealed ? decryptText(call.backend.keys.device, sealed) : call.text('deviceId')
}

/** The cipher whose key the request brings along, if it does. */
export function cipherOf(call: Call): FieldCipher | undefined {
  const key = call.text('key')
  return key ? fieldCipher(call.backend.keys.identity, key) : undefined
}

/** Where the data of each space is served. */
export function serviceDomains(url: string, spaces: Space[]) {
  return {
    domain: { domainCode: {}, domainUrl: url },
    multidata: {
      multidataCode: {},
      multidataUrl: Object.fromEntries(spaces.map(space => [space.tenant, url])),
    },
  }
}

/** The hosts whose cookies carry the session: all of the company's, where the service has a name among them. */
export const cookieHosts = (url: string) => [new URL(url).hostname.replace(/^[a-z]+\.(?=.+\.)/, '')]

export const identityOf = (member: Member, space: Space) => `${space.tenant}-${member.id}`

interface Proof {
  secondFactorPassed?: boolean
  /** Where the member was when he left. */
  space?: number
  /** Proves it once. A sign-in that only waits for its device to be confirmed comes again with it. */
  ticket?: [kind: keyof TicketData, id: string]
}

/** Signs a member in who has proved who he is, unless the account asks for more. */
export function signIn(
  call: Call,
  member: Member,
  { secondFactorPassed = false, space: last, ticket }: Proof = {},
) {
  const { backend } = call
  if (member.locked) throw new Refusal(loginCodes.locked, '账号已被锁定，请联系管理员')
  if (member.secondFactor && !secondFactorPassed) throw askSecondFactor(backend, member)
  const spaces = backend.people.spacesOf(member.id)
  const space = spaces.find(({ id }) => id === last) ?? spaces[0]
  if (!space) throw new Refusal(loginCodes.unknownAccount, '账号未加入任何空间')

  const device = deviceOf(call)
  const isKnown = !member.checksDevices || backend.people.trustsDevice(member, device)
  const { accessToken, identityToken } = backend.sessions.open(
    { member: member.id, space: space.id, device },
    isKnown,
  )
  if (isKnown && ticket) backend.tickets.take(...ticket)
  const locale = backend.records.languageOf(member.id, call.text('systemLanguage'))
  const mobile = cipherOf(call)?.encrypt(member.mobile) ?? member.mobile
  return {
    ...(!isKnown && { errorCode: loginCodes.newDevice, errorMsg: '您正在使用新设备登录' }),
    accessTokenDto: { accessToken, sn: identityToken.slice(0, 16), tenantId: space.tenant },
    baseUserInfo: {
      memberId: member.id,
      userName: member.name,
      userCode: member.code,
      userAvator: member.photo,
      userMobileCountrycode: '86',
      userMobile: mobile,
      userEmail: member.email,
      userId: `u${member.id}`,
    },
    qzBaseDTO: { qzId: space.id, shortName: space.shortName, qzName: space.name },
    mappingInfo: { deptId: member.department, deptName: member.departmentName },
    identity: { identityId: identityOf(member, space) },
    vltAccessToken: identityToken,
    a00info: { defaultLocale: locale, [sessionCookie]: accessToken },
    hostList: cookieHosts(backend.url),
    mdc: serviceDomains(backend.url, spaces),
    locale,
  }
}
