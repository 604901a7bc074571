import { webOrigin } from '#constant/serviceOrigins'
import { parseUrlQuery } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { withPresentTokens } from './admission'
import { call } from './call'
import { hasUser, isSignInPage, isTrustedPage, knowApplicationPage } from './domains'
import { isError } from './serviceError'
import type { Id } from './requestParts'

/** What an address may ask for. Much of it comes from the signed-in user when it is left out. */
export interface AddressValues {
  accessToken?: string
  vltAccessToken?: string
  vltTmpToken?: string
  tenantId?: string
  vltUserId?: string
  memberId?: string
  qzId?: Id
  gid?: Id
  teamName?: string
  imGroupId?: string
  locale?: string
  timesp?: string | number
  chatId?: string
  groupAppBusinessId?: string
  groupAppLabelId?: string
  productId?: string
  serviceCode?: string
  businessTenantId?: string
}

/** A value with other signs could bring parameters, or another host. Names come encoded already, too. */
const encoded = (value: string) =>
  /^(?:[\w.~!*'(),-]|%[\da-f]{2})*$/i.test(value) ? value : encodeURIComponent(value)

function variablesOf(values: AddressValues): Record<string, string | number | undefined> {
  const user = vuexBridge.getLogonUser() ?? {}
  const { gid, businessTenantId } = values
  const memberId = values.memberId || user.member_id
  const qzId = values.qzId || user.qz_id
  return {
    '${accessToken}': values.accessToken || user.token,
    '${vltAccessToken}': values.vltAccessToken || user.vlt_access_token,
    '${vltTmpToken}': values.vltTmpToken,
    '${tenantId}': values.tenantId || user.tenant_id,
    '${vltUserId}': values.vltUserId || user.vlt_user_id,
    '${memberid}': memberId,
    ZEQ_MEMBERID: memberId,
    '${qzid}': qzId,
    ZEQ_QZID: qzId,
    '${teamId}': gid,
    '${groupId}': gid,
    '${teamName}': values.teamName,
    '${imGroupId}': values.imGroupId,
    '${locale}': values.locale || vuexBridge.getLanguage().alias,
    '${timesp}': values.timesp,
    '${chatid}': values.chatId,
    '${groupAppBusinessId}': values.groupAppBusinessId,
    '${groupAppLabelId}': values.groupAppLabelId,
    '${productId}': values.productId,
    '${serviceCode}': values.serviceCode,
    '${businessTenantID}': businessTenantId,
    '${businessTenantId}': businessTenantId,
  }
}

const codeVariable = /\$\{zeqcode\}/gi

/** A code that stands for the user's session for a short time, in the space that the address names. */
async function temporaryCode(address: string, values: AddressValues) {
  const { qzid, qz_id, qzId: named, spaceId } = parseUrlQuery(address)
  const qzId = qzid || qz_id || named || spaceId || values.qzId || vuexBridge.getLogonUser()?.qz_id || ''
  const tenantId = values.tenantId || vuexBridge.getTenantIdBySpaceId(qzId)
  const code = await call.get<string>(
    '/sorrel-ec-base/user/pc/tmpCode/tenant/getUserTmpCode',
    { tenantId, qzId },
    { tenantId },
  )
  return isError(code) ? undefined : code
}

/** Whoever has one of these acts as the user. */
const isSecret = (name: string) => /^\$\{(accessToken|vltAccessToken|vltTmpToken|zeqcode)\}$/i.test(name)

const variable = /\$\{\w+\}|ZEQ_MEMBERID|ZEQ_QZID/g

/** Hosts beside the service's own to whose applications the user has come with his tokens. */
const applicationOrigins = new Set<string | undefined>()

export const clientCertify = {
  /**
   * Fills the variables of an address. One without a value stays; an empty address gives nothing. Anybody may have
   * written the address or given a value for it, so the user's tokens go to the service's own pages alone, and
   * elsewhere where the application service itself has named the address.
   */
  async replaceSomeParams(
    address: string | undefined,
    values: AddressValues = {},
    { isApplication = false } = {},
  ): Promise<string | undefined> {
    if (!address) return undefined
    const variables = variablesOf(values)
    const fill = (text: string, isMeant: (name: string) => boolean) =>
      text.replace(variable, name => {
        const value = Object.hasOwn(variables, name) && isMeant(name) ? variables[name] : undefined
        return value ? encoded(String(value)) : name
      })
    const harmless = fill(address, name => !isSecret(name))
    if (isApplication) knowApplicationPage(harmless)
    // only now it is known where the address leads
    if (!(isApplication ? !hasUser(harmless) : isSignInPage(harmless))) return harmless
    const filled = fill(harmless, isSecret)
    if (isApplication && filled !== harmless) applicationOrigins.add(webOrigin(filled))
    if (filled.search(codeVariable) < 0) return filled
    const code = await temporaryCode(filled, values)
    return code ? filled.replace(codeVariable, () => encoded(code)) : filled
  },

  /** An address that was put together before the member was let in, with his tokens of now. */
  renewAddress: (address: string): string =>
    isTrustedPage(address) || applicationOrigins.has(webOrigin(address))
      ? withPresentTokens(address)
      : address,
}
