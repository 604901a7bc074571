import { appConfig, envFlags } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { logger } from '#common/logger'
import { askShell, hasShell } from '#common/shell'
import { parseUrlQuery } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { withoutQuery } from './address'
import { clientCertify } from './clientCertify'
import { common } from './common'
import { getDomainByTenantId, getDomainUrl, isSignInPage, knowApplicationPage } from './domains'
import { insist } from './insist'
import { isError } from './serviceError'

/** An address that signs its visitor in already. */
export const isSsoAddress = (address: string) => /\/login\/pc\/forward|\/cas\/login/i.test(address)

/**
 * Whether an address belongs to the service's web applications, which know their visitors by a token. Whoever gets that
 * is signed in as the user, and anybody can write an address: only those of the application service may lead elsewhere
 * than to the service's own pages.
 */
export function needsSsoLogin(address: string, isApplication = false) {
  if (!address.startsWith('http') || !(isApplication || isSignInPage(address))) return false
  if (envFlags.privateStage) return true
  if (address.includes('noCasLogin')) return false
  return [...deploymentSettings.ssoDomains, 'dovCasTag'].some(mark => mark && address.includes(mark))
}

const encoder = new TextEncoder()
const percent = (text: string) =>
  Array.from(encoder.encode(text), byte => `%${byte.toString(16).padStart(2, '0')}`).join('')

/** The portal reads the target's address as it stands, so every other sign is encoded once before. */
const safeForPortal = (address: string) =>
  address.replace(/[^A-Za-z\d_\-.?&=#%:/@]/gu, sign => (/\p{Surrogate}/u.test(sign) ? '_' : percent(sign)))

/** Whoever has clicked on a link waits so long for a service that is busy. Without a token he would have to sign in. */
const pauses = [300, 900]

export interface SsoOptions {
  url: string
  tenant_id?: string
  /** The unified identity's own form in place of the portal's. */
  useCasLogin?: boolean
  /** The application service gave the address, so its host may have the user's tokens whoever it is. */
  isApplication?: boolean
  /** Hears that the service gave no token, and the address is the plain one. */
  refused?: () => void
}

/** The address that opens a page of the service signed in; the address itself when it needs no sign-in, or none can be had. */
export async function buildSsoUrl({
  url,
  tenant_id,
  useCasLogin = false,
  isApplication = false,
  refused,
}: SsoOptions): Promise<string> {
  if (!needsSsoLogin(url, isApplication)) return url
  if (isApplication) knowApplicationPage(url)
  const user = vuexBridge.getLogonUser() ?? {}
  const named = url.includes('useUrlTenant=true') ? parseUrlQuery(url).tenantId : ''
  const tenant = String(named || tenant_id || user.tenant_id || '')
  // a card may have named the tenant
  const tenantId = encodeURIComponent(tenant)
  const reply = await insist(() => common.getVltTempToken({ token: user.token, tenant_id: tenant }), pauses)
  if (isError(reply)) refused?.()
  if (isError(reply) || !reply?.vltTmpToken || reply.userExistVlt === false) return url
  // the shell lets no other token sign the user in
  if (hasShell()) askShell('know-sign-in', { token: reply.vltTmpToken }).catch(() => {})

  const token = encodeURIComponent(reply.vltTmpToken)
  const locale = vuexBridge.getLanguage().alias ?? 'zh_CN'
  const address = await signedAddress()
  logger.info({ message: '单点登录地址', extra: { ssoURL: withoutQuery(address) } })
  return address

  async function signedAddress() {
    if (/\$\{vlttmptoken\}/i.test(url)) {
      return (await clientCertify.replaceSomeParams(url, { vltTmpToken: token }, { isApplication })) ?? url
    }
    const identity = user.identityId ?? ''
    if (useCasLogin) {
      const home = getDomainByTenantId(tenant) || getDomainUrl() || appConfig.dovHost
      const login = `${home}/login?tenantId=${tenantId}&locale=${locale}&identityId=${identity}&service=${encodeURIComponent(url)}`
      return `${appConfig.vltSsoHost}/cas/login?ignoreCycle=1&token=${token}&service=${encodeURIComponent(login)}`
    }
    const fields = `vltTempToken=${token}&locale=${locale}&tenantId=${tenantId}&vltUserId=${user.vlt_user_id ?? ''}&identityId=${identity}`
    const target = encodeURIComponent(safeForPortal(url))
    return `${appConfig.dovHost}/sorrel-ec-base/login/pc/forward?${fields}&service=${target}`
  }
}

/** The same for whatever is to be opened: an address that signs in already stays as it is. */
export const getSsoUrl = async ({
  url = '',
  tenantId,
  ...options
}: Omit<SsoOptions, 'url' | 'tenant_id'> & { url?: string; tenantId?: string }) =>
  isSsoAddress(url) ? url : buildSsoUrl({ ...options, url, tenant_id: tenantId || vuexBridge.getTenantId() })
