import { type Call } from '../http/call'
import { Refusal } from '../http/reply'
import { type FieldCipher, decryptText } from './keys'
import { type Member, type Space } from './people'
import { sessionCookie } from './sessions'

/** Codes of refused sign-ins that clients treat in a way of their own. */
export const loginCodes = {
  wrongPassword: 1031010500003,
  locked: 1031010500004,
  expired: 1031010500005,
  wrongCode: 1031010500006,
  unknownAccount: 1031010500007,
  weakPassword: 1031010500032,
  newDevice: 100020014,
} as const

/** The device that a request comes from: sealed by some requests, plain in others. */
export function deviceOf(call: Call): string {
  const sealed = call.text('encryptDeviceId')
  return sealed ? decryptText(call.backend.keys.device, sealed) : call.text('deviceId')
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

function loginReply(call: Call, member: Member, cipher?: FieldCipher) {
  const { backend } = call
  const spaces = backend.people.spacesOf(member.id)
  const [space] = spaces
  if (!space) throw new Refusal(loginCodes.unknownAccount, '账号未加入任何空间')
  const { accessToken, identityToken } = backend.sessions.open({
    member: member.id,
    space: space.id,
    device: deviceOf(call),
  })
  const locale = call.text('systemLanguage') || 'zh_CN'
  return {
    accessTokenDto: { accessToken, sn: identityToken.slice(0, 16), tenantId: space.tenant },
    baseUserInfo: {
      memberId: member.id,
      userName: member.name,
      userCode: member.code,
      userAvator: member.photo,
      userMobileCountrycode: '86',
      userMobile: cipher ? cipher.encrypt(member.mobile) : member.mobile,
      userEmail: member.email,
      userId: `u${member.id}`,
    },
    qzBaseDTO: { qzId: space.id, shortName: space.shortName, qzName: space.name },
    mappingInfo: { deptId: member.department, deptName: member.departmentName },
    identity: { identityId: `${space.tenant}-${member.id}` },
    vltAccessToken: identityToken,
    a00info: { defaultLocale: locale, [sessionCookie]: accessToken },
    hostList: [new URL(backend.url).hostname],
    mdc: serviceDomains(backend.url, spaces),
    locale,
  }
}

/** Signs a member in who has proved who he is. */
export function signIn(call: Call, member: Member, cipher?: FieldCipher) {
  if (member.locked) throw new Refusal(loginCodes.locked, '账号已被锁定，请联系管理员')
  return loginReply(call, member, cipher)
}
