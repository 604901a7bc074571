import { parseUrlQuery } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { call } from './call'
import { isTrustedPage } from './domains'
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

/** A name with other signs could bring parameters of its own. */
const isEncoded = (text: string) => /^(?:[\w.~!*'()-]|%[\da-f]{2})*$/i.test(text)

function variablesOf(values: AddressValues): Record<string, string | number | undefined> {
  const user = vuexBridge.getLogonUser() ?? {}
  const { gid, teamName = '', businessTenantId } = values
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
    '${teamName}': isEncoded(teamName) ? teamName : encodeURIComponent(teamName),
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

export const clientCertify = {
  /** For addresses that came in a message or from a hosted page: the user's tokens go to trusted hosts alone. */
  async fillOutsideAddress(address: string | undefined, values: AddressValues = {}) {
    if (!address || isTrustedPage(address)) return clientCertify.replaceSomeParams(address, values)
    const parts = address.split(/(\$\{\w+\})/)
    const filled = parts.map(part => (isSecret(part) ? part : clientCertify.replaceSomeParams(part, values)))
    return (await Promise.all(filled)).join('')
  },

  /** Fills the variables of an address. One without a value stays; an empty address gives nothing. */
  async replaceSomeParams(address: string | undefined, values: AddressValues = {}) {
    if (!address) return undefined
    const variables = variablesOf(values)
    const filled = address.replace(/\$\{\w+\}|ZEQ_MEMBERID|ZEQ_QZID/g, name =>
      Object.hasOwn(variables, name) ? String(variables[name] || name) : name,
    )
    if (filled.search(codeVariable) < 0) return filled
    const code = await temporaryCode(filled, values)
    return code ? filled.replace(codeVariable, () => code) : filled
  },
}
