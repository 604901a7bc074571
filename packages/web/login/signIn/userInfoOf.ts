import type { UserInfo } from '#common/userInfo'
import type { LoginReply } from '#http/loginRecords'

const asText = (value: string | number | null | undefined) => (value == null ? undefined : String(value))

/** The signed-in user as the whole client knows him. What the service leaves out is left out here too. */
export function userInfoOf(reply: LoginReply, savedIdentity?: string): UserInfo {
  const { accessTokenDto, baseUserInfo: user, qzBaseDTO: space, mappingInfo: department } = reply
  const record = {
    token: accessTokenDto?.accessToken,
    sign: accessTokenDto?.sn,
    member_id: asText(user?.memberId),
    name: user?.userName,
    userCode: user?.userCode,
    photo: user?.userAvator,
    country_code: user?.userMobileCountrycode,
    mobile: user?.userMobile,
    email: user?.userEmail,
    qz_id: asText(space?.qzId),
    qz_name: space?.shortName || space?.qzName,
    dept_id: asText(department?.deptId),
    dept_name: department?.deptName,
    vlt_access_token: reply.vltAccessToken,
    tenant_id: accessTokenDto?.tenantId,
    vlt_user_id: user?.userId,
    waterMarkUrl: '',
    identityId: reply.identity?.identityId || savedIdentity,
    defaultLocale: reply.a00info?.defaultLocale,
  } satisfies UserInfo
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value != null))
}
