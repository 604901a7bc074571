import type { ApiDomains } from '#constant/records'
import type { CookieReply } from './authCookies'
import { call, servicePath } from './call'
import { plainHttp } from './plainHttp'
import { ContentTypes, contentTypeHeader } from './requestBody'
import type { Id, TenantScope } from './requestParts'
import { signServiceUrl } from './signing'

/** A space of the user, as lists of spaces name it. */
export interface SpaceEntry {
  qzId: Id
  qzName: string
  shortName?: string
  plovikType?: number | string
  qzRoleType?: number | string
  ytenantId: string
}

export interface SpaceInfo extends Omit<SpaceEntry, 'qzName'> {
  name: string
}

/** The session of the space that the user went to. */
export interface SpaceSwitch extends CookieReply {
  deptId?: string
  locale?: string
  /** Where the new tenant's data lies. */
  mdc?: ApiDomains
}

export interface WatermarkConfig {
  status?: number
  data?: {
    pcEnable?: boolean
    enableKeys?: string
    customText?: string
    size?: number | string
    angle?: number | string
    color?: string
    opaque?: number | string
  }
}

/** What the tenant shows on the login page; each part counts only when it is the tenant's own. */
export interface LoginBanners {
  isPcLoginAdCustom?: number
  loginBanner?: unknown[]
  isPcLogoCustom?: number
  /** The title is a JSON text with one title for each language. */
  logoBanner?: { icon: string; title: string }
}

/** An application that the conversation list offers to start. */
export interface QuickPlugin {
  name: string
  icon: string
  pcUrl: string
  serviceCode: string
  appType: number | string
  pcOpenType: number | string
}

export const common = {
  /** The token of the IM connection; `expiration` in epoch milliseconds. */
  imToken: (query: { accessToken?: string }) =>
    call.get<{ token: string; expiration: number }>('/sorrel-ec-base/user/pc/imToken', query, {
      signed: true,
    }),

  getQzList: () => call.get<SpaceEntry[]>('/sorrel-ec-base/tenant/pc/qz/list', {}, { signed: true }),

  getSpaceInfo: (query: { qzId: Id }) =>
    call.get<SpaceInfo>(servicePath('spaceInfo'), query, { signed: true }),

  /** The reply's text as it came, and an empty record when none did. */
  async getIdentityList() {
    const address = signServiceUrl('/sorrel-ec-base/tenant/pc/qz/getExternalIdentityList')
    const reply = await plainHttp.get<string>(address, { responseType: 'text' }).catch(() => undefined)
    return reply?.data ?? '{}'
  },

  switchSpace: (query: {
    qzId: Id
    identity?: string | number
    accessToken?: string
    systemLanguage?: string
    doubleCheckFlag?: boolean | number | string
  }) => call.get<SpaceSwitch>('/sorrel-ec-base/tenant/pc/qz/info/switchSpace', query, { signed: true }),

  getWatermarkConfig: () => call.get<WatermarkConfig>(servicePath('watermarkConfig'), {}, { signed: true }),

  getPcLoginBanners: () => call.get<LoginBanners>('/ombra-vortl-portal/banner/pc/api/v3/getPcLoginBanners'),

  /** The code of the group of tenants that this one belongs to. */
  getTenantGroupCode: (query: { tenantId?: string }) =>
    call.get<string>('/sorrel-ec-base/nluser/web/tgcode', query),

  getPluginList: () =>
    call.get<QuickPlugin[]>('/ombra-vortl-portal/apply/pc/api/v3/app/pcPluginList', {}, { signed: true }),

  getCreateScheduleUrl: () =>
    call.post<{ pcUrl?: { shortCutCreateUrl?: string } }>(
      '/sorrel-ec-schedule/api/v2/schedule/redirect/getH5Urls',
      {},
      { signed: true },
    ),

  getVltTempToken: ({ token, tenant_id }: { token?: string; tenant_id?: string }) =>
    call.post<{ vltTmpToken: string; userExistVlt?: boolean }>(
      '/sorrel-ec-base/user/pc/getVltTmpToken',
      { access_token: token, targetTenantId: tenant_id },
      { signed: true, headers: { [contentTypeHeader]: ContentTypes.FORM } },
    ),

  /** A request that the service itself named, as buttons of reminders do. */
  requestCommonAPI: ({ url, body, tenantId }: TenantScope & { url: string; body?: object }) =>
    call.post(url, body, { signed: true, tenantId }),
}
